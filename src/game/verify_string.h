#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace rpg::GameHelpers {

// The text as it may be shown to other players: one line of at most so many letters, without the marks that turn or
// stretch the text around them.
std::string SanitizeLine(std::string_view text, std::size_t maxLetters);

// Every name that another player has typed goes through here before it is shown: it is cut to the length that the
// fields for names allow. Nothing else is filtered, since none of our platforms asks for that.
void VerifyString(std::string_view str, std::string_view unableToVerify,
                  const std::function<void(std::string_view)>& callback);

}  // namespace rpg::GameHelpers
