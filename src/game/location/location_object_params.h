#pragma once

#include "runtime/core/type.h"

namespace rpg::location {

// What a run-time object is created with, by name: "drop", "hidden", "initialState", ...
class LocationObjectParams {
  RT_STRUCT(LocationObjectParams)
 public:
  rt::OrderedMap<std::string, rt::Value> param;

  int paramCount() const { return int(param.size()); }
  bool Has(std::string_view paramName) const { return param.contains(paramName); }
  void Set(std::string_view paramName, rt::Value value) { param[paramName] = std::move(value); }

  // False, and a T made anew, for a parameter that is missing or doesn't read as a T (rt::Value::To).
  template <class T>
  bool TryGet(std::string_view paramName, T& value) const {
    value = T();
    const rt::Value* found = param.Get(paramName);
    return found && found->To(value);
  }
  template <class T>
  T Get(std::string_view paramName, T otherwise = T()) const {
    T value;
    return TryGet(paramName, value) ? value : otherwise;
  }
};

// Parameters that are only read.
using ILocationObjectParams = const LocationObjectParams;

}  // namespace rpg::location
