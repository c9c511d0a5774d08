#include "runtime/render/draw_list.h"

#include "runtime/render/colors.h"
#include "runtime/render/graphics.h"
#include "runtime/render/light.h"
#include "runtime/render/renderer.h"
#include "runtime/render/view.h"
#include "runtime/scene/scene_object.h"

namespace rt {

using ShaderValue = ShaderValues::Value;

void DrawList::Begin(const View& view) {
  m_view = &view;
  m_lit = Shader::Find("Lit");
  m_globals = &Graphics::globals();
  m_highlight = Lighting::current().names.highlight;
  m_sortAxis = camera()._SortAxis == Vec3() ? camera().transform().forward() : camera()._SortAxis;
  m_looks.clear();
  m_values.clear();
  m_entries.clear();
  m_unsorted.clear();
}

const Camera& DrawList::camera() const {
  return m_view->camera;
}

void DrawList::Add(const Renderer& renderer, bool seen, bool castsShadow) {
  m_seen = seen;
  m_castsShadow = castsShadow;
  renderer.Draw(*this);
}

const ShaderValue* DrawList::Find(const DrawItem& item, ShaderProperty name) const {
  const ShaderValue* value = item.values ? item.values->Find(name) : nullptr;
  if (!value && item.material) value = item.material->Find(name);
  return value ? value : m_globals->Find(name);
}

std::span<const ShaderValue* const> DrawList::values(const Look& look) const {
  return std::span(m_values).subspan(look.firstValue, look.shader->parameters.size());
}

// Compares the values, not the objects that hold them: a renderer's own copy of a material is still batched with the
// others.
std::size_t DrawList::FindLook(const DrawItem& item, const Shader& shader) {
  Look wanted{&shader, 0, m_values.size()};
  for (std::size_t i = 0; i < std::min<std::size_t>(shader.keywords.size(), 16); ++i)
    for (const ShaderValues* holder : {item.values, static_cast<const ShaderValues*>(item.material), m_globals})
      if (holder && holder->HasKeyword(shader.keywords[i])) wanted.keywords |= 1u << i;
  for (ShaderProperty name : shader.properties().parameters) m_values.push_back(Find(item, name));

  auto same = [](const ShaderValue* a, const ShaderValue* b) { return a == b || (a && b && *a == *b); };
  for (std::size_t i = 0; i < m_looks.size(); ++i) {
    const Look& known = m_looks[i];
    if (known.shader != &shader || known.keywords != wanted.keywords) continue;
    if (!std::ranges::equal(values(known), values(wanted), same)) continue;
    m_values.resize(wanted.firstValue);
    return i;
  }
  m_looks.push_back(wanted);
  return m_looks.size() - 1;
}

static void SetPlace(DrawList::Instance& instance, const Matrix4& place) {
  const auto& m = place.m;
  for (std::size_t row = 0; row < 3; ++row) instance.rows[row] = {m[row], m[4 + row], m[8 + row], m[12 + row]};
}

static bool IsMirrored(const Matrix4& place) {
  const auto& m = place.m;
  return Dot(Cross({m[0], m[1], m[2]}, {m[4], m[5], m[6]}), {m[8], m[9], m[10]}) < 0;
}

DrawList::Instance DrawList::MakeInstance(const DrawItem& item, const Shader& shader) const {
  const Shader::Properties& properties = shader.properties();
  Instance instance{.color = Tint(item.color, ShaderValues::As(Find(item, Material::kColor), kWhite)),
                    .highlight = ShaderValues::As<Color>(Find(item, m_highlight)),
                    .uv = item.uv};
  SetPlace(instance, item.place);
  instance.color.a *= ShaderValues::As(Find(item, properties.opacity), 1.0f);
  for (std::size_t i = 0; i < properties.perObject.size(); ++i)
    instance.perObject[i] = ShaderValues::As<Vec4>(Find(item, properties.perObject[i]));
  return instance;
}

// Level of detail (LOD): the coarsest version of the item's mesh that still looks smooth at its distance.
const Mesh& DrawList::LodFor(const DrawItem& item, Pass pass) const {
  const auto& m = item.place.m;
  auto length = [&](std::size_t axis) { return Vec3{m[axis * 4], m[axis * 4 + 1], m[axis * 4 + 2]}.Length(); };
  float scale = std::max({length(0), length(1), length(2)});
  const View::Frame& frame = m_view->frame;
  // A coarser version would cast shadows on itself.
  if (pass == Pass::Shadow) return item.mesh->Lod(frame.shadowPixel * 1.5f / scale);

  const Bounds& bounds = item.mesh->bounds();
  float nearest = Distance(item.place.TransformPoint(bounds.center), frame.eye) - bounds.extents.Length() * scale;
  const bool silhouette = pass == Pass::Hidden || pass == Pass::CoveredArea || pass == Pass::Covered;
  float pixels = silhouette ? 1.5f : m_view->lowQuality ? 1.0f : 0.5f;
  // An outline may be off by a third of its width; more would leave gaps.
  if (pass == Pass::Outline) pixels = std::max(pixels, frame.outline / m_view->PixelSizeAt(1) / 3);
  return item.mesh->Lod(pixels * m_view->PixelSizeAt(std::max(nearest, camera()._Near)) / scale);
}

void DrawList::Add(const DrawItem& item, std::span<const Copy> copies) {
  const Shader* named = item.material && item.material->shader ? item.material->shader.get() : item.shader;
  const Shader& shader = m_view->replacement ? *m_view->replacement : named ? *named : *m_lit;
  bool solid = shader.blend == Shader::Blend::None;
  if (!m_seen && !(solid && shader.shadow)) return;

  Instance instance = MakeInstance(item, shader);
  std::size_t first = m_unsorted.size();
  if (copies.empty()) m_unsorted.push_back(instance);
  for (const Copy& copy : copies) {
    SetPlace(m_unsorted.emplace_back(instance), copy.place);
    m_unsorted.back().color = Tint(instance.color, copy.color);
  }
  auto add = [&](Pass pass, std::size_t look, const Texture* texture) {
    const Mesh* lod = copies.empty() ? &LodFor(item, pass) : item.mesh;
    State state{pass, !shader.shadow, look, texture, lod, item.submesh, IsMirrored(item.place)};
    float depth =
        pass == Pass::Transparent ? Dot(item.place.TransformPoint(item.mesh->bounds().center), m_sortAxis) : 0;
    m_entries.push_back({{state, first, m_unsorted.size() - first}, item.order, std::isnan(depth) ? 0 : depth});
  };

  // Shadows and outlines do without the texture, so that more of them are drawn together.
  std::size_t look = FindLook(item, shader);
  if (m_castsShadow && solid && shader.shadow && instance.color.a > 0) add(Pass::Shadow, look, nullptr);
  if (!m_seen) return;
  const Texture* texture =
      item.texture ? item.texture : ShaderValues::As<Ref<Texture>>(Find(item, Material::kMainTexture)).get();
  if (!solid || instance.color.a < 1) return add(Pass::Transparent, look, texture);
  // Parts this low hide nobody's head, so no silhouettes are drawn through them.
  static const ShaderProperty kCoversAbove("_CoversAbove");  // metres
  const Bounds bounds = InWorld(item.mesh->bounds(), item.place);
  const bool low = shader.hidden && bounds.max().y < ShaderValues::As(Find(item, kCoversAbove), 0.0f);
  add(shader.covered || low ? Pass::Foremost : shader.hidden ? Pass::Revealed : Pass::Solid, look, texture);
  if (shader.hidden) add(Pass::Hidden, FindLook(item, *shader.hidden), nullptr);
  if (shader.covered) {
    const std::size_t covered = FindLook(item, *shader.covered);
    for (Pass pass : {Pass::CoveredArea, Pass::Covered}) add(pass, covered, nullptr);
  }
  // Things that lie flat on the ground get no outline: half of it would be underground, and the rest show as dots.
  constexpr float kMaxFlatHeight = 0.19f;  // metres
  const bool flat = bounds.min().y > -kMaxFlatHeight && bounds.max().y < kMaxFlatHeight;
  if (shader.outline && !flat && m_view->frame.outline > 0) add(Pass::Outline, look, nullptr);
}

void DrawList::Finish() {
  auto state = [](const Batch& batch) -> const State& { return batch; };
  std::ranges::sort(m_entries, [&](const Entry& a, const Entry& b) {
    if (a.batch.pass == Pass::Transparent && b.batch.pass == Pass::Transparent)
      return std::tie(a.order, b.depth, a.batch.first) < std::tie(b.order, a.depth, b.batch.first);
    auto order = state(a.batch) <=> state(b.batch);
    return order != 0 ? order < 0 : a.batch.first < b.batch.first;
  });
  m_batches.clear();
  m_instances.clear();
  for (const auto& [batch, order, depth] : m_entries) {
    if (m_batches.empty() || state(m_batches.back()) != state(batch))
      m_batches.push_back({state(batch), m_instances.size(), 0});
    m_batches.back().count += batch.count;
    auto own = std::span(m_unsorted).subspan(batch.first, batch.count);
    m_instances.insert(m_instances.end(), own.begin(), own.end());
  }
}

std::size_t DrawList::Batch::triangleCount() const {
  return submesh < mesh->submeshes.size() ? mesh->submeshes[submesh].triangleCount() * count : 0;
}

int DrawList::triangleCount() const {
  std::size_t sum = 0;
  for (const Batch& batch : m_batches) sum += batch.triangleCount();
  return int(sum);
}

}  // namespace rt
