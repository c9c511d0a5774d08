#pragma once

#include <fmt/format.h>

#include <initializer_list>
#include <string>
#include <string_view>

namespace rpg::ui {

std::string FillPlaceholders(std::string_view text, std::initializer_list<std::string> values);

// Replaces {0} to {9} in a translated text by values. Invalid placeholders stay as they are, and so do braces in the
// values.
//   FormatText(Localization::GetUIText("wave"), 3)
template <class... Values>
std::string FormatText(std::string_view text, const Values&... values) {
  return FillPlaceholders(text, {fmt::format("{}", values)...});
}

}  // namespace rpg::ui
