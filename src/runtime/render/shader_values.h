#pragma once

#include <span>
#include <variant>

#include "runtime/core/type.h"

namespace rt {

class Texture;

// An id for the name of a shader parameter, valid for as long as the program runs.
class ShaderProperty {
 public:
  ShaderProperty(const char* name) : ShaderProperty(std::string_view(name)) {}
  ShaderProperty(const std::string& name) : ShaderProperty(std::string_view(name)) {}
  ShaderProperty(std::string_view name);
  explicit ShaderProperty(int id) : m_id(id) {}
  int id() const { return m_id; }  // never 0 for a name

 private:
  int m_id;
};

// Shader parameters by name, and keywords. A shader looks for them in the values of the renderer, then in those of the
// material, then in the global ones.
class ShaderValues {
 public:
  using Value = std::variant<int, float, Vec4, Matrix4, std::vector<Vec4>, Ref<Texture>>;

  void Set(ShaderProperty name, int value) { At(name) = value; }
  void Set(ShaderProperty name, float value) { At(name) = value; }
  void Set(ShaderProperty name, Vec4 value) { At(name) = value; }
  void Set(ShaderProperty name, Color value) { At(name) = Vec4{value.r, value.g, value.b, value.a}; }
  void Set(ShaderProperty name, const Matrix4& value) { At(name) = value; }
  void Set(ShaderProperty name, std::span<const Vec4> values);
  void Set(ShaderProperty name, Texture* value);
  void ClearValues() { m_values.clear(); }
  bool empty() const { return m_values.empty(); }

  const Value* Find(ShaderProperty name) const {
    for (auto& [id, value] : m_values)
      if (id == name.id()) return &value;
    return nullptr;
  }
  // Converts between ints and floats, and between colours and vectors.
  template <class T>
  T Get(ShaderProperty name, T otherwise = T()) const {
    return As<T>(Find(name), otherwise);
  }
  template <class T>
  static T As(const Value* value, T otherwise = T()) {
    if constexpr (std::is_same_v<T, Color>) {
      if (auto* v = std::get_if<Vec4>(value)) return {v->x, v->y, v->z, v->w};
    } else if constexpr (std::is_arithmetic_v<T>) {
      if (auto* whole = std::get_if<int>(value)) return T(*whole);
      if (auto* real = std::get_if<float>(value)) return T(*real);
    } else if (auto* same = std::get_if<T>(value)) {
      return *same;
    }
    return otherwise;
  }

  void SetKeyword(std::string_view name, bool on);
  bool HasKeyword(std::string_view name) const;

 private:
  Value& At(ShaderProperty name);
  std::vector<std::pair<int, Value>> m_values;  // by the property's id; so few that a linear search will do
  std::vector<std::string> m_keywords;
};

}  // namespace rt
