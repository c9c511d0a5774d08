#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The game's texts are UTF-8. These are for formats that count or store UTF-16 units, or store bytes as Base64.
namespace rt {

// Invalid characters become U+FFFD.
std::u16string ToUtf16(std::string_view text);
std::string ToUtf8(std::u16string_view units);
std::size_t CountUtf16(std::string_view text);

std::string_view WithoutByteOrderMark(std::string_view text);
// Decodes a text file and drops its byte order mark. The file is UTF-8, unless the mark says UTF-16 or UTF-32.
std::string DecodeText(std::string_view bytes);

// The standard alphabet, padded with "=".
std::string ToBase64(std::span<const std::uint8_t> bytes);
bool FromBase64(std::string_view text, std::vector<std::uint8_t>& bytes);  // false for anything else; bytes then empty

}  // namespace rt
