#include "runtime/render/material.h"

#include <deque>
#include <unordered_map>

#include "runtime/render/texture.h"

namespace rt {

namespace {
struct PropertyNames {
  std::unordered_map<std::string_view, int> numbers;
  std::deque<std::string> names;  // stay where they are
};
PropertyNames& propertyNames() {
  static PropertyNames names;
  return names;
}
}  // namespace

ShaderProperty::ShaderProperty(std::string_view name) {
  PropertyNames& known = propertyNames();
  auto found = known.numbers.find(name);
  if (found == known.numbers.end()) {
    const std::string& kept = known.names.emplace_back(name);
    found = known.numbers.emplace(kept, int(known.names.size())).first;
  }
  m_id = found->second;
}

const std::string& ShaderProperty::name() const {
  static const std::string none;
  PropertyNames& known = propertyNames();
  return m_id > 0 && std::size_t(m_id) <= known.names.size() ? known.names[std::size_t(m_id) - 1] : none;
}

ShaderValues::Value& ShaderValues::At(ShaderProperty name) {
  if (auto* value = Find(name)) return *const_cast<Value*>(value);
  return m_values.emplace_back(name.id(), Value()).second;
}

const ShaderValues::Value* ShaderValues::Find(ShaderProperty name) const {
  for (auto& [id, value] : m_values)
    if (id == name.id()) return &value;
  return nullptr;
}

void ShaderValues::Set(ShaderProperty name, std::span<const Vec4> values) {
  Value& value = At(name);
  if (auto* list = std::get_if<std::vector<Vec4>>(&value))
    list->assign(values.begin(), values.end());
  else
    value = std::vector<Vec4>(values.begin(), values.end());
}

void ShaderValues::Set(ShaderProperty name, Texture* value) { At(name) = Ref<Texture>(value); }

void ShaderValues::Remove(ShaderProperty name) {
  std::erase_if(m_values, [&](auto& entry) { return entry.first == name.id(); });
}

bool ShaderValues::HasKeyword(std::string_view name) const {
  return std::find(m_keywords.begin(), m_keywords.end(), name) != m_keywords.end();
}

void ShaderValues::SetKeyword(std::string_view name, bool on) {
  if (!on)
    std::erase(m_keywords, name);
  else if (!HasKeyword(name))
    m_keywords.emplace_back(name);
}

RT_DESCRIBE(rt::Shader) {
  type.editor("name", &Shader::name)
      .editor("blend", &Shader::blend)
      .editor("lit", &Shader::lit)
      .editor("shadow", &Shader::shadow)
      .editor("depth", &Shader::depth)
      .editor("twoSided", &Shader::twoSided)
      .editor("vertex", &Shader::vertex)
      .editor("surface", &Shader::surface)
      .editor("perObject", &Shader::perObject)
      .editor("opacity", &Shader::opacity);
}

bool Shader::HasOwnParameters() const {
  auto names = [](const std::string& line) { return line.starts_with("uniform "); };
  return std::any_of(vertex.begin(), vertex.end(), names) || std::any_of(surface.begin(), surface.end(), names);
}

namespace {
struct KnownShaders {
  Shader lit, unlit, glow, image;
  KnownShaders() {
    lit.name = "Lit";
    unlit.name = "Unlit", unlit.lit = false;
    glow.name = "Glow", glow.lit = glow.shadow = false, glow.blend = Shader::Blend::Add, glow.twoSided = true;
    image.name = "Image", image.lit = image.shadow = image.depth = false, image.blend = Shader::Blend::Alpha;
    image.twoSided = true;
  }
};
PerPeer<KnownShaders> s_shaders;
}  // namespace

Shader* Shader::Find(std::string_view name) {
  for (Shader* shader : {&s_shaders->lit, &s_shaders->unlit, &s_shaders->glow, &s_shaders->image})
    if (shader->name == name) return shader;
  for (const std::string& path : Resources::List("Shaders", StaticType())) {
    auto* shader = Resources::Load<Shader>(path);
    if (shader && shader->name == name) return shader;
  }
  return nullptr;
}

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
  if (!m_shader.empty() && !(shader = Shader::Find(m_shader))) LogError("there is no shader {}", m_shader);
  if (m_color) SetColor(*m_color);
  if (m_texture) SetMainTexture(m_texture.get());
  for (auto& [name, value] : m_numbers) Set(name, value);
  for (auto& [name, value] : m_vectors) Set(name, value);
  for (auto& [name, value] : m_textures) Set(name, value.get());
  for (const std::string& keyword : m_keywords) SetKeyword(keyword, true);
}

}  // namespace rt
