#pragma once

#include <fmt/core.h>

#include <initializer_list>
#include <string>
#include <string_view>

namespace rpg::ui {

std::string FillPlaceholders(std::string_view text, std::initializer_list<std::string> values);

// Puts values in the place of {0} to {9} of a translated text. A translator's slip stays as it is written, and so does
// whatever the values hold.
//   FormatText(Localization::GetUIText("wave"), 3)
template <class... Values>
std::string FormatText(std::string_view text, const Values&... values) {
  return FillPlaceholders(text, {fmt::format("{}", values)...});
}

}  // namespace rpg::ui
