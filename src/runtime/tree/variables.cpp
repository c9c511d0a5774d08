/*
 * Keeps the list of variable kinds, registers the basic ones and converts values that Value::To
 * doesn't. The constants below add themselves to all() at program start, and the reader finds
 * kinds there by name. SetHeld gives Convert a temporary, so a refusal leaves the variable as it
 * was.
 */
#include "runtime/tree/variables.h"

namespace rt::tree {

std::vector<const VariableKind*>& VariableKind::all() {
  // A local static exists from its first use, so kinds in other source files can register in
  // whatever order those files are initialized.
  static std::vector<const VariableKind*> kinds;
  return kinds;
}

namespace {

const RegisteredKind<SharedBool> s_bool("bool");
const RegisteredKind<SharedInt> s_int("int");
const RegisteredKind<SharedFloat> s_float("float");
const RegisteredKind<SharedText> s_text("text");
const RegisteredKind<SharedVector> s_vector("vector");
const RegisteredKind<SharedObject> s_object("object");
const RegisteredKind<SharedObjects> s_objects("objects");
const RegisteredKind<SharedTransform> s_transform("transform");
const RegisteredKind<SharedAnyObject> s_anyObject("anyObject");

bool ConvertReference(Object* object, const Type& type, void* converted) {
  auto* component = dynamic_cast<Component*>(object);
  auto* whole = component ? &component->object() : dynamic_cast<SceneObject*>(object);
  Object* wanted = whole ? whole->As(type.element()) : nullptr;
  // A null object passes and clears the reference; one without a match is refused before setObject
  // is called.
  return (!object || wanted) && type.pointer->setObject(converted, wanted);
}

}  // namespace

bool Convert(const Value& value, const Type& type, void* converted) {
  const int* whole = value.GetIf<int>();
  // Whole numbers widen, such as 3 to 3.0f, though a float can't hold them all: 16777217 becomes
  // 16777216. Nothing here narrows a float to an int.
  if (whole && type.kind == Kind::Enum) WriteEnum(type, converted, *whole);
  else if (whole && type.kind == Kind::Float) *static_cast<float*>(converted) = float(*whole);
  else if (whole && type.kind == Kind::Double) *static_cast<double*>(converted) = *whole;
  else if (value.GetIf<float>() && type.kind == Kind::Double) *static_cast<double*>(converted) = *value.GetIf<float>();
  else if (value.GetIf<EnumValue>() && type.kind == Kind::Int32)
    *static_cast<int*>(converted) = value.GetIf<EnumValue>()->number;
  else if (auto* object = value.GetIf<Ref<Object>>(); object && type.kind == Kind::Reference)
    return ConvertReference(object->get(), type, converted);
  else return false;
  return true;
}

const Type& RtTypeOf(Tag<Slot>) {
  static const Type type = PlainType<Slot>(Kind::Struct, "slot");
  return type;
}

const Type& RtTypeOf(Tag<AnySlot>) {
  static const Type type = [] {
    Type made = PlainType<AnySlot>(Kind::Struct, "slot");
    // The base makes IsSlot accept this type, and the missing element tells ReadSlot that the slot
    // takes any kind.
    made.base = &TypeOf<Slot>();
    return made;
  }();
  return type;
}

}  // namespace rt::tree
