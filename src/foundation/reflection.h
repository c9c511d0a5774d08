#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "runtime/core/type.h"

// Queries on the class descriptions (RT_DESCRIBE). Only what a class describes can be found.
namespace vald::Reflection {

inline std::string_view GetCurrentMethodName(std::string_view methodName = __builtin_FUNCTION()) {
  return methodName;
}

std::vector<const rt::Type*> GetTypeArray(std::span<const rt::Value> values);  // null for an empty value

inline const std::vector<rt::Member>& GetFields(const rt::Type& type) {
  return type.members;
}
inline bool IsEnum(const rt::Type& type) {
  return type.kind == rt::Kind::Enum;
}
inline bool IsClass(const rt::Type& type) {  // a record; not a plain value such as a position
  return type.Is(rt::Record::StaticType());
}

// The operation of that name which takes arguments of these types; null when there is none.
const rt::Call* GetMethod(const rt::Type& type, std::string_view name, std::span<const rt::Type* const> types);

}  // namespace vald::Reflection
