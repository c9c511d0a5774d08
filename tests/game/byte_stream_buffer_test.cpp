/*
 * Pins down the bytes that ByteStreamBuffer writes and the errors it throws. A value is stored as
 * one tag byte followed by its data, with numbers and lengths in big-endian order. Values are
 * written, compared as hex text, read back and written again, so both directions are checked
 * against the same table. Further tests feed in cut or contradictory bytes, leave too little room,
 * and read from part of an array. A failed write has to leave the buffer as it was before.
 */
#include "game/events/byte_stream_buffer.h"

#include "data/kinds.h"
#include "kit/hex.h"
#include "kit/kit.h"

namespace {

using namespace rpg::game;
using kit::FromHex, kit::Hex, rpg::ByteStream, rpg::ByteStreamBuffer, rt::Value;
using Type = ByteStream::Type;
using Strings = std::vector<std::string>;

std::string Written(const Value& value) {
  ByteStreamBuffer buffer(1000);
  buffer.WriteObject(value);
  return Hex(buffer.data());
}

// Catches runtime_error only, so an exception outside that family makes the test itself fail.
std::string FailureOf(auto action) {
  try {
    action();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return "no failure";
}

std::string Repeated(std::string_view text, int count) {
  std::string result;
  while (count-- > 0) result += text;
  return result;
}

TEST(ByteStreamBuffer, ByteFormatOfEveryTypeNeverChanges) {
  // Text takes the shortest form that fits. Up to 255 characters of one byte each get tag 02 and a
  // one-byte length, from 256 on tag 03 and a four-byte length. Text with a character that needs
  // more than one byte becomes UTF-16 under tag 04, low byte first, with its length in bytes: "a"
  // and an emoji make 6. An empty string is written like null, and an enum like an int.
  const std::pair<Value, std::string> cases[] = {
      {nullptr, "01"},
      {"", "01"},
      {"a", "02 01 61"},
      {"é", "02 01 E9"},
      {Repeated("é", 255), "02 FF" + Repeated(" E9", 255)},
      {Repeated("a", 256), "03 00 00 01 00" + Repeated(" 61", 256)},
      {"€", "04 00 00 00 02 AC 20"},
      {"a\U0001F600", "04 00 00 00 06 61 00 3D D8 00 DE"},
      {Value::Box(Strings{"a", ""}), "05 00 00 00 02 02 01 61 01"},
      {true, "06 01"},
      {false, "06 00"},
      {std::uint8_t(250), "07 FA"},
      {Value::Box(vald::Bytes{1, 2}), "08 00 00 00 02 01 02"},
      {Value::Box(vald::Bytes{}), "08 00 00 00 00"},
      {1, "09 00 00 00 01"},
      {-2, "09 FF FF FF FE"},
      {DamageType::Explosion, "09 00 00 00 03"},
      {Value::Box(std::vector{1, 2}), "0A 00 00 00 08 00 00 00 01 00 00 00 02"},
      {1.0f, "0B 3F 80 00 00"},
      {Value::Box(std::vector{-2.0f}), "0C 00 00 00 04 C0 00 00 00"},
      {Position(1, 2, 3), "0D 00 00 00 0C 3F 80 00 00 40 00 00 00 40 40 00 00"},
      {Rotation(1, 2, 3, 4), "0E 00 00 00 10 3F 80 00 00 40 00 00 00 40 40 00 00 40 80 00 00"},
      {std::make_shared<Transformation>(Position(1, 2, 3), Rotation(4, 5, 6, 7)),
       "0F 00 00 00 1C 3F 80 00 00 40 00 00 00 40 40 00 00 40 80 00 00 40 A0 00 00 40 C0 00 00 40 E0 00 00"},
  };
  for (auto& [value, hex] : cases) {
    SCOPED_TRACE(hex);
    EXPECT_EQ(Written(value), hex);
    vald::Bytes bytes = FromHex(hex);
    ByteStreamBuffer reader(bytes);
    // Writing what was read gives the same bytes again, which also proves that the right type came
    // back.
    EXPECT_EQ(Written(reader.ReadObject()), hex);
    EXPECT_TRUE(reader.end());

    // Each shorter length is tried, so the data is cut after the tag, inside the length and inside
    // the content.
    for (std::size_t size = 0; size < bytes.size(); ++size) {
      EXPECT_THROW(ByteStreamBuffer(bytes, 0, size).ReadObject(), std::runtime_error) << size;
      // WriteByte uses two bytes, its tag and the 7, so exactly size bytes remain, at least one
      // too few. The failed write has to take back whatever it has already put down and leave 07
      // 07.
      ByteStreamBuffer tight(2 + size);
      tight.WriteByte(7);
      EXPECT_THROW(tight.WriteObject(value), std::runtime_error) << size;
      EXPECT_EQ(Hex(tight.data()), "07 07");
    }
  }
}

TEST(ByteStreamBuffer, TypedReadReturnsValueOrEmptyForNull) {
  // Reading is more lenient than writing: tag 02 with length 0 is an empty string, tag 03 may hold
  // a short text, and a bool of 05 counts as true. The five bytes 01 in a row are the nulls for
  // the four arrays and the transformation.
  vald::Bytes bytes = FromHex(
      "01 0200 03 00000001 E9 06 05 01 01 01 01 01 "
      "0D 00000010 3F800000 40000000 40400000 40800000 "  // a fourth number is passed over
      "05 00000001 04 00000002 AC20  08 00000001 09  0A 00000004 00000009  0C 00000004 3F800000");
  ByteStreamBuffer reader(bytes);
  EXPECT_EQ(reader.ReadString(), "");
  EXPECT_EQ(reader.ReadString(), "");
  EXPECT_EQ(reader.ReadString(), "é");
  EXPECT_TRUE(reader.ReadBool());
  EXPECT_FALSE(reader.ReadStringArray());
  EXPECT_FALSE(reader.ReadByteArray());
  EXPECT_FALSE(reader.ReadIntArray());
  EXPECT_FALSE(reader.ReadFloatArray());
  EXPECT_FALSE(reader.ReadTransformation());
  EXPECT_EQ(reader.ReadPosition(), Position(1, 2, 3));
  EXPECT_EQ(reader.ReadStringArray(), Strings{"€"});
  EXPECT_EQ(reader.ReadByteArray(), vald::Bytes{9});
  EXPECT_EQ(reader.ReadIntArray(), std::vector{9});
  EXPECT_EQ(reader.ReadFloatArray(), std::vector{1.0f});
  EXPECT_TRUE(reader.end());
}

TEST(ByteStreamBuffer, BrokenBytesAreRefused) {
  struct Case {
    std::string hex, failure;
    // Unknown accepts whatever type the bytes announce.
    Type expected = Type::Unknown;
  };
  // A length is checked before it is used. FFFFFFFE is -2 and thus even, so the sign has to be
  // checked as well as the odd 3 in the row above it. Number arrays need a multiple of 4, a
  // position at least 12 bytes, a rotation 16 and a transformation 28. The string count 7FFFFFFF
  // fails only at the missing second string, after one null was read.
  const Case cases[] = {
      {"01", "ByteStreamBuffer.Read: mismatch type. expected=Int read=Null", Type::Int},
      {"01", "ByteStreamBuffer.Read: mismatch type. expected=Position read=Null", Type::Position},
      {"63", "ByteStreamBuffer.Read: mismatch type. expected=String read=99", Type::String},
      {"05 00000001 05 00000000", "ByteStreamBuffer.Read: mismatch type. expected=String read=StringArray"},
      {"00", "ByteStream.Parse: unknown type Invalid"},
      {"10", "ByteStream.Parse: unknown type 16"},
      {"05 7FFFFFFF 01", "ByteStream.ReadByteInt: end of data"},
      {"05 FFFFFFFF", "ByteStream.ReadStringArray: invalid count"},
      {"09 0000", "ByteStream.ReadIntInt: end of data"},
      {"0B 0000", "ByteStream.ReadFloatInt: end of data"},
      {"03 7FFFFFFF 61", "ByteStream.ReadAsciiString: invalid string length"},
      {"04 00000003 610062", "ByteStream.ReadString: invalid string length"},
      {"04 FFFFFFFE", "ByteStream.ReadString: invalid string length"},
      {"08 80000000", "ByteStream.ReadBytes: invalid byte array length"},
      {"0A 00000005 0000000100", "ByteStream.ReadIntArray: invalid int array length"},
      {"0C 7FFFFFFC", "ByteStream.ReadFloatArray: invalid int array length"},
      {"0D 00000008 0000000000000000", "ByteStream.ReadFloatArray: invalid int array length"},
      {"0E 0000000C" + Repeated("00", 12), "ByteStream.ReadFloatArray: invalid int array length"},
      {"0F 00000018" + Repeated("00", 24), "ByteStream.ReadFloatArray: invalid int array length"},
      {"0B 7FC00000", "ByteStream: nan is not a finite number"},
      {"0D 0000000C 00000000 FF800000 00000000", "ByteStream: -inf is not a finite number"},
  };
  for (const Case& c : cases) {
    vald::Bytes bytes = FromHex(c.hex);
    EXPECT_EQ(FailureOf([&] { ByteStreamBuffer(bytes).Read(c.expected); }), c.failure) << c.hex;
  }
}

TEST(ByteStreamBuffer, FailedWriteLeavesBufferEmpty) {
  struct Case {
    Value value;
    std::size_t room;
    std::string failure;
    // With Unknown the writer picks the tag from the value. Another tag demands that form, and a
    // value that does not suit it is refused.
    Type tag = Type::Unknown;
  };
  // Rows with 99 bytes of room fail because of the value, the others because they are one byte
  // short: "ab" takes 4 bytes and gets 3, a position takes 17 and gets 16.
  const Case cases[] = {
      {1.5, 99, "ByteStream.GetBytes: unknown type=Invalid object type=double"},
      {"a", 99, "ByteStream.GetBytes: unknown type=AsciiString8 object type=AsciiString", Type::AsciiString8},
      {1, 99, "ByteStream.GetBytes: Int is no Float", Type::Float},
      {nullptr, 99, "ByteStream.GetBytes: null is no Bool", Type::Bool},
      {HUGE_VALF, 99, "ByteStream: inf is not a finite number"},
      {Rotation(0, 0, 0, HUGE_VALF), 99, "ByteStream: inf is not a finite number"},
      {true, 1, "ByteStream.WriteByte: end of data"},
      {1, 4, "ByteStream.WriteInt: end of data"},
      {1.0f, 4, "ByteStream.WriteFloat: end of data"},
      {"ab", 3, "ByteStream.WriteAsciiString: end of data"},
      {"€", 6, "ByteStream.WriteString: end of data"},
      {Value::Box(vald::Bytes{1}), 5, "ByteStream.WriteBytes: end of data"},
      {Value::Box(std::vector{1}), 8, "ByteStream.WriteIntArray: end of data"},
      {Position(), 16, "ByteStream.WriteFloatArray: end of data"},
  };
  for (const Case& c : cases) {
    ByteStreamBuffer buffer(c.room);
    EXPECT_EQ(FailureOf([&] { buffer.Write(c.tag, c.value); }), c.failure);
    // Even where the tag and the length still fitted, none of it may remain.
    EXPECT_TRUE(buffer.empty()) << c.failure;
  }
}

TEST(ByteStreamBuffer, BufferIsReusableAndReadsOnlyItsGivenRange) {
  ByteStreamBuffer buffer(4);
  // Each WriteByte takes two bytes, so the buffer is exactly full after two. CloneDataAndReset
  // hands out 07 01 07 02 and makes the room usable again.
  buffer.WriteByte(1);
  buffer.WriteByte(2);
  EXPECT_TRUE(buffer.end());
  vald::Bytes bytes = buffer.CloneDataAndReset();
  buffer.WriteTransformation(nullptr);
  // Tag Null ignores the value. A null for an array or a transformation is written as 01, while a
  // null bool is refused in the test above.
  buffer.Write(Type::Null, 5);
  buffer.Write(Type::IntArray, nullptr);
  EXPECT_EQ(Hex(buffer.CloneData()), "01 01 01");

  // Offset 2 and length 2 cover just the second value.
  ByteStreamBuffer window(bytes, 2, 2);
  EXPECT_EQ(window.ReadByte(), 2);
  EXPECT_TRUE(window.end());
  ByteStreamBuffer front(bytes, 0, 2);
  // Reset drops the upper bound as well: the second ReadByte gets the 2 that lay outside the given
  // range.
  front.Reset();
  EXPECT_EQ(front.ReadByte(), 1);
  EXPECT_EQ(front.ReadByte(), 2);
  // 3 + 2 goes past the four bytes there are.
  EXPECT_THROW(ByteStreamBuffer(bytes, 3, 2), std::runtime_error);
}

}  // namespace
