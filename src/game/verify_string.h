#pragma once

#include <functional>
#include <string_view>

namespace rpg::GameHelpers {

// Every text that another player has typed goes through here before it is shown. It isn't filtered, since none of our
// platforms asks for that.
inline void VerifyString(std::string_view str, std::string_view /*unableToVerify*/,
                         const std::function<void(std::string_view)>& callback) {
  if (callback) callback(str);
}

}  // namespace rpg::GameHelpers
