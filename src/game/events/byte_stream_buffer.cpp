/*
 * Turns values into tagged bytes and back, with one position for both directions. Writers end in
 * WriteTagged, which puts the tag and the data through Put and moves the position back when that
 * fails. Readers start in Read, which takes a tag, compares it with the expected one and hands it
 * to Decode, whose bytes come from Take. Writing leaves the position behind the data, so Reset
 * must come before the same buffer is read. A new type needs a tag, a branch in GetType and a case
 * in both Write and Decode.
 */
#include "game/events/byte_stream_buffer.h"

#include <stdexcept>

#include "runtime/core/text.h"

namespace rpg {

namespace Array = vald::utils::Array;
namespace String = vald::utils::String;
using game::Position, game::Rotation, game::Transformation;
using Strings = std::vector<std::string>;
using Ints = std::vector<std::int32_t>;
using Floats = std::vector<float>;
using Type = ByteStream::Type;

template <class... Args>
[[noreturn]] static void Fail(fmt::format_string<Args...> format, Args&&... args) {
  throw std::runtime_error(fmt::format(format, std::forward<Args>(args)...));
}

static float RequireFinite(float number) {
  if (!std::isfinite(number)) Fail("ByteStream: {0} is not a finite number", number);
  return number;
}

// Whether the text is pure ASCII, as ids and most JSON are. Its bytes are then sent unchanged, without a conversion
// that allocates.
static bool IsAscii(std::string_view text) {
  return std::ranges::all_of(text, [](unsigned char c) { return c < 0x80; });
}

Type ByteStream::GetType(const rt::Value& value) {
  if (value.empty()) return Type::Null;
  if (value.GetIf<std::uint8_t>()) return Type::Byte;
  if (value.GetIf<bool>()) return Type::Bool;
  if (value.GetIf<float>()) return Type::Float;
  // The quick test comes first and settles pure ASCII. The second is for codes from 128 to 255,
  // such as é: two bytes in UTF-8, but one byte on the wire.
  if (auto* text = value.GetIf<std::string>())
    return IsAscii(*text) || String::IsAsciiString(*text) ? Type::AsciiString : Type::String;
  if (value.GetIf<std::int32_t>() || value.GetIf<rt::EnumValue>()) return Type::Int;
  if (value.GetIf<rt::Vec3>()) return Type::Position;
  if (value.GetIf<rt::Quat>()) return Type::Rotation;
  if (value.Shared<Transformation>()) return Type::Transformation;
  if (value.Unbox<vald::Bytes>()) return Type::ByteArray;
  if (value.Unbox<Strings>()) return Type::StringArray;
  if (value.Unbox<Ints>()) return Type::IntArray;
  if (value.Unbox<Floats>()) return Type::FloatArray;
  return Type::Invalid;
}

std::string ByteStream::TypeName(const rt::Value& value) {
  if (value.empty()) return "null";
  if (auto* enumerator = value.GetIf<rt::EnumValue>()) return enumerator->type->name;
  if (Type tag = GetType(value); tag != Type::Invalid) return rt::EnumName(tag);
  if (auto record = value.Shared<rt::Record>()) return record->type().name;
  if (value.GetIf<double>()) return "double";
  return value.GetIf<rt::Ref<rt::Object>>() ? "reference" : "wide integer";
}

ByteStreamBuffer::ByteStreamBuffer(vald::ByteView bytes, std::size_t offset, std::size_t length)
    : m_viewedBytes(bytes), m_offset(offset), m_capacity(offset + length) {
  // The second test subtracts instead of adding, because offset + length could wrap around; the
  // first makes sure that the subtraction can't. With 8 bytes and offset 3, lengths up to 5 pass.
  if (offset > bytes.size() || length > bytes.size() - offset) Fail("ByteStreamBuffer: the window lies outside");
}

void ByteStreamBuffer::Reset() {
  m_offset = 0;
  if (m_viewedBytes) m_capacity = m_viewedBytes->size();
}

vald::Bytes ByteStreamBuffer::CloneDataAndReset() {
  vald::Bytes bytes = CloneData();
  Reset();
  return bytes;
}

// --- Writing ---------------------------------------------------------------------------------------------------------

vald::ByteBuffer ByteStreamBuffer::Put(std::size_t size, const char* error) {
  if (m_viewedBytes || size > m_capacity - m_offset) throw std::runtime_error(error);
  m_offset += size;
  // Grows only past the furthest point reached so far; after Reset, or a write that was undone,
  // the old bytes are overwritten in place. Growing can move the memory, so the returned room is
  // good only until the next Put.
  if (m_offset > m_ownBytes.size()) m_ownBytes.resize(m_offset);
  return {m_ownBytes.data() + m_offset - size, size};
}

void ByteStreamBuffer::PutByte(std::uint8_t value) {
  Put(1, "ByteStream.WriteByte: end of data")[0] = value;
}

void ByteStreamBuffer::PutInt(std::int32_t value) {
  Array::ToBigEndian(value, Put(4, "ByteStream.WriteInt: end of data"), 0);
}

// Writes a whole value, or nothing at all.
void ByteStreamBuffer::WriteTagged(Type tag, auto putData) {
  std::size_t start = m_offset;
  try {
    PutByte(std::uint8_t(tag));
    putData();
  } catch (...) {
    // Undoes nested writes too. If the third text of a string array doesn't fit, the inner call
    // returns to the start of that text and throws on, and the outer call returns to the tag of
    // the array.
    m_offset = start;
    throw;
  }
}

void ByteStreamBuffer::WriteString(std::string_view text) {
  if (text.empty()) return WriteTagged(Type::Null, [] {});
  bool plain = IsAscii(text);
  std::size_t length = plain ? text.size() : rt::CountUtf16(text);
  if (!plain && !String::IsAsciiString(text)) {
    return WriteTagged(Type::String, [&] {
      PutInt(std::int32_t(2 * length));
      String::StringToBytes(text, Put(2 * length, "ByteStream.WriteString: end of data"), 0);
    });
  }
  // The limit is what one byte can hold: 255 characters take 1 + 1 + 255 = 257 bytes, 256 take 1 +
  // 4 + 256 = 261.
  bool isShort = length <= 255;
  WriteTagged(isShort ? Type::AsciiString8 : Type::AsciiString, [&] {
    if (isShort) PutByte(std::uint8_t(length));
    else PutInt(std::int32_t(length));
    vald::ByteBuffer room = Put(length, "ByteStream.WriteAsciiString: end of data");
    if (plain) std::ranges::copy(text, room.begin());
    else String::AsciiStringToBytes(text, room, 0);
  });
}

void ByteStreamBuffer::WriteBytes(vald::ByteView bytes) {
  WriteTagged(Type::ByteArray, [&] {
    PutInt(std::int32_t(bytes.size()));
    std::ranges::copy(bytes, Put(bytes.size(), "ByteStream.WriteBytes: end of data").begin());
  });
}

void ByteStreamBuffer::WriteIntArray(std::span<const std::int32_t> numbers) {
  WriteTagged(Type::IntArray, [&] {
    PutInt(std::int32_t(numbers.size_bytes()));
    Array::ToBytes(numbers, Put(numbers.size_bytes(), "ByteStream.WriteIntArray: end of data"), 0);
  });
}

// Serves four tags, whose data differ only in how many numbers there are: a position takes 1 + 4 +
// 12 = 17 bytes, a transformation 1 + 4 + 28 = 33.
void ByteStreamBuffer::WriteFloats(Type tag, std::span<const float> numbers) {
  std::ranges::for_each(numbers, RequireFinite);
  WriteTagged(tag, [&] {
    PutInt(std::int32_t(numbers.size_bytes()));
    Array::ToBytes(numbers, Put(numbers.size_bytes(), "ByteStream.WriteFloatArray: end of data"), 0);
  });
}

void ByteStreamBuffer::WriteFloatArray(std::span<const float> numbers) {
  WriteFloats(Type::FloatArray, numbers);
}

void ByteStreamBuffer::WritePosition(Position p) {
  WriteFloats(Type::Position, std::array{p.x, p.y, p.z});
}

void ByteStreamBuffer::WriteRotation(Rotation r) {
  WriteFloats(Type::Rotation, std::array{r.x, r.y, r.z, r.w});
}

void ByteStreamBuffer::WriteTransformation(game::ITransformation* transformation) {
  if (!transformation) return Write(Type::Null, {});
  Position p = transformation->position;
  Rotation r = transformation->rotation;
  WriteFloats(Type::Transformation, std::array{p.x, p.y, p.z, r.x, r.y, r.z, r.w});
}

static bool IsText(Type tag) {
  return tag == Type::AsciiString8 || tag == Type::AsciiString || tag == Type::String;
}

// Whether a value with this tag is accepted where another tag is expected.
static bool IsAcceptedAs(Type tag, Type asked) {
  // The three text tags are interchangeable, since the writer picks among them by content. Nothing
  // else is converted: a Byte isn't accepted as an Int.
  if (tag == asked || asked == Type::Unknown || (IsText(tag) && IsText(asked))) return true;
  // Null passes only where the result can be empty. ReadInt, ReadBool and their like dereference
  // the value without a test and rely on Null being refused for them.
  return tag == Type::Null && (IsText(asked) || asked == Type::StringArray || asked == Type::ByteArray ||
                               asked == Type::IntArray || asked == Type::FloatArray || asked == Type::Transformation);
}

void ByteStreamBuffer::Write(Type tag, const rt::Value& value) {
  Type own = tag == Type::Null ? tag : ByteStream::GetType(value);
  if (tag == Type::Unknown) tag = own;
  // Unknown has been replaced by now, so a value that can't be sent arrives here as Invalid.
  // AsciiString8 can't be asked for: WriteString chooses it by the length.
  if (tag == Type::Invalid || tag == Type::AsciiString8 || tag > Type::Transformation)
    Fail("ByteStream.GetBytes: unknown type={0} object type={1}", tag, ByteStream::TypeName(value));
  if (!IsAcceptedAs(own, tag)) Fail("ByteStream.GetBytes: {0} is no {1}", ByteStream::TypeName(value), tag);

  // Follows the value, not the asked tag: an empty value asked for as String becomes Null, and a
  // text of any kind ends in WriteString, which picks the final tag.
  switch (own) {
    case Type::Null: return WriteTagged(own, [] {});
    case Type::Bool: return WriteTagged(own, [&] { PutByte(*value.GetIf<bool>()); });
    case Type::Byte: return WriteTagged(own, [&] { PutByte(*value.GetIf<std::uint8_t>()); });
    case Type::Int:
      return WriteTagged(own, [&] {
        // An enumerator travels as its plain number, so the reader gets an Int and has to know the
        // enumeration.
        auto* enumerator = value.GetIf<rt::EnumValue>();
        PutInt(enumerator ? enumerator->number : *value.GetIf<std::int32_t>());
      });
    case Type::Float:
      return WriteTagged(own, [&] {
        Array::ToBigEndian(RequireFinite(*value.GetIf<float>()), Put(4, "ByteStream.WriteFloat: end of data"), 0);
      });
    case Type::StringArray:
      return WriteTagged(own, [&] {
        const Strings& texts = *value.Unbox<Strings>();
        PutInt(std::int32_t(texts.size()));
        for (const std::string& text : texts) WriteString(text);
      });
    case Type::ByteArray: return WriteBytes(*value.Unbox<vald::Bytes>());
    case Type::IntArray: return WriteIntArray(*value.Unbox<Ints>());
    case Type::FloatArray: return WriteFloatArray(*value.Unbox<Floats>());
    case Type::Position: return WritePosition(value.GetOr(Position()));
    case Type::Rotation: return WriteRotation(value.GetOr(Rotation()));
    case Type::Transformation: return WriteTransformation(value.Shared<Transformation>().get());
    default: return WriteString(value.text());
  }
}

// --- Reading ---------------------------------------------------------------------------------------------------------

// What a value costs in memory, in bytes: also its share of the list, record or event that holds it.
constexpr std::size_t kMemoryPerValue = 128;

// The counter belongs to the caller, so several buffers can draw on one budget. It stops at 0
// instead of wrapping: with 100 left, Spend(128) leaves 0 and throws, so that the next read fails
// too.
void ByteStreamBuffer::Spend(std::size_t bytes) {
  if (!m_memoryLeft) return;
  bool enough = bytes <= *m_memoryLeft;
  *m_memoryLeft -= std::min(bytes, *m_memoryLeft);
  if (!enough) throw std::runtime_error("ByteStream: too much at once");
}

vald::ByteView ByteStreamBuffer::Take(std::int64_t size, const char* error) {
  std::size_t filled = m_viewedBytes ? m_capacity : m_ownBytes.size();
  if (size < 0 || std::size_t(size) > filled - m_offset) throw std::runtime_error(error);
  Spend(std::size_t(size));
  m_offset += std::size_t(size);
  // data() ends at the position, which has just moved, so its last bytes are the ones taken. The
  // result points into the buffer and isn't a copy.
  return data().last(std::size_t(size));
}

std::uint8_t ByteStreamBuffer::TakeByte() {
  return Take(1, "ByteStream.ReadByteInt: end of data")[0];
}

std::int32_t ByteStreamBuffer::TakeInt() {
  return Array::FromBigEndian(Take(4, "ByteStream.ReadIntInt: end of data"), 0);
}

// Reads the length of an array, and then its numbers.
template <class T>
std::vector<T> ByteStreamBuffer::TakeNumbers(std::size_t atLeast, const char* error) {
  vald::ByteView bytes = Take(TakeInt(), error);
  // The length counts bytes. A position asks for at least 3 numbers: a length of 12 passes, 10 is
  // no multiple of 4, 8 is too short, and with 16 the fourth number is read and ignored.
  if (bytes.size() % 4 != 0 || bytes.size() / 4 < atLeast) throw std::runtime_error(error);
  std::vector<T> numbers(bytes.size() / 4);
  Array::FromBytes(bytes, 0, numbers, 0, int(numbers.size()));
  if constexpr (std::is_same_v<T, float>) std::ranges::for_each(numbers, RequireFinite);
  return numbers;
}

rt::Value ByteStreamBuffer::Decode(Type tag) {
  // Charged even for Null, which takes one byte on the wire; an array of such texts would
  // otherwise cost almost nothing. The text "abc" as AsciiString8 costs 139 in all: 1 for the tag,
  // 128 here, 1 for the length, 3 for the bytes and 6 for the conversion.
  Spend(kMemoryPerValue);
  auto text = [&](std::int32_t length, const char* error) {
    vald::ByteView bytes = Take(length, error);
    Spend(2 * bytes.size());  // a text can grow when it is converted to UTF-8
    return bytes;
  };
  auto floats = [&](std::size_t atLeast) {
    return TakeNumbers<float>(atLeast, "ByteStream.ReadFloatArray: invalid int array length");
  };
  switch (tag) {
    case Type::Null: return {};
    case Type::Bool: return TakeByte() != 0;
    case Type::Byte: return TakeByte();
    case Type::Int: return TakeInt();
    case Type::Float:
      return RequireFinite(Array::FromBigEndian_Float(Take(4, "ByteStream.ReadFloatInt: end of data"), 0));
    case Type::AsciiString8:
    case Type::AsciiString: {
      std::int32_t length = tag == Type::AsciiString8 ? TakeByte() : TakeInt();
      return String::AsciiBytesToString(text(length, "ByteStream.ReadAsciiString: invalid string length"));
    }
    case Type::String: {
      const char* error = "ByteStream.ReadString: invalid string length";
      std::int32_t length = TakeInt();
      // Each UTF-16 unit has two bytes. A negative even length gets past this test, but Take
      // refuses it.
      if (length % 2 != 0) throw std::runtime_error(error);
      return String::BytesToString(text(length, error), 0, length);
    }
    case Type::StringArray: {
      std::int32_t count = TakeInt();
      // A negative count would otherwise pass for an empty array, because the loop wouldn't run.
      // Each element is read by ReadString, so it can only be a text or Null, and arrays can't
      // nest.
      if (count < 0) Fail("ByteStream.ReadStringArray: invalid count");
      Strings texts;  // nothing is reserved: the count may be a lie
      while (count-- > 0) texts.push_back(ReadString());
      return rt::Value::Box(std::move(texts));
    }
    case Type::ByteArray: {
      vald::ByteView bytes = Take(TakeInt(), "ByteStream.ReadBytes: invalid byte array length");
      return rt::Value::Box(vald::Bytes(bytes.begin(), bytes.end()));
    }
    case Type::IntArray:
      return rt::Value::Box(TakeNumbers<std::int32_t>(0, "ByteStream.ReadIntArray: invalid int array length"));
    case Type::FloatArray: return rt::Value::Box(floats(0));
    case Type::Position: {
      Floats f = floats(3);
      return Position(f[0], f[1], f[2]);
    }
    case Type::Rotation: {
      Floats f = floats(4);
      return Rotation(f[0], f[1], f[2], f[3]);
    }
    case Type::Transformation: {
      Floats f = floats(7);
      return std::make_shared<Transformation>(Position(f[0], f[1], f[2]), Rotation(f[3], f[4], f[5], f[6]));
    }
    // Reached through ReadObject, which accepts any tag: 0, 255 or a number outside the
    // enumeration, such as 200.
    default: Fail("ByteStream.Parse: unknown type {0}", tag);
  }
}

rt::Value ByteStreamBuffer::Read(Type expected) {
  Type tag = Type(TakeByte());
  if (!IsAcceptedAs(tag, expected)) Fail("ByteStreamBuffer.Read: mismatch type. expected={0} read={1}", expected, tag);
  return Decode(tag);
}

// The box was just made by Decode and has no other owner, so its content can be moved out. Null
// gives no value, whereas an empty array gives an empty vector.
template <class T>
static std::optional<T> UnboxAs(const rt::Value& value) {
  auto box = value.Shared<rt::Boxed<T>>();
  if (!box) return {};
  return std::move(box->value);
}

std::optional<Strings> ByteStreamBuffer::ReadStringArray() {
  return UnboxAs<Strings>(Read(Type::StringArray));
}

std::optional<vald::Bytes> ByteStreamBuffer::ReadByteArray() {
  return UnboxAs<vald::Bytes>(Read(Type::ByteArray));
}

std::optional<Ints> ByteStreamBuffer::ReadIntArray() {
  return UnboxAs<Ints>(Read(Type::IntArray));
}

std::optional<Floats> ByteStreamBuffer::ReadFloatArray() {
  return UnboxAs<Floats>(Read(Type::FloatArray));
}

std::shared_ptr<Transformation> ByteStreamBuffer::ReadTransformation() {
  return Read(Type::Transformation).Shared<Transformation>();
}

}  // namespace rpg
