#include "levels/level_base.h"

#include <unordered_set>

#include "engine/scene_helper.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "levels/shaders.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/log_limits.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/targets/damage.h"
#include "stage/terrain_areas.h"
#include "world/drops/drop_object.h"

RT_DESCRIBE(rpg::SceneEditorLoader) {}

RT_DESCRIBE(rpg::LevelBase) {
  RT_EDITOR(_Spawns, _OverrideSpawns, _DeathOnFall, _OverridenGameMusic, _OverrideAmbientLight, _AmbientLightColor);
}

namespace rpg {

using gameobject::GameItemObject;
using vald::engine::EngineTools;

void LevelBase::Init() {
  m_runtimeObjectsRoot = &rt::World::current().Create("@LocationRuntimeObjects").transform();
  m_terrainAreas = Get<TerrainAreas>();
  ClientEvents::Subscribe("level", {"updateNavMeshForObject"});
}

void LevelBase::OnUpdate() {
  ClientEvents::PopEvents("level", "updateNavMeshForObject", [this](const rt::Value& data) {
    if (rt::Ref<rt::Object> moved; data.To(moved) && moved) m_updateNavmeshSourceTransforms = m_rebakeNavmesh = true;
  });
  UpdateNavigation();
}

bool LevelBase::isPartyLeaving() {
  return !App::game() || !App::game()->onLocation();
}

rt::AudioClip* LevelBase::overridenGameMusic() const {
  return _OverridenGameMusic.get();
}

TerrainAreas* LevelBase::terrainAreas() const {
  return m_terrainAreas.get();
}

rt::Bounds LevelBase::levelBounds() const {
  rt::Bounds bounds = mapRenderBounds();
  bounds.center.y = 0;
  bounds.extents.y = 100;
  return bounds;
}

// Sets up the light. Once the story is complete, ordinary outdoor levels are sunny, and their own ambient light no
// longer counts.
void LevelBase::InitShaders(bool dungeon, bool interior, bool storyComplete, bool gloamfen) const {
  Shaders::SetShaderParams(dungeon, interior, storyComplete, gloamfen);
  if (_OverrideAmbientLight && (dungeon || !storyComplete || interior || gloamfen))
    Shaders::SetAmbientColor(_AmbientLightColor);
}

// --- location objects

constexpr int kMaxErrorLines = 4;  // log lines: a damaged save may hold a thousand objects that can't be created

void LevelBase::InstantiateLocationGameItems() {
  std::unordered_set<std::string> placed;
  for (rt::Ref<GameItemObject> gio : EngineTools::GetAllObjects<GameItemObject>()) {
    if (!gio) continue;
    if (gio->type().Is(gameobject::DropObject::StaticType())) rt::World::current().DestroyImmediate(&gio->object());
    else placed.insert(gio->loid());
  }
  int lines = kMaxErrorLines;
  rt::ScopedLogLimit logLimit(lines);
  for (location::ILocationObject* object : App::game()->location()->GetAllLocationObjects()) {
    if (placed.contains(object->loid())) continue;
    const auto& item = object->gameItem();
    if (auto* made = item ? item->InstantiateGIObject(object->loid(), &object->transform(), false) : nullptr)
      made->transform().SetParent(runtimeObjectsRoot());
    else
      vald::LOG::ErrorF("unable instatiate game object. loid={0} gitype={1} btype={2}", object->loid(),
                        item ? item->gameItemType() : gameitem::GameItem::Type::None, int(object->behaviorType()));
  }
}

void LevelBase::InitializeLocationGameItemObjects() {
  int lines = kMaxErrorLines;
  rt::ScopedLogLimit logLimit(lines);
  std::vector<GameItemObject*> found = EngineTools::GetAllObjects<GameItemObject>();
  for (const rt::Ref<GameItemObject>& gio : std::vector<rt::Ref<GameItemObject>>(found.begin(), found.end())) {
    if (!gio || gio->gameItem()) continue;
    if (auto item = App::game()->location()->GetGameItem<gameitem::GameItem>(gio->loid()))
      rt::CatchAndLog(gio->loid(), [&] { gio->InitGameItemObject(item, gio->loid()); });
    else rt::Destroy(&gio->object());
  }
}

void LevelBase::Spawn() {
  const game::Game& game = *App::game();
  std::vector<rt::Ref<location::Spawn>> candidates;
  float total = 0;
  for (location::ILocationObject* object : game.location()->GetAllLocationObjects()) {
    auto* point = object->behaviorAs<location::Spawn>();
    if (!point || !object->active() || point->spawnType != location::Spawn::SpawnType::Level) continue;
    ++total;
    if (!point->spawned) candidates.emplace_back(point);
  }
  if (total == 0 || game.heroes().empty()) return;

  double levels = 0;
  for (const auto& hero : game.heroes()) levels += hero->level();
  const float average = float(levels / game.heroCount());
  const rt::Curve& curve = _OverrideSpawns ? _Spawns : GlobalParams::game().defaultSpawnCurve;
  const float share = std::clamp(curve.Evaluate(average), 0.0f, 1.0f) * GameHelpers::GetSpawnMultiplier(game);
  const float spawned = total - float(candidates.size());
  float count = std::ceil((share - spawned / total) * total);
  if (!std::isfinite(count)) return;

  for (; count >= 1 && !candidates.empty(); --count) {
    auto drawn = candidates.begin() + vald::math::Random::Default.Next(int(candidates.size()));
    (*drawn)->DoSpawn(int(std::nearbyint(average)));
    candidates.erase(drawn);
  }
}

}  // namespace rpg
