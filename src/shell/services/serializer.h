#pragma once

#include "foundation/record_json.h"

namespace rpg {

// The JSON format of all stored data: saves, settings, data assets, and what the master sends to late joiners. A
// failure is logged and gives an empty result, which callers treat like a missing record.
class Serializer {
 public:
  template <class T>
  static std::string Serialize(const T& object) {
    vald::RecordView record(object);
    return vald::ToJSON(record, record.storedTags());
  }
  template <class T>
  static std::string Serialize_WithTypeName(const T& object) {
    return vald::ToJSON(object, rt::TypeTags::Every);
  }

  // Without T, the result has the type that the text holds or names.
  template <class T = rt::Value>
  static vald::Loaded<T> Deserialize(std::string_view data) {
    return vald::FromJSON<T>(data);
  }

  // Converts a loosely typed value to a T. An integer never becomes a float, nor a real number an integer.
  template <class T>
  static bool GetSerializedParam(const rt::Value& param, T& value) {
    return param.To(value);
  }
};

}  // namespace rpg
