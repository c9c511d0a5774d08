/*
 * Converts between UTF-8, UTF-16 and Base64. UTF-8 is read through TakeCharacter, which shortens
 * the caller's view by at least one byte each time, so that the loops end. ToUtf16 and CountUtf16
 * share it and therefore agree on the number of units. DecodeText collects marked files as UTF-16
 * and leaves the joining of surrogates to ToUtf8.
 */
#include "runtime/core/text.h"

#include <openssl/evp.h>

#include <algorithm>

namespace rt {

static constexpr char32_t kReplacementCharacter = 0xFFFD;

// Removes the first character from `text` and returns it. An invalid byte gives U+FFFD.
static char32_t TakeCharacter(std::string_view& text) {
  // Past the end this gives 0, which is no continuation byte, so a character that is cut off
  // counts as invalid. The text must not be empty.
  auto byte = [&](std::size_t i) { return i < text.size() ? std::uint8_t(text[i]) : 0u; };
  unsigned first = byte(0);
  // 0x80 to 0xC1 cannot start a character: they are continuation bytes, or would encode ASCII in
  // two bytes.
  std::size_t length = first < 0x80 ? 1 : first < 0xC2 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 0;
  // Keeps the payload bits of the first byte. For E2 82 AC the length is 3 and the mask 0x0F,
  // which leaves 2; the loop makes that 0x82 and then 0x20AC.
  char32_t character = length < 2 ? first : first & (0x7F >> length);
  for (std::size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) length = 0;
    character = character << 6 | (byte(i) & 0x3F);
  }
  bool tooLong = (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
  bool surrogate = character >= 0xD800 && character < 0xE000;
  if (length == 0 || tooLong || surrogate || character > 0x10FFFF) {
    // Drops one byte only, so that a valid character right after a broken one is still found.
    text.remove_prefix(1);
    return kReplacementCharacter;
  }
  text.remove_prefix(length);
  return character;
}

static void Append(std::u16string& units, char32_t character) {
  if (character < 0x10000) {
    units += char16_t(character);
  } else {
    // 0xD7C0 is 0xD800 less 0x10000 >> 10. U+1F600 gives 0xD7C0 + 0x7D = 0xD83D, then 0xDC00 +
    // 0x200 = 0xDE00.
    units += char16_t(0xD7C0 + (character >> 10));
    units += char16_t(0xDC00 + (character & 0x3FF));
  }
}

std::u16string ToUtf16(std::string_view text) {
  std::u16string units;
  units.reserve(text.size());
  while (!text.empty()) Append(units, TakeCharacter(text));
  return units;
}

std::string ToUtf8(std::u16string_view units) {
  std::string text;
  text.reserve(units.size());
  for (std::size_t i = 0; i < units.size(); ++i) {
    char32_t character = units[i];
    if (character >= 0xD800 && character < 0xE000) {
      bool pair = character < 0xDC00 && i + 1 < units.size() && (units[i + 1] & 0xFC00) == 0xDC00;
      // Reverses the split in Append and skips the second unit; a surrogate without its partner is
      // replaced.
      character = pair ? ((character - 0xD7C0) << 10) + (units[++i] & 0x3FF) : kReplacementCharacter;
    }
    if (character < 0x80) {
      text += char(character);
      continue;
    }
    int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    // The low byte of the shifted 0xFF00 is the length mark: C0, E0 or F0 for 1, 2 or 3 more
    // bytes.
    text += char(0xFF00 >> (more + 1) | character >> 6 * more);
    while (more-- > 0) text += char(0x80 | (character >> 6 * more & 0x3F));
  }
  return text;
}

std::size_t CountUtf16(std::string_view text) {
  std::size_t count = 0;
  while (!text.empty()) count += TakeCharacter(text) < 0x10000 ? 1 : 2;
  return count;
}

std::string_view WithoutByteOrderMark(std::string_view text) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  return text;
}

std::string DecodeText(std::string_view bytes) {
  using namespace std::literals;
  // The UTF-32 marks come first, because FF FE 00 00 also starts with the UTF-16 mark FF FE.
  for (std::string_view mark : {"\xFF\xFE\0\0"sv, "\0\0\xFE\xFF"sv, "\xFF\xFE"sv, "\xFE\xFF"sv}) {
    if (!bytes.starts_with(mark)) continue;
    std::size_t width = mark.size();  // the mark is one code unit
    bool lowFirst = mark.front() == '\xFF';
    std::u16string units;
    // An incomplete unit at the end is dropped.
    for (std::size_t at = width; at + width <= bytes.size(); at += width) {
      char32_t unit = 0;
      for (std::size_t i = 0; i < width; ++i)
        unit = unit << 8 | std::uint8_t(bytes[at + (lowFirst ? width - 1 - i : i)]);
      Append(units, unit > 0x10FFFF ? kReplacementCharacter : unit);
    }
    return ToUtf8(units);
  }
  return std::string(WithoutByteOrderMark(bytes));
}

std::string ToBase64(std::span<const std::uint8_t> bytes) {
  // Four characters for each started group of three bytes: 4 bytes give 8. EVP_EncodeBlock also
  // writes a final NUL, which falls on the string's own terminator.
  std::string text((bytes.size() + 2) / 3 * 4, '\0');
  EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), bytes.data(), int(bytes.size()));
  return text;
}

bool FromBase64(std::string_view text, std::vector<std::uint8_t>& bytes) {
  bytes.clear();
  std::size_t fill = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  auto known = [](char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' || c == '/';
  };
  // Checked beforehand, since EVP_DecodeBlock skips white space at the ends. "A===" fails, as only
  // two "=" count as fill; an empty text passes and gives no bytes.
  if (text.size() % 4 != 0 || !std::all_of(text.begin(), text.end() - std::ptrdiff_t(fill), known)) return false;
  bytes.resize(text.size() / 4 * 3);
  EVP_DecodeBlock(bytes.data(), reinterpret_cast<const unsigned char*>(text.data()), int(text.size()));
  // EVP_DecodeBlock decodes the fill as zero bytes, too: "TQ==" gives three bytes, of which one
  // stays.
  bytes.resize(bytes.size() - fill);
  return true;
}

}  // namespace rt
