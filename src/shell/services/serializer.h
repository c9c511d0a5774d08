#pragma once

#include "foundation/record_json.h"

namespace rpg {

// The settings of every stored JSON form: saves, settings, data assets, what the master hands to a joiner. A failure is
// logged and gives none, and callers take none for a missing record.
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

  // Without a class: whatever the text holds or names.
  template <class T = rt::Value>
  static vald::Loaded<T> Deserialize(std::string_view data) {
    return vald::FromJSON<T>(data);
  }

  // A loosely typed value as a T. An integer never reads as a float, nor a real as an integer.
  template <class T>
  static bool GetSerializedParam(const rt::Value& param, T& value) {
    return param.To(value);
  }
};

}  // namespace rpg
