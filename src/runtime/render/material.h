#pragma once

#include <span>
#include <variant>

#include "runtime/scene/resources.h"

namespace rt {

struct GpuData;
class Texture;

// The number that stands for a shader parameter's name for as long as the program runs.
class ShaderProperty {
 public:
  ShaderProperty(const char* name) : ShaderProperty(std::string_view(name)) {}
  ShaderProperty(const std::string& name) : ShaderProperty(std::string_view(name)) {}
  ShaderProperty(std::string_view name);
  explicit ShaderProperty(int id) : m_id(id) {}
  int id() const { return m_id; }
  const std::string& name() const;

 private:
  int m_id;
};

// Shader parameters by name, and keywords. The same class holds a material's values, those of one renderer alone, and
// the global ones; a shader reads them in the reverse order.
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
  void Remove(ShaderProperty name);
  void ClearValues() { m_values.clear(); }

  const Value* Find(ShaderProperty name) const;
  // A T made anew where there is none of that kind; numbers read as either kind, colours as vectors and back.
  template <class T>
  T Get(ShaderProperty name) const {
    const Value* value = Find(name);
    if (!value) return T();
    if constexpr (std::is_same_v<T, Color>) {
      auto* v = std::get_if<Vec4>(value);
      return v ? Color{v->x, v->y, v->z, v->w} : Color();
    } else {
      if (auto* same = std::get_if<T>(value)) return *same;
      if constexpr (std::is_same_v<T, float>) return std::get_if<int>(value) ? float(std::get<int>(*value)) : 0;
      return T();
    }
  }
  bool empty() const { return m_values.empty(); }
  const std::vector<std::pair<int, Value>>& all() const { return m_values; }

  void SetKeyword(std::string_view name, bool on);
  bool HasKeyword(std::string_view name) const;

 private:
  Value& At(ShaderProperty name);
  std::vector<std::pair<int, Value>> m_values;  // by the property's number; few, so they are looked through
  std::vector<std::string> m_keywords;
};

// How surfaces are drawn. The runtime has "Lit", "Unlit", "Glow" and "Image"; content adds its own in "Shaders/".
class Shader : public Asset {
  RT_CLASS(Shader, Asset)
 public:
  enum class Blend {
    None,  // covers what is behind it
    Alpha,
    Add,  // brightens what is behind it
  };
  RT_NESTED_ENUM(Blend, None, Alpha, Add)

  std::string name;
  Blend blend = Blend::None;
  bool lit = true, shadow = true;
  bool depth = true;  // hides behind what is nearer
  bool twoSided = false;
  // GLSL lines. `vertex` may move `position` (in the world, with `local` and `origin` to read), `surface` change
  // `color` and `glow` (with `uv` and `world` to read). Lines that start with "uniform" name further parameters.
  std::vector<std::string> vertex, surface;
  // Parameters of four numbers, at most two, that renderers may each have their own value of and still be drawn
  // together.
  std::vector<std::string> perObject;
  std::string opacity;  // a parameter, 1 where it is not set: below 1 what is behind shows through

  bool HasOwnParameters() const;  // read from the material: each material is drawn by itself

  static Shader* Find(std::string_view name);  // null when nobody knows it

 private:
  friend class Drawer;
  mutable std::shared_ptr<GpuData> m_gpu;
};

// In content: {"color": "#8a5a2b", "shader": "Unlit", "texture": "Textures/wood", "numbers": {"_Height": 2},
// "vectors": {"_Wind": [1, 0, 0, 0]}, "textures": {"_MaskTex": "Textures/mask"}, "keywords": ["SWAYS"]}
class Material : public Asset, public ShaderValues {
  RT_CLASS(Material, Asset)
 public:
  Ref<Shader> shader;  // none: "Lit"

  std::unique_ptr<Material> Copy() const { return std::make_unique<Material>(*this); }

  Color color() const { return Find("_Color") ? Get<Color>("_Color") : Color{1, 1, 1, 1}; }
  void SetColor(Color color) { Set("_Color", color); }
  Texture* mainTexture() const { return Get<Ref<Texture>>("_MainTex").get(); }
  void SetMainTexture(Texture* texture) { Set("_MainTex", texture); }

 private:
  void ApplyContent();
  // As content wrote them; the shader reads the values.
  std::string m_shader;
  std::optional<Color> m_color;
  Ref<Texture> m_texture;
  OrderedMap<std::string, float> m_numbers;
  OrderedMap<std::string, Vec4> m_vectors;
  OrderedMap<std::string, Ref<Texture>> m_textures;
  std::vector<std::string> m_keywords;
};

}  // namespace rt
