/*
 * Finds the described type of each value in a list and the call of a class that fits such types.
 * What GetTypeArray returns can go straight to GetMethod; its null entry for an empty value fits
 * no argument.
 */
#include "foundation/reflection.h"

namespace vald::Reflection {
namespace {

struct TypeOfValue {
  const rt::Type* operator()(std::monostate) const { return nullptr; }
  const rt::Type* operator()(const rt::EnumValue& value) const { return value.type; }
  const rt::Type* operator()(const std::shared_ptr<rt::Record>& record) const {
    return record ? &record->type() : nullptr;
  }
  const rt::Type* operator()(const rt::Ref<rt::Object>& object) const { return object ? &object->type() : nullptr; }
  template <class T>
  const rt::Type* operator()(const T&) const {
    return &rt::TypeOf<T>();
  }
};

// Whether `call` takes arguments of these types. It has one at most; a record or an object is passed by pointer.
bool Accepts(const rt::Call& call, std::span<const rt::Type* const> types) {
  if (!call.argument) return types.empty();
  if (types.size() != 1 || !types[0]) return false;
  const rt::Type& wanted = *call.argument;
  // A pointer argument is compared by the class it points to, because TypeOfValue gives a record's
  // class and not its pointer type.
  return types[0]->Is(wanted.pointer && wanted.element ? wanted.element() : wanted);
}

}  // namespace

std::vector<const rt::Type*> GetTypeArray(std::span<const rt::Value> values) {
  std::vector<const rt::Type*> types;
  for (const rt::Value& value : values) types.push_back(std::visit(TypeOfValue(), value.data()));
  return types;
}

const rt::Call* GetMethod(const rt::Type& type, std::string_view name, std::span<const rt::Type* const> types) {
  // The name alone picks the call; the types can only confirm or refuse it.
  const rt::Call* call = type.FindCall(name);
  return call && Accepts(*call, types) ? call : nullptr;
}

}  // namespace vald::Reflection
