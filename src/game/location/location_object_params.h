#pragma once

#include "runtime/core/type.h"

namespace rpg::location {

// Named parameters for creating a run-time object: "drop", "hidden", "initialState", ...
class LocationObjectParams {
  RT_STRUCT(LocationObjectParams)
 public:
  rt::OrderedMap<std::string, rt::Value> param;

  int paramCount() const { return int(param.size()); }
  bool Has(std::string_view paramName) const { return param.contains(paramName); }
  void Set(std::string_view paramName, rt::Value value) { param[paramName] = std::move(value); }

  // False, with a default T, if the parameter is missing or can't be converted to T (rt::Value::To).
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

// Parameters for reading only.
using ILocationObjectParams = const LocationObjectParams;

}  // namespace rpg::location
