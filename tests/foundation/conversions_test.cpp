/*
 * Checks byte, text, path and version conversions against results written out by hand, so that a
 * mistake mirrored in both directions would still show. Many calls work at an offset inside a
 * larger buffer, which also shows that neighbouring bytes are left alone. Numbers are stored with
 * the highest byte first, but UTF-16 text with the lowest first.
 */
#include "foundation/conversions.h"

#include <climits>

#include "foundation/standard_aliases.h"
#include "kit/kit.h"

namespace {

using namespace vald::utils;
using vald::Bytes;
using ConversionsTest = kit::PeerTest;

TEST_F(ConversionsTest, NumbersAreStoredBigEndian) {
  Bytes bytes(9);
  Array::ToBigEndian(-2, bytes, 1);
  Array::ToBigEndian(1.0f, bytes, 5);
  // Byte 0 is not written. -2 fills bytes 1 to 4 and 1.0f, which is 3F 80 00 00, fills bytes 5 to
  // 8.
  EXPECT_EQ(bytes, (Bytes{0, 0xFF, 0xFF, 0xFF, 0xFE, 0x3F, 0x80, 0, 0}));
  EXPECT_EQ(Array::FromBigEndian(bytes, 1), -2);
  EXPECT_EQ(Array::FromBigEndian_Float(bytes, 5), 1.0f);

  Bytes odd{0x7F, 0xA0, 0x12, 0x34, 0x80, 0, 0, 0}, back(8);  // no number, with a payload; minus zero
  std::vector<float> reals(3);
  Array::FromBytes(odd, 0, reals, 1, 2);
  EXPECT_EQ(Array::ToBytes(std::span(reals).last(2), back, 0), 8);
  // The bytes are compared, not the floats: NaN differs even from itself and minus zero equals
  // zero, so a float comparison couldn't prove that the bits survived.
  EXPECT_EQ(back, odd);

  std::vector<int> numbers(2);
  EXPECT_EQ(Array::ToBytes(std::vector{1, 0x01020304}, bytes, 1), 8);
  Array::FromBytes(bytes, 5, numbers, 1, 1);
  EXPECT_EQ(numbers, (std::vector{0, 0x01020304}));
  // The numbers lie in bytes 1 to 8, so bytes 4 to 6 hold the end of 1 and the start of
  // 0x01020304.
  EXPECT_EQ(Array::Clone(bytes, 4, 3), (Bytes{1, 1, 2}));
  // The shorter second array repeats as 1, 2, 1, 2, 1; the last byte is 3 ^ 1 = 2.
  EXPECT_EQ(Array::Xor(Bytes{0, 0, 1, 1, 3}, Bytes{1, 2}), (Bytes{1, 2, 0, 3, 2}));
  EXPECT_EQ(Array::Xor({}, {}), Bytes());
}

TEST_F(ConversionsTest, TextsAreStoredAsLatin1OrUtf16) {
  EXPECT_TRUE(String::IsAsciiString("Héÿ") && String::IsAsciiString(""));
  EXPECT_FALSE(String::IsAsciiString("5€"));
  // One '?' stands for each UTF-16 unit that doesn't fit a byte, so the emoji, a surrogate pair,
  // gives two.
  EXPECT_EQ(String::AsciiStringToBytes("é€😀"), (Bytes{233, '?', '?', '?'}));

  Bytes bytes(9);
  EXPECT_EQ(String::AsciiStringToBytes("Hé", bytes, 7), 2);
  EXPECT_EQ(String::AsciiBytesToString(bytes, 7, 2), "Hé");
  // A negative count gives empty text even though the offset lies outside the buffer.
  EXPECT_EQ(String::AsciiBytesToString(bytes, 99, -1), "");
  EXPECT_EQ(String::StringToBytes("A€😀", bytes, 1), 8);
  EXPECT_EQ(bytes, (Bytes{0, 0x41, 0, 0xAC, 0x20, 0x3D, 0xD8, 0, 0xDE}));
  EXPECT_EQ(String::BytesToString(bytes, 1, 8), "A€😀");
  EXPECT_THROW(String::BytesToString(bytes, 1, 3), std::invalid_argument);
}

TEST_F(ConversionsTest, OutOfRangeAccessThrowsAndChangesNothing) {
  Bytes bytes(8, 7);
  std::vector<int> numbers(2);
  // The cases share both buffers, so a partial write by one of them would show in the checks at
  // the end. The count 1 << 30 means 2^32 bytes, which would wrap to 0 in 32-bit arithmetic and
  // slip through a careless range check.
  std::function<void()> cases[] = {
      [&] { Array::FromBigEndian(bytes, 5); },
      [&] { Array::FromBigEndian_Float(bytes, -1); },
      [&] { Array::ToBigEndian(1, bytes, INT_MAX); },
      [&] { Array::ToBytes(numbers, bytes, 1); },
      [&] { Array::FromBytes(bytes, 1, numbers, 0, 2); },
      [&] { Array::FromBytes(bytes, 0, numbers, 1, 2); },
      [&] { Array::FromBytes(bytes, 0, numbers, 0, 1 << 30); },
      [&] { Array::Clone(bytes, 1, INT_MAX); },
      [&] { Array::Clone(bytes, 4, -1); },
      [&] { Array::Xor(bytes, {}); },
      [&] { String::AsciiStringToBytes("abc", bytes, 6); },
      [&] { String::AsciiBytesToString(bytes, 6, 3); },
      [&] { String::StringToBytes("abc", bytes, 3); },
      [&] { String::BytesToString(bytes, 2, 8); },
  };
  for (auto& refused : cases) EXPECT_THROW(refused(), std::out_of_range) << &refused - cases;
  EXPECT_EQ(bytes, Bytes(8, 7));
  EXPECT_EQ(numbers, (std::vector{0, 0}));
}

TEST_F(ConversionsTest, OnlyValidHexadecimalIsConverted) {
  EXPECT_EQ(String::HexStringToByteArray("0a1Bff"), (Bytes{10, 27, 255}));
  EXPECT_EQ(String::ByteArrayToHexString(Bytes{10, 27, 255}), "0A1BFF");
  EXPECT_EQ(String::HexStringToByteArray(""), Bytes());
  EXPECT_EQ(String::HexStringToByteArray("abc"), std::nullopt);
  for (auto hex : {"0g", "-1", "0x"}) EXPECT_THROW(String::HexStringToByteArray(hex), std::invalid_argument) << hex;
}

TEST_F(ConversionsTest, ConvertsFilePathsAndVersionNumbers) {
  EXPECT_EQ(Path::MakePath("", "b", '/'), "b");
  EXPECT_EQ(Path::MakePath("a", "", '/'), "a");
  EXPECT_EQ(Path::MakePath("a/", "b", '/'), "a//b");
  EXPECT_EQ(Path::GetFullFileNameWithoutExtension("a.b/c.d.e"), "a.b/c.d");
  EXPECT_EQ(Path::GetFullFileNameWithoutExtension("a/b"), "a/b");

  // Each part takes two decimal digits: 1.2.3 is 1 * 1000000 + 2 * 10000 + 3 * 100. A part that
  // isn't a number counts as 0, so "1.2.3b.4" loses the 3 but keeps the 4.
  for (auto [version, number] : {std::pair{"1.2.3", 1020300}, {"2.x.1", 2000100}, {"1.2.3b.4", 1020004}, {"", 0}})
    EXPECT_EQ(Bundle::bundleVersionAsInt(version), number) << version;
  EXPECT_EQ(Bundle::bundleVersionAsInt("1.2.3.4.5"), 0);
  EXPECT_EQ(log.errors(), std::vector<std::string>{"<0> invalid bundle version"});
}

}  // namespace
