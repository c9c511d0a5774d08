/*
 * Looks up shaders by name and prepares the names of their parameters. The runtime's own five are
 * registered at once, while those of the content are loaded when a name is first not found. What
 * properties() derives is kept from its first call on, so later changes to the lists it reads have
 * no effect.
 */
#include "runtime/render/shader.h"

#include <map>

namespace rt {

RT_DESCRIBE(rt::Shader) {
  RT_EDITOR(name, blend, lit, shadow, outline, depth, twoSided, hidden, covered);
  RT_EDITOR(vertex, surface, parameters, perObject, keywords, opacity);
}

std::string_view Shader::ParameterNameIn(std::string_view parameter) {
  parameter = parameter.substr(0, parameter.find('['));
  // Without a space, rfind gives npos, and adding 1 wraps it to 0: the whole text is the name.
  return parameter.substr(parameter.rfind(' ') + 1);
}

const Shader::Properties& Shader::properties() const {
  if (m_properties) return *m_properties;
  Properties made;
  for (const std::string& parameter : parameters) made.parameters.emplace_back(ParameterNameIn(parameter));
  for (const std::string& vector : perObject)
    if (made.perObject.size() < 2) made.perObject.emplace_back(vector);
  if (!opacity.empty()) made.opacity = opacity;
  return m_properties.emplace(std::move(made));
}

namespace {

struct KnownShaders {
  std::map<std::string, Ref<Shader>, std::less<>> byName;
  std::array<Shader, 5> own;

  KnownShaders() {
    using enum Shader::Blend;
    constexpr std::pair<const char*, Shader::Blend> kOwn[] = {
        {"Lit", None}, {"Unlit", None}, {"Blended", Alpha}, {"Glow", Add}, {"Image", Alpha}};
    for (std::size_t i = 0; i < own.size(); ++i) {
      Shader& shader = own[i];
      std::tie(shader.name, shader.blend) = kOwn[i];
      shader.lit = shader.outline = shader.name == "Lit";
      shader.depth = shader.name != "Image";
      shader.twoSided = shader.blend != None;
      // The map refers to elements of `own`, so these must stay where they are.
      byName[shader.name] = &shader;
    }
  }
  Shader* Find(std::string_view name) const {
    auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second.get();
  }
};
PerPeer<KnownShaders> s_shaders;

}  // namespace

Shader* Shader::Find(std::string_view name) {
  if (Shader* known = s_shaders->Find(name)) return known;
  for (const std::string& path : Resources::List("Shaders", StaticType())) {
    auto* shader = Resources::Load<Shader>(path);
    // The first shader of a name stays, so content can't replace one of the runtime's own. A name
    // that isn't found is not remembered: asking again lists the folder again.
    if (!s_shaders->Find(shader->name)) s_shaders->byName[shader->name] = shader;
  }
  return s_shaders->Find(name);
}

}  // namespace rt
