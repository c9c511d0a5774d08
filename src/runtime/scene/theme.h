#pragma once

#include "runtime/core/json.h"

namespace rt {

// "theme.json": the colours, lengths, text styles, skins and sounds that content names as "$gold". One flat object;
// an entry is written as the member that takes it would be, and may name other entries.
//   {"gold": "#ffd456", "gap": 16, "click": "Sounds/click", "label": {"color": "$gold", ...}}
class Theme {
 public:
  // For code: Theme::Get<Color>("gold"). What is missing or of another kind is logged, and gives the empty value.
  template <class T>
  static T Get(std::string_view name) {
    T value{};
    Read(name, TypeOf<T>(), &value);
    return value;
  }

 private:
  friend class ContentReader;
  struct Entry {
    Json json;
    Ref<Object> asset;  // one that is written here is made once, for all who name it
  };
  static Entry* Find(std::string_view name);
  static void Read(std::string_view name, const Type& type, void* value);
};

}  // namespace rt
