#pragma once

#include "runtime/core/type.h"

namespace rpg::game {

// Named values that are saved with the game: bools, numbers, texts, enumerators, records, and nested Variables.
// An empty name logs an error, and nothing is read or changed.
class Variables : public rt::Record {
  RT_CLASS(Variables, rt::Record)
 public:
  using Map = rt::OrderedMap<std::string, rt::Value>;

  // Returns `def` if the value is missing or has another type; integers and floats aren't converted. A record is
  // returned as a std::shared_ptr to the saved object itself: changes to it will be saved.
  template <class T>
  T GetVariable(std::string_view name, T def = T()) const {
    const rt::Value* value = IsValidVariableName(name) ? v.Get(name) : nullptr;
    if (!value) return def;
    if constexpr (std::is_enum_v<T>)
      if (auto number = LoadedEnumerator(*value, rt::TypeOf<T>())) return T(*number);
    return value->GetOr(std::move(def));
  }
  void SetVariable(std::string_view name, rt::Value value);

  bool GetVariable_Bool(std::string_view name) const { return GetVariable<bool>(name); }
  int GetVariable_Int(std::string_view name, int defValue = 0) const { return GetVariable(name, defValue); }
  float GetVariable_Float(std::string_view name, float defValue = 0) const { return GetVariable(name, defValue); }
  std::string GetVariable_String(std::string_view name) const { return GetVariable<std::string>(name); }
  std::shared_ptr<Variables> GetVariable_Variables(std::string_view name) const;

  void SetVariable_Bool(std::string_view name, bool value) { SetVariable(name, value); }
  void SetVariable_Int(std::string_view name, int value) { SetVariable(name, value); }
  void SetVariable_Float(std::string_view name, float value) { SetVariable(name, value); }
  void SetVariable_String(std::string_view name, std::string_view value) { SetVariable(name, value); }
  void SetVariable_Variables(std::string_view name, std::shared_ptr<Variables> value) { SetVariable(name, value); }

  // Also true for an empty value. An empty name logs no error here.
  bool IsExist(std::string_view name) const { return !name.empty() && v.contains(name); }
  void DeleteVariable(std::string_view name);
  void Clear() { v.clear(); }

  Map& variables() { return v; }
  const Map& variables() const { return v; }
  bool empty() const { return v.empty(); }

 private:
  static bool IsValidVariableName(std::string_view name);
  // A save holds an enumerator as its number or its name.
  static std::optional<std::int32_t> LoadedEnumerator(const rt::Value& value, const rt::Type& enumeration);

  Map v;
};

}  // namespace rpg::game
