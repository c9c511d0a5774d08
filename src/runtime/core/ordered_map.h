#pragma once

#include <bit>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace rt {

struct TextHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const noexcept { return std::hash<std::string_view>()(text); }
};

// A map whose entries are in the order in which their keys were added. From nine entries on it finds them by hash.
// Removing an entry keeps the order, but moves all later entries.
template <class K, class V>
class OrderedMap {
  static constexpr bool kHasTextKeys = std::is_same_v<K, std::string>;
  using Key = std::conditional_t<kHasTextKeys, std::string_view, K>;
  using Hash = std::conditional_t<kHasTextKeys, TextHash, std::hash<K>>;

 public:
  using key_type = K;
  using mapped_type = V;
  struct Slot {  // an entry that can move inside the vector
    K first;
    V second;
  };
  using iterator = typename std::vector<Slot>::iterator;
  using const_iterator = typename std::vector<Slot>::const_iterator;

  OrderedMap() = default;
  OrderedMap(std::initializer_list<Slot> entries) {
    for (const Slot& entry : entries) (*this)[entry.first] = entry.second;
  }

  iterator begin() { return m_entries.begin(); }
  iterator end() { return m_entries.end(); }
  const_iterator begin() const { return m_entries.begin(); }
  const_iterator end() const { return m_entries.end(); }
  std::size_t size() const { return m_entries.size(); }
  bool empty() const { return m_entries.empty(); }

  iterator find(const Key& key) { return begin() + IndexOf(key); }
  const_iterator find(const Key& key) const { return begin() + IndexOf(key); }
  bool contains(const Key& key) const { return IndexOf(key) < m_entries.size(); }
  // The value of a key, or null.
  V* Get(const Key& key) {
    std::size_t i = IndexOf(key);
    return i < m_entries.size() ? &m_entries[i].second : nullptr;
  }
  const V* Get(const Key& key) const { return const_cast<OrderedMap*>(this)->Get(key); }

  V& operator[](const Key& key) {
    std::size_t i = IndexOf(key);
    if (i == m_entries.size()) Append(K(key), V());
    return m_entries[i].second;
  }
  // False when the key was there already; then nothing changes.
  bool Add(K key, V value) {
    if (contains(key)) return false;
    Append(std::move(key), std::move(value));
    return true;
  }
  bool erase(const Key& key) {
    std::size_t i = IndexOf(key);
    if (i == m_entries.size()) return false;
    m_entries.erase(m_entries.begin() + std::ptrdiff_t(i));
    RebuildIndex();
    return true;
  }
  iterator erase(iterator at) {
    std::ptrdiff_t i = at - begin();
    m_entries.erase(at);
    RebuildIndex();
    return begin() + i;
  }
  template <class Condition>
  void EraseIf(Condition condition) {
    if (std::erase_if(m_entries, condition)) RebuildIndex();
  }
  void clear() {
    m_entries.clear();
    m_index.clear();
  }
  void reserve(std::size_t count) { m_entries.reserve(count); }

 private:
  static constexpr std::size_t kMaxLinearSearch = 8;  // up to so many entries, a linear search is faster than the index

  // A slot of the hash index: part of the key's hash, and the number of its entry, from 1 on. 0: free.
  struct IndexSlot {
    std::uint32_t hash = 0, entry = 0;
  };
  static std::uint32_t HashOf(const Key& key) {
    // Mixes the bits: std::hash returns numbers and addresses as they are.
    return std::uint32_t(Hash()(key) * 0x9E3779B97F4A7C15 >> 32);
  }

  std::size_t IndexOf(const Key& key) const {
    if (m_index.empty()) {
      for (std::size_t i = 0; i < m_entries.size(); ++i)
        if (m_entries[i].first == key) return i;
      return m_entries.size();
    }
    const std::uint32_t hash = HashOf(key);
    for (std::size_t at = hash;; ++at) {
      IndexSlot slot = m_index[at & (m_index.size() - 1)];
      if (!slot.entry) return m_entries.size();
      if (slot.hash == hash && m_entries[slot.entry - 1].first == key) return slot.entry - 1;
    }
  }
  void Append(K key, V value) {
    m_entries.push_back({std::move(key), std::move(value)});
    if (m_entries.size() * 2 > m_index.size()) RebuildIndex();
    else AddToIndex(m_entries.size() - 1);
  }
  void AddToIndex(std::size_t entry) {
    const std::uint32_t hash = HashOf(m_entries[entry].first);
    std::size_t at = hash;
    while (m_index[at & (m_index.size() - 1)].entry) ++at;
    m_index[at & (m_index.size() - 1)] = {hash, std::uint32_t(entry + 1)};
  }
  void RebuildIndex() {
    m_index.clear();
    if (m_entries.size() <= kMaxLinearSearch) return;
    m_index.resize(std::bit_ceil(m_entries.size() * 3));
    for (std::size_t i = 0; i < m_entries.size(); ++i) AddToIndex(i);
  }

  std::vector<Slot> m_entries;
  // Hash index with linear probing: a power of two in size and at most half full; empty for a small map.
  std::vector<IndexSlot> m_index;
};

}  // namespace rt
