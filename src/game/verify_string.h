#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace rpg::GameHelpers {

// What others have typed, as it may be shown: without line breaks and marks that turn or stretch the text around it.
std::string OneLine(std::string_view text, std::size_t mostLetters);

// Every name that another player has typed passes here before it is shown: it gets no longer than the fields for names
// let it become. None of our platforms asks for a filter.
void VerifyString(std::string_view str, std::string_view unableToVerify,
                  const std::function<void(std::string_view)>& callback);

}  // namespace rpg::GameHelpers
