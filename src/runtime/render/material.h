#pragma once

#include "runtime/render/shader.h"
#include "runtime/render/texture.h"

namespace rt {

// In content: {"color": "#8a5a2b", "shader": "Unlit", "texture": "Textures/wood", "numbers": {"_Height": 2},
// "vectors": {"_Wind": [1, 0, 0, 0]}, "textures": {"_MaskTex": "Textures/mask"}, "keywords": ["SWAYS"]}
class Material : public Asset, public ShaderValues {
  RT_CLASS(Material, Asset)
 public:
  static const ShaderProperty kColor, kMainTexture;

  Ref<Shader> shader;  // none: the renderer's usual one

  std::unique_ptr<Material> Copy() const { return std::make_unique<Material>(*this); }

  Color color() const { return Get(kColor, Color{1, 1, 1, 1}); }
  void SetColor(Color color) { Set(kColor, color); }
  Texture* texture(ShaderProperty name) const { return Get<Ref<Texture>>(name).get(); }
  Texture* mainTexture() const { return texture(kMainTexture); }
  void SetMainTexture(Texture* texture) { Set(kMainTexture, texture); }

 private:
  void ApplyContent();
  // As content wrote them; ApplyContent copies them into the shader values.
  std::string m_shader;
  std::optional<Color> m_color;
  Ref<Texture> m_texture;
  OrderedMap<std::string, float> m_numbers;
  OrderedMap<std::string, Vec4> m_vectors;
  OrderedMap<std::string, Ref<Texture>> m_textures;
  std::vector<std::string> m_keywords;
};

}  // namespace rt
