#include "levels/gameplay/gameplay.h"

#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/sound/music_manager.h"
#include "engine/sound/sound.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "engine/transform_helper.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "levels/level_base.h"
#include "levels/map_render.h"
#include "levels/shaders.h"
#include "net/coop.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/render/graphics.h"
#include "runtime/render/renderer.h"
#include "runtime/ui/canvas.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/hero_camera.h"
#include "stage/object_creator.h"
#include "stage/terrain_areas.h"
#include "world/interaction/hero_interaction_object.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::Gameplay) {
  RT_EDITOR(_HeroCamera, _MoveToPointEffect);
}

namespace rpg {

using gameobject::GameItemObject;
using rt::Vec3;
using vald::engine::TransformHelper;

void Gameplay::Error(std::string_view function, std::string_view text) {
  vald::LOG::ErrorF("Gameplay.{0}: {1}", function, text);
}

TerrainAreas* Gameplay::terrainAreas() {
  return TerrainAreas::current().get();
}

HeroCamera* Gameplay::heroCamera() const {
  return m_heroCamera.get();
}

// --- its life

void Gameplay::Init(LevelBase& level, rt::Canvas& worldCanvas) {
  m_level = &level;
  TerrainAreas::current() = level.terrainAreas();
  InitMusic();
  m_heroCamera = rt::World::current().Copy(*_HeroCamera);
  InitHeroes();
  touchControlledHero = GetHeroControlledByTouch();
  worldCanvas._Camera = &m_heroCamera->camera();
  lightManager().Reinit();
  SetWorldCanvas(worldCanvas);
  ProcessGameActions();
  game::GameEvents::Subscribe<&Gameplay::OnLooseItem, &Gameplay::OnDropEvent, &Gameplay::OnAdded<ev::M2A_GameItemAdded>,
                              &Gameplay::OnAdded<ev::S2S_GameItemAdded>, &Gameplay::OnGameItemDeleted, &Gameplay::OnDig,
                              &Gameplay::OnPlayMusic, &Gameplay::OnPlayCutscene>(this);
  ClientEvents::Subscribe("Gameplay", {"doAction"});
  gameobject::RepeatForLateGuests(this, [this] {
    if (!m_storyMusic.empty()) game::TQEvents::SendM2A_PlayMusic({}, m_storyMusic);
  });
}

void Gameplay::OnDestroy() {
  MusicManager::SetAtEndCallback({}, 0);
  TerrainAreas::current() = nullptr;
}

void Gameplay::Pause(bool pause) {
  if (std::exchange(m_paused, pause) != pause) rt::Clock::current().timeScale = pause ? 0 : 1;
}

// --- its frame

void Gameplay::ManualUpdate(float dt) {
  if (std::exchange(m_onUI, App::onUI()) != m_onUI && m_onUI == OnUIType::None) m_heroCamera->UpdateEffects();
  m_pointer.FollowHeldTouch();
  // Also during a dialogue: a guest may throw something out of his backpack meanwhile, and leave before its end.
  m_flyingItems.TakeNewDrops(*this);
  if (m_paused) {
    UpdateCamera(vald::GameTime::realDeltaTime());
    UpdateLights();
    for (HeroData& hd : m_localHeroes) ProcessLocalHero(dt, hd);
    return;
  }

  ProcessGameActions();
  m_flyingItems.Update(dt);
  ProcessUpdatables(dt);
  for (ObjectHighlighter& highlighter : m_highlighters) highlighter.Update();
  std::erase_if(m_highlighters, [](const ObjectHighlighter& highlighter) { return highlighter.complete(); });
  ClientEvents::PopEvents("Gameplay", "doAction", [this](const rt::Value& data) {
    rt::Ref<rt::Object> owner;
    data.To(owner);
    if (touchedHero()) touchedHero()->DoAction(dynamic_cast<gameobject::HeroInteractionObject*>(owner.get()));
  });
  for (HeroData& hd : m_localHeroes) ProcessLocalHero(dt, hd);
  if (App::isCouch()) BringIdleFriendsAlong(dt);

  UpdateListener();
  UpdateCamera(dt);
  UpdateLights();
  UpdateOccluders();
  if (App::isCoop() && App::coop()) SeparateOverlappingHeroes();
}

void Gameplay::UpdateListener() const {
  Vec3 sum;
  float count = 0;
  for (const HeroData& hd : m_localHeroes)
    if (hd.valid() && hd.hero->alive()) sum += hd.transform->position(), ++count;
  if (count > 0) Sound::SetListenerPos(sum / count + rt::kUp, {});
}

void Gameplay::UpdateCamera(float dt) {
  m_cameraTargetsPos.clear();
  for (const HeroData& hd : m_localHeroes)
    if (hd.valid() && hd.hero->alive() && !hd.hero->fall()) m_cameraTargetsPos.push_back(hd.transform->position());
  m_heroCamera->ManualUpdate(m_cameraTargetsPos, dt);
}

void Gameplay::UpdateLights() {
  lightManager().ManualUpdate(m_overrideLightsPoint ? m_overrideLightsPoint->position() : m_heroCamera->lightsPoint());
}

void Gameplay::UpdateOccluders() {
  const Vec3 eye = m_heroCamera->position();
  std::array<rt::Vec4, 4> places{};
  m_heroRays.clear();
  for (const HeroData& hd : m_localHeroes) {
    if (!hd.valid()) continue;
    const Vec3 hero = hd.transform->position();
    m_heroRays.push_back({hero + (eye - hero).Normalized(), eye});
    places[std::size_t(&hd - m_localHeroes.data()) % places.size()] = {hero.x, hero.y, hero.z, 1};
  }
  Shaders::SetHeroPlaces(places);
  m_heroTransparentManager.Update(m_heroRays);
}

// If two heroes stand inside each other and can't walk through each other, lifts the one whose player joined later.
void Gameplay::SeparateOverlappingHeroes() {
  const HeroData* own = firstHero();
  if (!own || !own->valid()) return;
  const Vec3 here = own->transform->position();
  for (const auto& hero : App::game()->heroes()) {
    if (hero->instanceID() == App::game()->firstHeroID()) continue;
    const Coop::IPlayer* player = App::coop()->GetPlayer(hero->instanceID());
    if (!player || App::coop()->player().coopID < player->coopID) continue;
    const auto* partner = GameItemObject::GetByLOID<gameobject::Hero>(hero->instanceID());
    if (partner && !partner->parts().body.isGivingWay() &&
        Distance(partner->transform().position(), here) <= own->hero->radius() / 2)
      return TransformHelper::SetY(own->transform, here.y + 1);
  }
}

void Gameplay::Highlight(rt::Component* obj, rt::Color color, float duration) {
  if (!obj) return;
  ObjectHighlighter& highlighter = m_highlighters.emplace_back();
  highlighter.AddHighglight(obj->object().GetAllInChildren<rt::Renderer>());
  highlighter.Highlight(color, duration);
}

void Gameplay::RenderMap(rt::Texture& texture, const rt::Bounds& bounds) {
  lightManager().SwitchOffAllLights();
  MapRender::Render(texture, bounds);
}

// --- music

void Gameplay::InitMusic() {
  const game::Game& game = *App::game();
  const auto& chapters = GlobalParams::sound().chapters;
  if (m_level->overridenGameMusic()) m_musicClips = {m_level->overridenGameMusic()};
  else if (auto chapter = std::size_t(game.currentLocationChapterIndex()); chapter < chapters.size()) {
    const GlobalParams::Sound::Music& music = chapters[chapter];
    m_musicClips = game.currentLocationDungeon()    ? music.dungeonMusic
                   : game.currentLocationInterior() ? music.interiorMusic
                                                    : music.gameMusic;
    std::erase_if(m_musicClips, [](const rt::Ref<rt::AudioClip>& clip) { return !clip; });
  }
  MusicManager::SetAtEndCallback([this] { PlayNextMusic(); }, 1);
  PlayNextMusic();
}

void Gameplay::PlayNextMusic() {
  if (m_musicClips.empty()) return;
  int index = vald::math::Random::Default.Next(int(m_musicClips.size()));
  MusicManager::PlayMusic(m_musicClips[std::size_t(index)].get(), 1, 1, false);
}

void Gameplay::OnPlayMusic(const ev::M2A_PlayMusic& e) {
  const std::string music = e.data() == "#default" ? "" : e.data();
  // already playing: the event was repeated for a late joiner
  if (std::exchange(m_storyMusic, music) == music && !music.empty()) return;
  if (music.empty()) PlayNextMusic();
  else MusicManager::PlayMusic(music, 1, 1, true);
}

// --- objects that are added and removed

template <class Added>
void Gameplay::OnAdded(const Added& e) {
  OnGameItemAdded(e.data());
}

void Gameplay::OnGameItemAdded(const game::TQEvents::GameItemAddedParams& p) {
  using Type = gameitem::GameItem::Type;
  if (GameItemObject::GetByLOID(p.loid) || !App::game()->onLocation()) return;
  location::ILocationObject* object = App::game()->location()->GetObject(p.loid);
  if (!object) return;
  const std::shared_ptr<gameitem::GameItem> item = object->gameItem();
  game::Transformation place(p.position, p.rotation());
  rt::SceneObject* made = item->InstantiateGIObject(p.loid, &place, true);
  if (!made) return;
  // Not heroes: a revived one comes with a light, and one who joins appears only when his player is ready.
  if (auto* gio = made->Get<GameItemObject>(); gio && gio->hasInkCloud() && !p.hero) ObjectCreator::CoverWithInk(*made);

  if (Type type = item->gameItemType(); type == Type::Weapon || type == Type::Hat || type == Type::Shield)
    TransformHelper::SetY(&made->transform(), 1000);
  else if (auto* hero = p.hero ? made->Get<gameobject::Hero>() : nullptr) OnHeroAdded(*hero);
  else if (m_level->AddNavmeshSources(made->GetAllInChildren<NavMeshSource>())) m_level->UpdateNavMeshAsync();
}

void Gameplay::OnGameItemDeleted(const ev::M2A_GameItemDeleted& e) {
  if (auto* gio = GameItemObject::GetByLOID(e.receiver())) {
    gio->Activate(false);  // in a cloud of ink, if it has one
    rt::World::current().DestroyImmediate(&gio->object());
  }
  GameObjectNavMeshAreaMask::Remove(e.receiver());
}

// Limits the number of pits. A pit fills by itself after a minute, and no party digs so many in that time: more would
// only cost performance.
void Gameplay::OnDig(const ev::A2A_Dig& e) {
  constexpr std::size_t kMaxPits = 200;
  std::erase_if(m_pits, [](auto& pit) { return !pit; });
  if (m_pits.size() < kMaxPits) m_pits.emplace_back(ObjectCreator::CreatePit(e.data().asVector()));
}

void Gameplay::OnPlayCutscene(const ev::M2A_PlayCutscene&) {
  rt::Graphics::Dissolve();
  m_heroCamera->camera().SetEnabled(false);
  // Hides the signs over heads, which would freeze on the screen.
  for (rt::Canvas* signs : rt::World::current().All<rt::Canvas>())
    if (signs->_Camera == &m_heroCamera->camera()) signs->object().SetActive(false);
}

void Gameplay::OnDropEvent(const ev::S2S_ItemDropped& e) {
  m_flyingItems.OnDropEvent(e.receiver(), e.data());
}

void Gameplay::OnLooseItem(const ev::A2A_ItemLoosed& e) {
  if (HeroData* hd = GetHeroData(e.receiver()); hd && hd->valid())
    m_flyingItems.OnLooseItem(hd->transform->position(), e.data());
}

}  // namespace rpg
