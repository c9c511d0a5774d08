#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/ordered_map.h"

namespace rt {

// A zip archive of texts, held in memory. Names have "/" between folders. An entry stays compressed until it is read,
// and is compressed again only when it has changed: an archive takes little more memory than its bytes, and a copy of
// it almost none.
class Archive {
 public:
  static constexpr std::size_t kMaxEntrySize = 4u << 20, kMaxSize = 256u << 20;  // bytes of text
  static constexpr std::size_t kMaxEntries = 8192;

  // With a password, entries are written with the format's traditional encryption.
  explicit Archive(std::string password = {}) : m_password(std::move(password)) {}

  // Reads an archive. Checks every entry now, so that none fails later; leaves out those that are damaged or too large.
  // Throws std::runtime_error when no entry can be read (as with a wrong password), when the list of entries is cut off
  // or damaged, when entries overlap, and for more than kMaxSize or kMaxEntries. Empty `bytes` give an empty archive.
  static Archive FromBytes(std::string_view bytes, std::string password = {});
  const std::string& damage() const { return m_damage; }  // the first thing that FromBytes found wrong, or empty
  // Names of the entries that FromBytes couldn't read. An archive contains each name twice: where the two differ, one
  // is wrong, and both are listed here.
  const std::vector<std::string>& lost() const { return m_lost; }
  // Throws std::runtime_error; the archive can still be used then.
  std::string ToBytes();

  bool Has(std::string_view name) const { return m_entries.contains(name); }
  std::optional<std::string> Get(std::string_view name) const;
  // Tells whether texts are the same, without decompressing them. Empty for an unknown name.
  struct Fingerprint {
    std::uint32_t crc = 0;
    std::size_t size = 0;  // bytes of text
    auto operator<=>(const Fingerprint&) const = default;
  };
  Fingerprint FingerprintOf(std::string_view name) const;
  // False, and nothing changes, beyond kMaxEntrySize or kMaxEntries.
  bool Set(std::string_view name, std::string text);
  bool Remove(std::string_view name) { return m_entries.erase(name); }
  void RemoveFolder(std::string_view folder);  // all below it
  std::vector<std::string> names() const;      // in the order of adding

 private:
  struct Packed;
  struct Entry {
    std::shared_ptr<const std::string> newText;  // the entry's new text; null while the packed one is up to date
    std::size_t index = 0;                       // in m_packed
  };
  Archive Repacked() const;

  std::shared_ptr<const Packed> m_packed;  // the archive as it was last read or written
  OrderedMap<std::string, Entry> m_entries;
  std::string m_password, m_damage;
  std::vector<std::string> m_lost;
};

}  // namespace rt
