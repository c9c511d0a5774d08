#include "runtime/render/draw_list.h"

#include <tuple>

#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"

namespace rt {

void DrawList::Clear() {
  m_items.clear();
  m_batches.clear();
  m_instances.clear();
}

// A parameter of one item: its own, its material's, or the global one.
static const ShaderValues::Value* FindValue(const DrawItem& item, ShaderProperty name) {
  const ShaderValues::Value* value = item.values ? item.values->Find(name) : nullptr;
  if (!value && item.material) value = item.material->Find(name);
  return value ? value : Graphics::globals().Find(name);
}

static Vec4 FindVector(const DrawItem& item, ShaderProperty name, Vec4 otherwise) {
  const ShaderValues::Value* value = FindValue(item, name);
  if (!value) return otherwise;
  if (auto* vector = std::get_if<Vec4>(value)) return *vector;
  if (auto* number = std::get_if<float>(value)) return {*number, *number, *number, *number};
  return otherwise;
}

static DrawList::Instance MakeInstance(const DrawItem& item, const Shader& shader) {
  static const ShaderProperty kColor = "_Color", kHighlight = "_HighlightColor";
  DrawList::Instance instance;
  const auto& m = item.place.m;
  for (std::size_t row = 0; row < 3; ++row) instance.rows[row] = {m[row], m[4 + row], m[8 + row], m[12 + row]};
  Vec4 color = FindVector(item, kColor, {1, 1, 1, 1});
  float opacity = shader.opacity.empty() ? 1 : FindVector(item, shader.opacity, {1, 1, 1, 1}).x;
  instance.color = {color.x * item.color.r, color.y * item.color.g, color.z * item.color.b,
                    color.w * item.color.a * opacity};
  instance.highlight = FindVector(item, kHighlight, {});
  instance.uv = item.uv;
  for (std::size_t i = 0; i < std::min<std::size_t>(2, shader.perObject.size()); ++i)
    instance.own[i] = FindVector(item, shader.perObject[i], {});
  return instance;
}

void DrawList::Build(const Shader* replacement, Vec3 axis) {
  static const ShaderProperty kTexture = "_MainTex";
  const Shader* lit = Shader::Find("Lit");
  m_entries.clear();
  m_unsorted.clear();
  m_batches.clear();
  m_instances.clear();
  for (const DrawItem& item : m_items) {
    const Shader* shader = replacement ? replacement : item.material && item.material->shader ? item.material->shader.get() : lit;
    const ShaderValues::Value* texture = FindValue(item, kTexture);
    auto* shown = texture ? std::get_if<Ref<Texture>>(texture) : nullptr;
    bool apart = shader->HasOwnParameters();
    const Instance& instance = m_unsorted.emplace_back(MakeInstance(item, *shader));
    Batch state{item.mesh, item.submesh, shader, shader->blend != Shader::Blend::None || instance.color.w < 1,
                item.shadow && shader->shadow, shown ? shown->get() : nullptr, apart ? item.material : nullptr,
                apart && item.values && !item.values->empty() ? item.values : nullptr};
    float depth = Dot(item.place.Point(item.mesh->bounds().center), axis);
    m_entries.push_back({state, item.order, depth, std::uint32_t(m_entries.size())});
  }

  auto look = [](const Batch& b) {
    return std::tie(b.shader, b.texture, b.material, b.values, b.mesh, b.submesh, b.shadow);
  };
  std::sort(m_entries.begin(), m_entries.end(), [&](const Entry& a, const Entry& b) {
    if (a.state.transparent != b.state.transparent) return b.state.transparent;
    if (!a.state.transparent) return look(a.state) < look(b.state);
    return std::tie(a.order, b.depth, a.index) < std::tie(b.order, a.depth, b.index);
  });
  for (const Entry& entry : m_entries) {
    Batch* last = m_batches.empty() ? nullptr : &m_batches.back();
    if (!last || last->transparent != entry.state.transparent || look(*last) != look(entry.state)) {
      last = &m_batches.emplace_back(entry.state);
      last->first = std::uint32_t(m_instances.size());
    }
    ++last->count;
    m_instances.push_back(m_unsorted[entry.index]);
  }
}

}  // namespace rt
