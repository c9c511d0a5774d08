// Functions of the standard library under the foundation's names. New code calls the standard library.
#pragma once

#include <algorithm>
#include <concepts>
#include <iterator>
#include <stdexcept>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

// Arrays and lists are both std::vector; in place of a null one there is an empty one. Functions that take an array by
// value return that same array: move it in, and nothing is copied.
namespace vald::utils::Array {

template <class T>
std::vector<T> AddToBegin(std::vector<T> array, const std::vector<T>& elements) {
  array.insert(array.begin(), elements.begin(), elements.end());
  return array;
}

template <class T>
std::vector<T> AddToEnd(std::vector<T> array, const std::vector<T>& elements) {
  array.insert(array.end(), elements.begin(), elements.end());
  return array;
}

bool ArraysEqual(const auto& a1, const auto& a2) {
  return std::ranges::equal(a1, a2);
}

bool Contain(const auto& array, const auto& item) {
  return std::find(std::begin(array), std::end(array), item) != std::end(array);
}

// Whether both have the same length, and the second contains every element of the first.
bool Compare(const auto& a1, const auto& a2) {
  return std::size(a1) == std::size(a2) &&
         std::ranges::all_of(a1, [&](const auto& element) { return Contain(a2, element); });
}

// Throws std::out_of_range for a range that is not inside.
template <class List>
auto Clone(const List& src, int srcOffset, int count) {
  if (srcOffset < 0 || count < 0 || count > std::ssize(src) - srcOffset) throw std::out_of_range("Array.Clone");
  return std::vector(std::begin(src) + srcOffset, std::begin(src) + srcOffset + count);
}

template <class T>
void EnsueCapacity(std::vector<T>& list, int capacity) {
  list.reserve(std::max(capacity, 0));
}

void Fill(auto& array, const auto& value) {
  std::fill(std::begin(array), std::end(array), value);
}

// Appends `count` copies of the value.
template <class T>
void Fill(std::vector<T>& list, const std::type_identity_t<T>& value, int count) {
  list.insert(list.end(), std::max(count, 0), value);
}

// The array without the elements that equal `match`, or for which it returns true.
template <class T, class Match>
std::vector<T> Remove(std::vector<T> array, Match match) {
  if constexpr (std::predicate<Match, const T&>) std::erase_if(array, match);
  else std::erase(array, match);
  return array;
}

}  // namespace vald::utils::Array

namespace vald::utils::Query {

bool Any(const auto& list, auto del) {
  return std::any_of(std::begin(list), std::end(list), del);
}

// Throws std::out_of_range for an empty list.
auto First(const auto& list) {
  if (std::begin(list) == std::end(list)) throw std::out_of_range("Query.First: the list is empty");
  return *std::begin(list);
}

template <class List>
auto FirstOrDefault(const List& list, auto del, std::ranges::range_value_t<List> _default = {}) {
  auto found = std::find_if(std::begin(list), std::end(list), del);
  return found == std::end(list) ? _default : *found;
}

}  // namespace vald::utils::Query

namespace vald::VALDExtensions {

inline bool IsNotNullOrEmpty(std::string_view s) {
  return !s.empty();
}

bool IsNullOrEmpty(const auto& array) {
  return std::empty(array);
}

void ForEach(auto&& sequence, auto action) {
  for (auto&& element : sequence) action(element);
}

// ForEach<Door>(components, [](Door* door) {...}): null stays null, another class throws std::bad_cast.
template <class T>
void ForEach(const auto& sequence, auto action) requires std::is_polymorphic_v<T> {
  for (const auto& element : sequence) action(element ? &dynamic_cast<T&>(*element) : nullptr);
}

}  // namespace vald::VALDExtensions

namespace vald::Helpers {

template <class T>
void Swap(T& a, T& b) {
  std::swap(a, b);
}

inline constexpr bool alwaysFalse = false;

}  // namespace vald::Helpers
