#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace rpg::GameHelpers {

// The first line of the text, no longer than the input field allows: a longer name could cover other players' screens.
std::string NameTyped(std::string_view text);

// Every text that another player has typed goes through here before it is shown. Nothing else is filtered, since none
// of our platforms asks for that.
inline void VerifyString(std::string_view str, std::string_view /*unableToVerify*/,
                         const std::function<void(std::string_view)>& callback) {
  if (callback) callback(NameTyped(str));
}

}  // namespace rpg::GameHelpers
