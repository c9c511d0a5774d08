#pragma once

#include <cstddef>
#include <string_view>

namespace vald {

// The text of one member of an enumeration.
template <class E>
struct StringEnumAttribute {
  E member;
  std::string_view value;
};

// An enumeration lists its texts in its header, outside all namespaces:
//
//   template <>
//   inline constexpr vald::StringEnumAttribute<rpg::Gait> vald::kEnumTexts<rpg::Gait>[] = {
//       {rpg::Gait::Walk, "walk"}, {rpg::Gait::Run, "run"}};
template <class E>
inline constexpr std::nullptr_t kEnumTexts = nullptr;

namespace StringEnum {

// Empty for a member without a text. Members with the same number share the first of their texts.
template <class E>
constexpr std::string_view GetStringValue(E value) {
  for (const StringEnumAttribute<E>& attribute : kEnumTexts<E>)
    if (attribute.member == value) return attribute.value;
  return {};
}

}  // namespace StringEnum
}  // namespace vald
