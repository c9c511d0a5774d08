#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Conversions between texts, bytes and numbers. They read what peers send: a range that doesn't lie inside its buffer
// throws std::out_of_range, before anything is read or written.

namespace vald {

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;
using ByteBuffer = std::span<std::uint8_t>;

}  // namespace vald

namespace vald::utils {

// Numbers take four bytes, the most significant first; a float keeps its bits. Clone is in standard_aliases.h.
namespace Array {

Bytes Xor(ByteView data, ByteView key);  // the key repeats

void ToBigEndian(std::int32_t value, ByteBuffer dst, int dstOffset);
void ToBigEndian(float value, ByteBuffer dst, int dstOffset);
std::int32_t FromBigEndian(ByteView src, int srcOffset);
float FromBigEndian_Float(ByteView src, int srcOffset);

// These return the number of bytes written.
int ToBytes(std::span<const std::int32_t> src, ByteBuffer dst, int dstOffset);
int ToBytes(std::span<const float> src, ByteBuffer dst, int dstOffset);
// `dstOffset` and `count` are in numbers.
void FromBytes(ByteView src, int srcOffset, std::span<std::int32_t> dst, int dstOffset, int count);
void FromBytes(ByteView src, int srcOffset, std::span<float> dst, int dstOffset, int count);

}  // namespace Array

// A character is a UTF-16 unit here. The functions that write into a buffer return the number of bytes written.
namespace String {

// One byte a character, up to code 255; "?" for the others.
bool IsAsciiString(std::string_view text);
Bytes AsciiStringToBytes(std::string_view text);
int AsciiStringToBytes(std::string_view text, ByteBuffer buffer, int offset);
std::string AsciiBytesToString(ByteView bytes);
std::string AsciiBytesToString(ByteView bytes, int start, int len);  // empty for a length of 0 or less

// Two bytes a character, the low one first. An odd length throws std::invalid_argument.
int StringToBytes(std::string_view text, ByteBuffer buffer, int offset);
std::string BytesToString(ByteView bytes, int start, int len);

std::string ByteArrayToHexString(ByteView bytes);  // upper case
// Nothing for an odd length; throws std::invalid_argument for anything but hexadecimal digits.
std::optional<Bytes> HexStringToByteArray(std::string_view hex);

}  // namespace String

namespace Path {

std::string MakePath(std::string_view path, std::string_view subpath, char separator = '/');
std::string GetFullFileNameWithoutExtension(std::string_view filePath);  // all before the last "." of the whole path

}  // namespace Path

namespace Time {

int unixTime();

}  // namespace Time

namespace Bundle {

int bundleVersionAsInt(std::string_view version = GAME_VERSION);  // "1.2.3" is 1020300

}  // namespace Bundle

}  // namespace vald::utils
