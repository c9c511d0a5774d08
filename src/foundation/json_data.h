#pragma once

#include <memory>

#include "runtime/core/json.h"

namespace vald {

class JsonValue;

// Reads a JSON object or array that came from outside. Nothing throws: a value that is missing or of another type
// returns false, and the output becomes 0, false or empty. A view keeps its tree alive; an empty view has no values.
class JsonData {
 public:
  JsonData() = default;
  static JsonData ParseJson(std::string_view json);  // empty for what is no JSON, and for a plain value

  explicit operator bool() const { return m_node != nullptr; }
  bool isObject() const { return m_node && m_node->GetIf<rt::Json::Object>(); }
  bool isArray() const { return m_node && m_node->GetIf<rt::Json::Array>(); }

  // Members of an object. Types are strict: 5 is no real number, and 5.0 no whole one.
  JsonData GetData(std::string_view field) const;  // an object or an array
  bool GetString(std::string_view field, std::string& value) const;
  bool GetInt(std::string_view field, std::int32_t& value) const;  // the low 32 bits
  bool GetLong(std::string_view field, std::int64_t& value) const;
  bool GetDouble(std::string_view field, double& value) const;
  bool GetBool(std::string_view field, bool& value) const;
  bool GetObject(std::string_view field, JsonData& value) const;
  bool GetArray(std::string_view field, JsonData& value) const;

  bool GetArrayElement(int index, JsonValue& element) const;
  // If this is no array, or no object, these log an error and return an empty list.
  std::vector<JsonValue> GetArrayEmumerator() const;
  std::vector<JsonValue> GetObjectEmumerator() const;  // pairs, in the order of the text

 private:
  friend class JsonValue;
  using Node = std::shared_ptr<const rt::Json>;
  explicit JsonData(Node node);  // empty for a plain value
  const rt::Json* Member(std::string_view field) const { return m_node ? m_node->Get(field) : nullptr; }

  Node m_node;
};

// An element of an array, or a member of an object as a pair of key and value. Whole and real numbers are converted to
// each other here; a real one is cut towards zero.
class JsonValue {
 public:
  JsonValue() = default;

  bool isObject() const { return GetData().isObject(); }  // a pair is neither
  bool isArray() const { return GetData().isArray(); }
  JsonData GetData() const { return JsonData(m_value); }
  bool GetValue_String(std::string& value) const;
  bool GetValue_Float(float& value) const;

  bool isPair() const { return m_pairValue != nullptr; }
  bool GetPairKey(std::string& key) const;
  bool GetPairValue_Int(std::int32_t& value) const;
  bool GetPairValue_Float(float& value) const;
  bool GetPairValue_String(std::string& value) const;
  bool GetPairValue_Object(JsonData& value) const;

 private:
  friend class JsonData;
  explicit JsonValue(JsonData::Node value) : m_value(std::move(value)) {}
  JsonValue(std::string_view key, JsonData::Node value) : m_pairValue(std::move(value)), m_pairKey(key) {}

  JsonData::Node m_value, m_pairValue;
  std::string_view m_pairKey;  // points into the tree
};

// Converts described records to JSON text and back. A failure isn't logged: it gives "", or an empty T.
class JSON {
 public:
  template <class T>
  static std::string ToJSON(const T& obj) {
    try {
      std::string json = rt::WriteRecord(rt::TypeOf<T>(), &obj, rt::TypeTags::Auto);
      return json == "null" ? std::string() : json;
    } catch (const std::exception&) {
      return {};
    }
  }
  template <class T>
  static T FromJSON(std::string_view json) {
    try {
      T value{};
      rt::ReadRecord(rt::TypeOf<T>(), &value, json);
      return value;
    } catch (const std::exception&) {
      return {};
    }
  }
};

}  // namespace vald
