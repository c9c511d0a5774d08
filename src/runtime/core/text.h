#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8. These serve the places where a form counts or stores UTF-16 units, or bytes as Base64.
namespace rt {

// What is broken in a text becomes U+FFFD.
std::u16string ToUtf16(std::string_view text);
std::string ToUtf8(std::u16string_view units);
std::size_t CountUtf16(std::string_view text);

std::string_view WithoutByteOrderMark(std::string_view text);
// The text of a file, without its mark: UTF-8, unless the mark says UTF-16 or UTF-32.
std::string DecodeText(std::string_view bytes);

// The standard alphabet, filled up with "=".
std::string ToBase64(std::span<const std::uint8_t> bytes);
bool FromBase64(std::string_view text, std::vector<std::uint8_t>& bytes);  // false for anything else; bytes then empty

}  // namespace rt
