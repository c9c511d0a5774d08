#pragma once

#include <functional>
#include <string_view>

namespace rpg::GameHelpers {

// Every text that another player has typed passes here before it is shown. None of our platforms asks for a filter.
inline void VerifyString(std::string_view str, std::string_view /*unableToVerify*/,
                         const std::function<void(std::string_view)>& callback) {
  if (callback) callback(str);
}

}  // namespace rpg::GameHelpers
