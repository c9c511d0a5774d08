/*
 * Gives typed, non-throwing access to a parsed JSON tree. ParseJson puts the tree under shared
 * ownership, and each view or value made from it points at one node inside while sharing that
 * ownership. The getters look a node up and pass it to the Read helpers, which check the held type
 * and reset the output on failure.
 */
#include "foundation/json_data.h"

#include <algorithm>
#include <climits>

#include "foundation/log.h"

namespace vald {

namespace {

// Held is the type the node must hold, T the type the caller wants. A null node counts as a wrong
// type, so callers can pass a failed lookup straight in. The cast may narrow: a whole 4294967301
// read into 32 bits gives 5.
template <class Held, class T>
bool Read(const rt::Json* node, T& value) {
  const Held* held = node ? node->GetIf<Held>() : nullptr;
  value = held ? T(*held) : T();
  return held != nullptr;
}

bool ReadFloat(const rt::Json* node, float& value) {
  // The first Read sets the value to 0 when it fails, and the second then overwrites it.
  return Read<double>(node, value) || Read<std::int64_t>(node, value);
}

bool ReadInt(const rt::Json* node, std::int32_t& value) {
  double real = 0;
  if (!Read<double>(node, real)) return Read<std::int64_t>(node, value);
  // Converting a double outside the range of int is undefined, so it is clamped first: 3e9 gives
  // 2147483647, and -2.9 gives -2.
  value = std::int32_t(std::clamp<double>(real, INT_MIN, INT_MAX));
  return true;
}

bool TakeIf(bool fits, const JsonData& data, JsonData& value) {
  value = fits ? data : JsonData();
  return fits;
}

}  // namespace

JsonData::JsonData(Node node) : m_node(std::move(node)) {
  // Keeps the rule that a view that isn't empty holds an object or an array. For a missing member
  // it also lets go of the tree.
  if (!isObject() && !isArray()) m_node = nullptr;
}

JsonData JsonData::ParseJson(std::string_view json) {
  auto tree = std::make_shared<rt::Json>();
  return rt::Json::Parse(json, *tree) ? JsonData(tree) : JsonData();
}

JsonData JsonData::GetData(std::string_view field) const {
  // Shares ownership of the whole tree but points at the member, so the result may outlive this
  // view.
  return JsonData(Node(m_node, Member(field)));
}

bool JsonData::GetString(std::string_view field, std::string& value) const {
  return Read<std::string>(Member(field), value);
}

bool JsonData::GetInt(std::string_view field, std::int32_t& value) const {
  return Read<std::int64_t>(Member(field), value);
}

bool JsonData::GetLong(std::string_view field, std::int64_t& value) const {
  return Read<std::int64_t>(Member(field), value);
}

bool JsonData::GetDouble(std::string_view field, double& value) const {
  return Read<double>(Member(field), value);
}

bool JsonData::GetBool(std::string_view field, bool& value) const {
  return Read<bool>(Member(field), value);
}

bool JsonData::GetObject(std::string_view field, JsonData& value) const {
  // The result is complete before the output is assigned, so the output may be this very object.
  JsonData data = GetData(field);
  return TakeIf(data.isObject(), data, value);
}

bool JsonData::GetArray(std::string_view field, JsonData& value) const {
  JsonData data = GetData(field);
  return TakeIf(data.isArray(), data, value);
}

bool JsonData::GetArrayElement(int index, JsonValue& element) const {
  auto* list = m_node ? m_node->GetIf<rt::Json::Array>() : nullptr;
  // The order matters: the list is tested before its size is read, and the size is signed, so it
  // compares properly with an int.
  bool inside = list && index >= 0 && index < std::ssize(*list);
  element = inside ? JsonValue(Node(m_node, &(*list)[index])) : JsonValue();
  return inside;
}

std::vector<JsonValue> JsonData::GetArrayEmumerator() const {
  if (!isArray()) {
    LOG::Error("JsonData is not array");
    return {};
  }
  std::vector<JsonValue> elements;
  for (const rt::Json& element : *m_node->GetIf<rt::Json::Array>())
    elements.push_back(JsonValue(Node(m_node, &element)));
  return elements;
}

std::vector<JsonValue> JsonData::GetObjectEmumerator() const {
  if (!isObject()) {
    LOG::Error("JsonData is not object");
    return {};
  }
  std::vector<JsonValue> pairs;
  // The names must be bound by reference: each pair keeps only a view of its key, which would
  // dangle if it pointed to a copy.
  for (auto& [name, value] : *m_node->GetIf<rt::Json::Object>()) pairs.push_back(JsonValue(name, Node(m_node, &value)));
  return pairs;
}

bool JsonValue::GetValue_String(std::string& value) const {
  return Read<std::string>(m_value.get(), value);
}

bool JsonValue::GetValue_Float(float& value) const {
  return ReadFloat(m_value.get(), value);
}

bool JsonValue::GetPairKey(std::string& key) const {
  // For a value that is no pair the key is empty, so the output is reset here, too.
  key = m_pairKey;
  return isPair();
}

bool JsonValue::GetPairValue_Int(std::int32_t& value) const {
  return ReadInt(m_pairValue.get(), value);
}

bool JsonValue::GetPairValue_Float(float& value) const {
  return ReadFloat(m_pairValue.get(), value);
}

bool JsonValue::GetPairValue_String(std::string& value) const {
  return Read<std::string>(m_pairValue.get(), value);
}

bool JsonValue::GetPairValue_Object(JsonData& value) const {
  JsonData data(m_pairValue);
  return TakeIf(data.isObject(), data, value);
}

}  // namespace vald
