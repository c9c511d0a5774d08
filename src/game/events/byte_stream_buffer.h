#pragma once

#include "data/geometry.h"
#include "foundation/conversions.h"

namespace rpg {

// The wire format of every value between peers: a tag of one byte, then the data. Numbers and lengths take four bytes,
// big-endian.
struct ByteStream {
  enum class Type : std::uint8_t {
    Invalid,
    Null,
    AsciiString8,  // a length of one byte, then a byte a character, codes up to 255
    AsciiString,   // the same with a length of four bytes
    String,        // the length in bytes, then UTF-16 with the low byte first
    StringArray,   // the count, then tagged strings
    Bool,
    Byte,
    ByteArray,  // from here on, all but Int and Float begin with their length in bytes
    Int,
    IntArray,
    Float,
    FloatArray,
    Position,
    Rotation,
    Transformation,  // position, then rotation
    Unknown = 255,   // never sent; a read accepts any tag, and a write chooses the tag by the value
  };
  RT_NESTED_ENUM(Type, Invalid, Null, AsciiString8, AsciiString, String, StringArray, Bool, Byte, ByteArray, Int,
                 IntArray, Float, FloatArray, Position, Rotation, Transformation, Unknown)

  // The tag for a value; Invalid when it can't be sent. Arrays are boxed vectors: rt::Value::Box(vald::Bytes{1, 2}).
  static Type GetType(const rt::Value& value);
  static std::string TypeName(const rt::Value& value);  // for error messages
};

// Writes and reads tagged values, one after the other. Every failure throws std::runtime_error. After a failed write
// the position is where it was before; after a failed read the rest can't be trusted. Floats that are not finite can
// neither be written nor read.
class ByteStreamBuffer {
 public:
  using Type = ByteStream::Type;

  explicit ByteStreamBuffer(std::size_t capacity) : m_capacity(capacity) {}  // allocates memory only as it fills
  // For reading only. Doesn't copy the bytes, so they must outlive the buffer.
  explicit ByteStreamBuffer(vald::ByteView bytes) : m_viewedBytes(bytes), m_capacity(bytes.size()) {}
  ByteStreamBuffer(vald::ByteView bytes, std::size_t offset, std::size_t length);

  bool end() const { return m_offset == m_capacity; }
  bool empty() const { return m_offset == 0; }
  std::size_t dataSize() const { return m_offset; }
  vald::ByteView data() const { return m_viewedBytes.value_or(m_ownBytes).first(m_offset); }  // up to the position
  vald::Bytes CloneData() const { return {data().begin(), data().end()}; }
  vald::Bytes CloneDataAndReset();
  void Reset();  // to the start of the whole data, also for a buffer that covered only a part of them

  void WriteByte(std::uint8_t value) { Write(Type::Byte, value); }
  void WriteBool(bool value) { Write(Type::Bool, value); }
  void WriteInt(std::int32_t value) { Write(Type::Int, value); }
  void WriteFloat(float value) { Write(Type::Float, value); }
  void WriteString(std::string_view text);  // an empty text is written as Null
  void WriteBytes(vald::ByteView bytes);
  void WriteIntArray(std::span<const std::int32_t> numbers);
  void WriteFloatArray(std::span<const float> numbers);
  void WritePosition(game::Position position);
  void WriteRotation(game::Rotation rotation);
  void WriteTransformation(game::ITransformation* transformation);
  void WriteObject(const rt::Value& value) { Write(Type::Unknown, value); }
  void Write(Type tag, const rt::Value& value);

  std::uint8_t ReadByte() { return *Read(Type::Byte).GetIf<std::uint8_t>(); }
  bool ReadBool() { return *Read(Type::Bool).GetIf<bool>(); }
  std::int32_t ReadInt() { return *Read(Type::Int).GetIf<std::int32_t>(); }
  float ReadFloat() { return *Read(Type::Float).GetIf<float>(); }
  std::string ReadString() { return std::string(Read(Type::String).text()); }
  std::optional<std::vector<std::string>> ReadStringArray();
  std::optional<vald::Bytes> ReadByteArray();
  std::optional<std::vector<std::int32_t>> ReadIntArray();
  std::optional<std::vector<float>> ReadFloatArray();
  game::Position ReadPosition() { return Read(Type::Position).GetOr(game::Position()); }
  game::Rotation ReadRotation() { return Read(Type::Rotation).GetOr(game::Rotation()); }
  std::shared_ptr<game::Transformation> ReadTransformation();
  rt::Value ReadObject() { return Read(Type::Unknown); }
  rt::Value Read(Type expected);

  // Limits the memory that data of other peers can take: one byte of theirs can become a hundred in memory. From now on
  // every read subtracts a generous estimate of its memory from `bytes`, and fails when they are used up.
  void LimitMemory(std::size_t& bytes) { m_memoryLeft = &bytes; }
  void Spend(std::size_t bytes);  // subtracts memory for what the caller builds from a value

 private:
  // For data without a tag. Each moves the position on, or fails with `error`.
  vald::ByteBuffer Put(std::size_t size, const char* error);
  vald::ByteView Take(std::int64_t size, const char* error);
  void PutByte(std::uint8_t value);
  void PutInt(std::int32_t value);
  std::uint8_t TakeByte();
  std::int32_t TakeInt();
  template <class T>
  std::vector<T> TakeNumbers(std::size_t atLeast, const char* error);

  void WriteTagged(Type tag, auto putData);
  void WriteFloats(Type tag, std::span<const float> numbers);
  rt::Value Decode(Type tag);

  vald::Bytes m_ownBytes;
  std::optional<vald::ByteView> m_viewedBytes;
  std::size_t m_offset = 0, m_capacity = 0;
  std::size_t* m_memoryLeft = nullptr;
};

}  // namespace rpg
