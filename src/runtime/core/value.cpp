#include "runtime/core/value.h"

namespace rt {

// Here, not in the header: a variant's copies are costly to compile.
Value::Value(const Value&) = default;
Value::Value(Value&&) noexcept = default;
Value& Value::operator=(const Value&) = default;
Value& Value::operator=(Value&&) noexcept = default;
Value::~Value() = default;

Value::Value(std::string text) {
  if (!text.empty()) m_data = std::move(text);
}

Value::Value(std::shared_ptr<Record> record) {
  if (record) m_data = std::move(record);
}

bool Value::operator==(const Value& other) const {
  return m_data == other.m_data;
}

}  // namespace rt
