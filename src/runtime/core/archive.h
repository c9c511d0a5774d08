#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/ordered_map.h"

namespace rt {

// A zip archive of texts, held in memory. Names have "/" between folders. An entry stays packed until it is asked for,
// and is packed again only when it has changed: the archive costs what its bytes do, and a copy next to nothing.
class Archive {
 public:
  static constexpr std::size_t kLargestEntry = 4u << 20, kLargest = 256u << 20;  // bytes of text
  static constexpr std::size_t kMostEntries = 8192;

  // With a password, entries are written with the format's traditional encryption.
  explicit Archive(std::string password = {}) : m_password(std::move(password)) {}

  // Checks every entry at once, so that nothing fails later; one that is damaged or too large is left out. Throws
  // std::runtime_error when that leaves none (a wrong password), when the list of entries is cut or damaged, for
  // entries that overlap, and for more than kLargest or kMostEntries. No bytes are an archive without entries.
  static Archive FromBytes(std::string_view bytes, std::string password = {});
  const std::string& damage() const { return m_damage; }  // the first thing that FromBytes found wrong, or empty
  // The entries that it could not read, and both names of those that are called by two: one of them is wrong.
  const std::vector<std::string>& lost() const { return m_lost; }
  // Throws std::runtime_error. The archive can be used on.
  std::string ToBytes();

  bool Has(std::string_view name) const { return m_entries.contains(name); }
  std::optional<std::string> Get(std::string_view name) const;
  bool Set(std::string_view name, std::string text);  // false for more than kLargestEntry or kMostEntries
  bool Remove(std::string_view name) { return m_entries.erase(name); }
  void RemoveFolder(std::string_view folder);  // all below it
  std::vector<std::string> names() const;      // in the order of adding

 private:
  struct Packed;
  struct Entry {
    std::shared_ptr<const std::string> changed;  // its text; none while that is the packed one
    std::size_t index = 0;                       // among the packed
  };
  Archive Repacked() const;

  std::shared_ptr<const Packed> m_packed;  // as it was last read or written
  OrderedMap<std::string, Entry> m_entries;
  std::string m_password, m_damage;
  std::vector<std::string> m_lost;
};

}  // namespace rt
