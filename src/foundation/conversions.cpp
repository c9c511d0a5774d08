/*
 * Converts between numbers, texts and raw bytes, in buffers of the caller or in new ones. Pack and
 * Unpack carry the big-endian number functions, and CheckedRange guards the caller's offsets: it
 * checks the whole range first, so a refused call leaves the destination untouched. The text
 * functions go through UTF-16, so that lengths and codes count in its units rather than in UTF-8
 * bytes. Parse accepts a number only if it fills the text, which the hexadecimal and version
 * readers rely on.
 */
#include "foundation/conversions.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <ctime>
#include <stdexcept>

#include "foundation/log.h"
#include "runtime/core/text.h"

namespace vald::utils {

namespace {

template <class T>
std::span<T> CheckedRange(std::span<T> all, std::int64_t offset, std::int64_t count) {
  // Callers pass int offsets, so the 64-bit sum can't wrap. For 8 elements, 4 from offset 6 on
  // gives 10 and throws; 0 from offset 8 on is allowed.
  if (offset < 0 || count < 0 || offset + count > std::ssize(all))
    throw std::out_of_range(fmt::format("{} from {} on don't lie inside {}", count, offset, all.size()));
  return all.subspan(offset, count);
}

template <class Number>
int Pack(std::span<const Number> numbers, ByteBuffer dst, int dstOffset) {
  auto next = CheckedRange(dst, dstOffset, 4 * std::ssize(numbers)).begin();
  // Highest byte first on any machine, since shifting doesn't depend on its byte order: 258
  // becomes 0, 0, 1, 2.
  for (const Number& number : numbers)
    for (int shift : {24, 16, 8, 0}) *next++ = std::uint8_t(std::bit_cast<std::uint32_t>(number) >> shift);
  return 4 * int(numbers.size());
}

template <class Number>
void Unpack(ByteView src, int srcOffset, std::span<Number> numbers) {
  auto next = CheckedRange(src, srcOffset, 4 * std::ssize(numbers)).begin();
  for (Number& number : numbers) {
    std::uint32_t bits = 0;
    // The reverse of Pack: the bytes 0, 0, 1, 2 build up 0, 0, 1, 258.
    for (int i = 0; i < 4; ++i) bits = bits << 8 | *next++;
    number = std::bit_cast<Number>(bits);
  }
}

// The number, if the text holds nothing else.
template <class Number>
std::optional<Number> Parse(std::string_view text, int base) {
  Number number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  // An empty text, an overflow or a leading "+" fails, and so do leftovers: "12a" stops before the
  // "a".
  if (error != std::errc() || end != text.data() + text.size()) return {};
  return number;
}

}  // namespace

Bytes Array::Xor(ByteView data, ByteView key) {
  // An empty key would divide by zero below. Empty data needs no key.
  if (key.empty() && !data.empty()) throw std::out_of_range("the key is empty");
  Bytes result(data.size());
  for (std::size_t i = 0; i < data.size(); ++i) result[i] = data[i] ^ key[i % key.size()];
  return result;
}

void Array::ToBigEndian(std::int32_t value, ByteBuffer dst, int dstOffset) {
  Pack<std::int32_t>({&value, 1}, dst, dstOffset);
}

void Array::ToBigEndian(float value, ByteBuffer dst, int dstOffset) {
  Pack<float>({&value, 1}, dst, dstOffset);
}

std::int32_t Array::FromBigEndian(ByteView src, int srcOffset) {
  std::int32_t value = 0;
  Unpack(src, srcOffset, std::span(&value, 1));
  return value;
}

float Array::FromBigEndian_Float(ByteView src, int srcOffset) {
  return std::bit_cast<float>(FromBigEndian(src, srcOffset));
}

int Array::ToBytes(std::span<const std::int32_t> src, ByteBuffer dst, int dstOffset) {
  return Pack(src, dst, dstOffset);
}

int Array::ToBytes(std::span<const float> src, ByteBuffer dst, int dstOffset) {
  return Pack(src, dst, dstOffset);
}

void Array::FromBytes(ByteView src, int srcOffset, std::span<std::int32_t> dst, int dstOffset, int count) {
  // Checks the destination here, then the source inside Unpack, before the first number is stored.
  Unpack(src, srcOffset, CheckedRange(dst, dstOffset, count));
}

void Array::FromBytes(ByteView src, int srcOffset, std::span<float> dst, int dstOffset, int count) {
  Unpack(src, srcOffset, CheckedRange(dst, dstOffset, count));
}

bool String::IsAsciiString(std::string_view text) {
  return std::ranges::all_of(rt::ToUtf16(text), [](char16_t unit) { return unit <= 255; });
}

Bytes String::AsciiStringToBytes(std::string_view text) {
  Bytes bytes;
  bytes.reserve(text.size());
  for (char16_t unit : rt::ToUtf16(text)) bytes.push_back(unit <= 255 ? unit : '?');
  return bytes;
}

int String::AsciiStringToBytes(std::string_view text, ByteBuffer buffer, int offset) {
  Bytes bytes = AsciiStringToBytes(text);
  std::ranges::copy(bytes, CheckedRange(buffer, offset, std::ssize(bytes)).begin());
  return int(bytes.size());
}

std::string String::AsciiBytesToString(ByteView bytes) {
  return rt::ToUtf8(std::u16string(bytes.begin(), bytes.end()));
}

std::string String::AsciiBytesToString(ByteView bytes, int start, int len) {
  // A length of 0 or less returns before `start` is checked, so a bad start doesn't throw then.
  return len > 0 ? AsciiBytesToString(CheckedRange(bytes, start, len)) : std::string();
}

int String::StringToBytes(std::string_view text, ByteBuffer buffer, int offset) {
  std::u16string units = rt::ToUtf16(text);
  auto next = CheckedRange(buffer, offset, 2 * std::ssize(units)).begin();
  for (char16_t unit : units) {
    *next++ = std::uint8_t(unit);
    *next++ = std::uint8_t(unit >> 8);
  }
  return 2 * int(units.size());
}

std::string String::BytesToString(ByteView bytes, int start, int len) {
  ByteView range = CheckedRange(bytes, start, len);
  if (len % 2) throw std::invalid_argument("half a character");
  std::u16string units(len / 2, 0);
  // The low byte comes first: 0x41, 0x00 gives 0x0041.
  for (std::size_t i = 0; i < units.size(); ++i) units[i] = char16_t(range[2 * i] | range[2 * i + 1] << 8);
  return rt::ToUtf8(units);
}

std::string String::ByteArrayToHexString(ByteView bytes) {
  std::string hex;
  for (std::uint8_t byte : bytes) hex += fmt::format("{:02X}", byte);
  return hex;
}

std::optional<Bytes> String::HexStringToByteArray(std::string_view hex) {
  if (hex.size() % 2) return {};
  Bytes bytes;
  for (; !hex.empty(); hex.remove_prefix(2)) {
    auto byte = Parse<std::uint8_t>(hex.substr(0, 2), 16);
    // "1g" fails here, because Parse doesn't accept the leftover "g".
    if (!byte) throw std::invalid_argument("no hexadecimal number");
    bytes.push_back(*byte);
  }
  return bytes;
}

std::string Path::MakePath(std::string_view path, std::string_view subpath, char separator) {
  if (path.empty()) return std::string(subpath);
  if (subpath.empty()) return std::string(path);
  return fmt::format("{}{}{}", path, separator, subpath);
}

std::string Path::GetFullFileNameWithoutExtension(std::string_view filePath) {
  // Without a ".", rfind gives npos and the whole path is returned.
  return std::string(filePath.substr(0, filePath.rfind('.')));
}

int Time::unixTime() {
  return int(std::time(nullptr));
}

int Bundle::bundleVersionAsInt(std::string_view version) {
  if (std::ranges::count(version, '.') > 3) {
    LOG::Error("invalid bundle version");
    return 0;
  }
  std::int64_t sum = 0;
  for (std::int64_t weight : {1'000'000, 10'000, 100, 1}) {
    std::string_view part = version.substr(0, version.find('.'));
    // A missing or unreadable part counts as 0: "1.x.3" gives 1000300.
    sum += weight * Parse<int>(part, 10).value_or(0);
    // Skips the part and its dot; the last part has no dot, hence the minimum, and later rounds
    // then see an empty text.
    version.remove_prefix(std::min(version.size(), part.size() + 1));
  }
  return int(sum);
}

}  // namespace vald::utils
