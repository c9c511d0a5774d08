/*
 * Turns the seen cells of the fog data into a mask texture. SetPoint records a cell and marks the
 * texture as outdated; UpdateTexture then draws all seen cells anew into a temporary render target
 * and copies the result into the lasting texture. Drawing reuses a fixed pool of spot objects:
 * RenderPoint places them one by one, and a full pool is drawn and parked before the next cell.
 */
#include "ui/hud/map/fog_of_war_render.h"

#include "data/fog_of_war_data.h"
#include "data/global_params.h"
#include "engine/space/layers.h"
#include "runtime/render/camera.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"

namespace rpg::ui {

namespace {

void HideZoneObject(rt::Transform& spot) {
  spot.SetPosition(rt::kUp * 1000);
}

}  // namespace

FogOfWarRender::FogOfWarRender() = default;
FogOfWarRender::~FogOfWarRender() = default;

void FogOfWarRender::Init(rt::Bounds bounds, int textureSize, std::shared_ptr<game::FogOfWarData> fogOfWarData) {
  if (m_camera) return;
  m_bounds = bounds;
  m_fogOfWarData = std::move(fogOfWarData);
  m_texture = std::make_unique<rt::Texture>(textureSize, textureSize, rt::Texture::Format::Alpha8);
  m_texture->clamp = true;

  const rt::Ref<rt::SceneObject>& spot = GlobalParams::map().fogOfWarPlayer;
  if (!spot) return;
  rt::World& world = rt::World::current();
  rt::SceneObject& root = world.Create("@FogOfWarRenderer");
  root.SetActive(false);  // active only while drawing, so that other cameras can skip the spots
  // The camera hangs 120 above the level's centre and looks straight down. The spots are drawn at
  // 101, so 19 away from it, and the far plane ends 20 above the centre.
  root.transform().SetPlace(bounds.center + rt::kUp * (HEIGHT + 20), rt::Quat::Euler(90, 0, 0));
  while (m_zoneObjects.size() < ZONE_OBJ_COUNT) {
    rt::SceneObject* copy = world.Copy(*spot, &root.transform(), true);
    // m_camera is still null here, which keeps the other functions idle.
    if (!copy) return;
    HideZoneObject(copy->transform());
    m_zoneObjects.emplace_back(&copy->transform());
  }

  rt::Camera& camera = root.Add<rt::Camera>();
  camera.SetEnabled(false);
  camera._Orthographic = true;
  camera._Aspect = 1;
  camera._OrthographicSize = std::max(bounds.extents.x, bounds.extents.z);
  camera._Layers = 1u << Layers::fogOfWarRender();
  camera._Near = 1;
  camera._Far = HEIGHT;
  camera._Background = {0, 0, 0, 0};
  m_camera = &camera;
}

void FogOfWarRender::SetPoint(rt::Vec3 position) {
  game::Position at(position);
  if (!m_camera || m_fogOfWarData->CheckPosition(at)) return;
  m_fogOfWarData->AddPosition(at);
  if (m_fogOfWarData->CheckPosition(at)) m_texutreActual = false;  // a position outside the grid changes nothing
}

void FogOfWarRender::UpdateTexture() {
  if (!m_camera || m_texutreActual) return;
  auto target = rt::RenderTexture::Make(m_texture->width(), m_texture->height());
  // The flag stays false, so the next call tries again.
  if (!target) return;
  target->clamp = true;
  m_camera->_Target = target.get();
  m_camera->object().SetActive(true);
  Render();
  m_camera->object().SetActive(false);
  m_camera->_Target = nullptr;
  m_texture->ReadFrom(*target, 0, 0, m_texture->width(), m_texture->height());
  m_texture->Upload();
  m_texutreActual = true;
}

void FogOfWarRender::Render() {
  BegingRenderPoints();

  const game::FogOfWarData& fog = *m_fogOfWarData;
  for (int row = 0; row < fog.sizeY(); ++row)
    for (int column = 0; column < fog.sizeX(); ++column) {
      // With cells of 4 units, column 2 of row 0 has its middle 10 along x and 2 along z from the
      // corner of the bounds.
      rt::Vec3 middle = m_bounds.min() + rt::Vec3{float(column) + 0.5f, 0, float(row) + 0.5f} * fog.cellSize();
      if (fog.CheckPosition(game::Position(middle))) RenderPoint(middle);
    }
  EndRenderPoints();
}

void FogOfWarRender::BegingRenderPoints() {
  // A first pass without spots clears the colour; from then on only depth is cleared, so later
  // batches add to the earlier ones. With 70 seen cells the batches hold 32, 32 and 6 spots.
  m_camera->_Clear = rt::Camera::Clear::Color;
  m_camera->Render();
  m_camera->_Clear = rt::Camera::Clear::Depth;
}

void FogOfWarRender::RenderPoint(rt::Vec3 position) {
  m_zoneObjects[m_curPoint++]->SetPosition({position.x, m_bounds.center.y + HEIGHT + 1, position.z});
  if (m_curPoint == m_zoneObjects.size()) EndRenderPoints();
}

// Moves the drawn spots out of sight: a spot that is drawn twice has a harder edge.
void FogOfWarRender::EndRenderPoints() {
  if (m_curPoint == 0) return;
  m_camera->Render();
  while (m_curPoint > 0) HideZoneObject(*m_zoneObjects[--m_curPoint]);
}

}  // namespace rpg::ui
