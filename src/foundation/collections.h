#pragma once

#include <algorithm>
#include <concepts>
#include <iterator>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/extensions.h"

namespace vald::utils::Array {

// An empty value for an index outside the array.
template <class List>
std::ranges::range_value_t<List> GetElement(const List& array, int index) {
  if (index < 0 || index >= std::ssize(array)) return {};
  return array[index];
}

// Appends all elements that aren't null to `to`. Empty texts and references to destroyed objects count as null.
template <class T>
void GetNonNull(std::vector<T>& to, const std::vector<T>& array) {
  std::ranges::copy_if(array, std::back_inserter(to), [](const T& element) { return element != T(); });
}

template <class T>
std::vector<T> GetNonNull(const std::vector<T>& array) {
  std::vector<T> present;
  GetNonNull(present, array);
  return present;
}

// The unstable removals fill the gap with the last element. An index outside changes nothing.

template <class T>
void UnstableRemoveAt(std::vector<T>& list, int index) {
  if (index < 0 || index >= std::ssize(list)) return;
  if (index < std::ssize(list) - 1) list[index] = std::move(list.back());
  list.pop_back();
}

// For an array whose first `realLenght` places are in use; returns how many are in use after the removal.
int UnstableRemoveAt(auto& array, int index, int realLenght) {
  if (index < 0 || index >= realLenght || realLenght > std::ssize(array)) return realLenght;
  int last = realLenght - 1;
  if (index < last) array[index] = std::move(array[last]);
  array[last] = {};
  return last;
}

// Calls the predicate once for each element, from the last to the first.
template <class T>
void UnstableRemoveAll(std::vector<T>& list, std::predicate<const T&> auto predicate) {
  for (int i = int(list.size()) - 1; i >= 0; --i)
    if (predicate(list[i])) UnstableRemoveAt(list, i);
}

template <class T>
void UnstableRemoveDead(std::vector<T>& list) {
  UnstableRemoveAll(list, VALDExtensions::IsNull<T>);
}

}  // namespace vald::utils::Array
