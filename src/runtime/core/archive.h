#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/ordered_map.h"

namespace rt {

// A zip archive of texts, held in memory. Names have "/" between folders.
class Archive {
 public:
  // With a password, entries are written with the format's traditional encryption.
  explicit Archive(std::string password = {}) : m_password(std::move(password)) {}

  // Reads and checks every entry at once, so that nothing fails later. Throws std::runtime_error for bytes that are cut
  // or damaged, a wrong password, or more than kLargest bytes of text. No bytes are an archive without entries.
  static Archive FromBytes(std::string_view bytes, std::string password = {});
  // Throws std::runtime_error. The archive can be used on.
  std::string ToBytes() const;

  const std::string* Get(std::string_view name) const { return m_entries.Get(name); }  // null: no such entry
  void Set(std::string_view name, std::string text) { m_entries[name] = std::move(text); }
  bool Remove(std::string_view name) { return m_entries.erase(name); }
  void RemoveFolder(std::string_view folder);  // all below it
  std::vector<std::string> names() const;      // in the order of adding

  static constexpr std::size_t kLargest = 256u << 20;

 private:
  OrderedMap<std::string, std::string> m_entries;
  std::string m_password;
};

}  // namespace rt
