/*
 * Lists the fields that content may set on a material and, once they are read, finds the shader by
 * name and copies the rest into the inherited shader values.
 */
#include "runtime/render/material.h"

namespace rt {

const ShaderProperty Material::kColor = "_Color", Material::kMainTexture = "_MainTex";

RT_DESCRIBE(rt::Material) {
  type.editor("shader", &Material::m_shader)
      .editor("color", &Material::m_color)
      .editor("texture", &Material::m_texture)
      .editor("numbers", &Material::m_numbers)
      .editor("vectors", &Material::m_vectors)
      .editor("textures", &Material::m_textures)
      .editor("keywords", &Material::m_keywords)
      .afterRead(&Material::ApplyContent);
}

void Material::ApplyContent() {
  // An unknown name leaves `shader` null, so the material is drawn with the renderer's usual one
  // after the error is logged.
  if (!m_shader.empty() && !(shader = Shader::Find(m_shader))) LogError("there is no shader {}", m_shader);
  if (m_color) SetColor(*m_color);
  if (m_texture) SetMainTexture(m_texture.get());
  for (auto& [name, value] : m_numbers) Set(name, value);
  for (auto& [name, value] : m_vectors) Set(name, value);
  for (auto& [name, value] : m_textures) Set(name, value.get());
  for (const std::string& keyword : m_keywords) SetKeyword(keyword, true);
}

}  // namespace rt
