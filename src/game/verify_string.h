#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace rpg::GameHelpers {

// One line, as long as people can type: or a name could cover the screen.
std::string NameTyped(std::string_view text);

// Every text that another player has typed passes here before it is shown. None of our platforms asks for a filter.
inline void VerifyString(std::string_view str, std::string_view /*unableToVerify*/,
                         const std::function<void(std::string_view)>& callback) {
  if (callback) callback(NameTyped(str));
}

}  // namespace rpg::GameHelpers
