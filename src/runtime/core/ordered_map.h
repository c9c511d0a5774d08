#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

namespace rt {

struct TextHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const noexcept { return std::hash<std::string_view>()(text); }
};

// A map that is walked in the order in which its keys were added. Found by hash from nine entries on; removing keeps
// the order and costs a move of what follows.
template <class K, class V>
class OrderedMap {
  static constexpr bool kText = std::is_same_v<K, std::string>;
  using Key = std::conditional_t<kText, std::string_view, K>;
  using Hash = std::conditional_t<kText, TextHash, std::hash<K>>;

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
    Index();
    return true;
  }
  iterator erase(iterator at) {
    std::ptrdiff_t i = at - begin();
    m_entries.erase(at);
    Index();
    return begin() + i;
  }
  template <class Condition>
  void EraseIf(Condition condition) {
    if (std::erase_if(m_entries, condition)) Index();
  }
  void clear() {
    m_entries.clear();
    m_index.clear();
  }
  void reserve(std::size_t count) { m_entries.reserve(count); }

 private:
  static constexpr std::size_t kScan = 8;  // up to here looking through all of them is quicker

  std::size_t IndexOf(const Key& key) const {
    if (m_entries.size() <= kScan) {
      for (std::size_t i = 0; i < m_entries.size(); ++i)
        if (m_entries[i].first == key) return i;
      return m_entries.size();
    }
    auto [from, to] = m_index.equal_range(Hash()(key));
    for (; from != to; ++from)
      if (m_entries[from->second].first == key) return from->second;
    return m_entries.size();
  }
  void Append(K key, V value) {
    m_entries.push_back({std::move(key), std::move(value)});
    if (m_entries.size() == kScan + 1) Index();
    else if (m_entries.size() > kScan) m_index.emplace(Hash()(m_entries.back().first), m_entries.size() - 1);
  }
  void Index() {
    m_index.clear();
    if (m_entries.size() <= kScan) return;
    m_index.reserve(m_entries.size());
    for (std::size_t i = 0; i < m_entries.size(); ++i) m_index.emplace(Hash()(m_entries[i].first), i);
  }

  std::vector<Slot> m_entries;
  std::unordered_multimap<std::size_t, std::size_t> m_index;  // hash of the key -> place in m_entries
};

}  // namespace rt
