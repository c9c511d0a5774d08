#pragma once

#include "runtime/core/json.h"

namespace rt {

// "theme.json": the colours, lengths, text styles, skins and sounds that content refers to as "$gold". One flat object;
// an entry has the same form as the member that uses it, and may refer to other entries.
//   {"gold": "#ffd456", "gap": 16, "click": "Sounds/click", "label": {"color": "$gold", ...}}
class Theme {
 public:
  // For code: Theme::Get<Color>("gold"). When the entry is missing or of another type, logs an error and returns an
  // empty value.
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
    Ref<Object> asset;  // the asset that the entry defines inline: made once and shared
  };
  static Entry* Find(std::string_view name);
  static void Read(std::string_view name, const Type& type, void* value);
};

}  // namespace rt
