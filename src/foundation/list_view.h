#pragma once

#include <cstddef>
#include <vector>

namespace vald {

template <class T>
using NonGcEnumerator = typename std::vector<T>::const_iterator;

// Lets others read and walk a list that only its owner may change. Unlike a span it follows the list when that grows.
// It must not outlive the list, and the list must not change during a walk.
template <class T>
class NonGcReadonlyListWrapper {
 public:
  NonGcReadonlyListWrapper(const std::vector<T>& list) : m_list(&list) {}
  NonGcReadonlyListWrapper(const std::vector<T>&&) = delete;

  int Count() const { return int(m_list->size()); }
  const T& operator[](int i) const { return m_list->at(i); }  // throws std::out_of_range

  NonGcEnumerator<T> begin() const { return m_list->begin(); }
  NonGcEnumerator<T> end() const { return m_list->end(); }
  std::size_t size() const { return m_list->size(); }
  bool empty() const { return m_list->empty(); }

 private:
  const std::vector<T>* m_list;
};

}  // namespace vald
