#include "game/verify_string.h"

#include "runtime/core/text.h"

namespace rpg::GameHelpers {

static bool IsPrintable(char16_t letter) {
  const bool control = letter < ' ' || (letter >= 0x7F && letter < 0xA0);
  const bool invisible = (letter >= 0x200B && letter < 0x2010) || (letter >= 0x2028 && letter < 0x202F) ||
                         (letter >= 0x2060 && letter < 0x2070) || letter == 0xFEFF;
  // Combining accents are removed: any number of them could pile up on one letter.
  const bool accent = letter >= 0x300 && letter < 0x370;
  return !control && !invisible && !accent;
}

std::string SanitizeLine(std::string_view text, std::size_t maxLetters) {
  std::u16string line;
  for (char16_t letter : rt::ToUtf16(text.substr(0, maxLetters * 8)))
    if (IsPrintable(letter) && line.size() < maxLetters) line += letter;
  if (!line.empty() && (line.back() & 0xFC00) == 0xD800) line.pop_back();  // removes half a surrogate pair
  return rt::ToUtf8(line);
}

void VerifyString(std::string_view str, std::string_view, const std::function<void(std::string_view)>& callback) {
  constexpr std::size_t kMaxNameLetters = 24;
  if (callback) callback(SanitizeLine(str, kMaxNameLetters));
}

}  // namespace rpg::GameHelpers
