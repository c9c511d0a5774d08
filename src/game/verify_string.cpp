#include "game/verify_string.h"

#include "runtime/core/text.h"

namespace rpg::GameHelpers {

std::string NameTyped(std::string_view text) {
  constexpr std::size_t kLongest = 24;  // in the fields for names
  std::u16string units = rt::ToUtf16(text);
  std::erase_if(units, [](char16_t unit) {
    const bool isControl = unit < u' ' || (unit >= 0x7f && unit < 0xa0);
    return isControl || (unit >= 0x2028 && unit <= 0x202e);  // other line breaks, and turns of the direction
  });
  if (units.size() > kLongest) units.resize(kLongest);
  return rt::ToUtf8(units);
}

}  // namespace rpg::GameHelpers
