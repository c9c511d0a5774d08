#include "runtime/render/shader_values.h"

#include <map>

#include "runtime/render/texture.h"

namespace rt {

ShaderProperty::ShaderProperty(std::string_view name) {
  static std::map<std::string, int, std::less<>> known;
  auto found = known.find(name);
  m_id = (found != known.end() ? found : known.emplace(name, int(known.size()) + 1).first)->second;
}

ShaderValues::Value& ShaderValues::At(ShaderProperty name) {
  if (auto* value = Find(name)) return *const_cast<Value*>(value);
  return m_values.emplace_back(name.id(), Value()).second;
}

void ShaderValues::Set(ShaderProperty name, std::span<const Vec4> values) {
  Value& value = At(name);
  if (auto* list = std::get_if<std::vector<Vec4>>(&value)) list->assign(values.begin(), values.end());
  else value = std::vector<Vec4>(values.begin(), values.end());
}

void ShaderValues::Set(ShaderProperty name, Texture* value) {
  At(name) = Ref<Texture>(value);
}

bool ShaderValues::HasKeyword(std::string_view name) const {
  return std::ranges::find(m_keywords, name) != m_keywords.end();
}

void ShaderValues::SetKeyword(std::string_view name, bool on) {
  if (!on) std::erase(m_keywords, name);
  else if (!HasKeyword(name)) m_keywords.emplace_back(name);
}

}  // namespace rt
