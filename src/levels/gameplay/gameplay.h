#pragma once

#include "game/events/tq_event_records.h"
#include "levels/gameplay/flying_items.h"
#include "levels/gameplay/hero_pointer.h"
#include "levels/gameplay/hero_transparent_objects_manager.h"
#include "shell/on_ui_type.h"
#include "stage/gameplay_base.h"
#include "stage/lights/object_highlighter.h"

namespace rpg::ev {
struct A2A_Dig;
struct A2A_ItemLoosed;
struct M2A_GameItemDeleted;
struct M2A_PlayCutscene;
struct M2A_PlayMusic;
struct S2S_ItemDropped;
}  // namespace rpg::ev

class AutoEffect;
namespace rt {
class AudioClip;
class Texture;
}  // namespace rt

namespace rpg {

class HeroCamera;
class IInputActions;
class LevelBase;
class TerrainAreas;
namespace gameobject {
class Hero;
}
namespace ui {
class ProgressBar;
}

// Runs a level once it is ready. In each frame it is updated before the HUD and before the steps of the game model:
//
//   game actions -> flying items -> highlights -> each local hero: input, update -> ears, camera, lights, fading
//   scenery
class Gameplay : public GameplayBase {
  RT_CLASS(Gameplay, GameplayBase)
 public:
  static constexpr rt::Vec3 HIDE_TARGET_POINT{0, 10000, 0};

  // A hero that is played on this device. This record outlives the hero's scene object, which is created anew when the
  // hero is revived.
  struct HeroData {
    std::string heroID;
    rt::Ref<gameobject::Hero> hero;
    rt::Ref<rt::Transform> transform;
    rt::Ref<rt::Transform> targetSign;  // the sign over the hero's target
    rt::Ref<ui::ProgressBar> targetHeathBar;
    IInputActions* input = nullptr;
    double idleSeconds = 0;                        // since the player used a device; pauses and dialogues don't count
    bool onMove = false;                           // the stick was off centre in the last frame
    bool touchAction = false, touchBlock = false;  // the HUD's button for the action is held

    bool valid() const { return bool(transform); }
    void Reset(gameobject::Hero& h, IInputActions* input);
    void SetTargetSign(rt::Transform* sign, ui::ProgressBar* bar);
  };

  rt::Ref<HeroCamera> _HeroCamera;         // a template
  rt::Ref<AutoEffect> _MoveToPointEffect;  // an effect where a touch or a click sends the hero

  // --- the level (gameplay.cpp)
  void Init(LevelBase& level, rt::Canvas& worldCanvas);
  void ManualUpdate(float dt);
  void Pause(bool pause);  // stops the time
  void OnDestroy() override;

  static TerrainAreas* terrainAreas();  // the swamp map of the running level; may be null
  HeroCamera* heroCamera() const;
  void UpdateCamera(float dt);
  // The lights nearest to this point are lit; null: those nearest to the camera's lightsPoint().
  void OverrideLightsPoint(const rt::Ref<rt::Transform>& point) { m_overrideLightsPoint = point; }
  void PlayNextMusic();                                                 // the location's own
  void Highlight(rt::Component* obj, rt::Color color, float duration);  // all renderers from `obj` down
  void RenderMap(rt::Texture& texture, const rt::Bounds& bounds);
  void SetOverloadBackpack(int overload) { m_backpackOverload = overload; }
  int GetAndClearBackpackOverload() { return std::exchange(m_backpackOverload, 0); }

  // --- its heroes (gameplay_heroes.cpp), in the order of their players
  std::span<const HeroData> localHeroes() const { return m_localHeroes; }
  HeroData* firstHero() { return m_localHeroes.empty() ? nullptr : &m_localHeroes.front(); }
  HeroData* GetHeroData(std::string_view heroID);
  HeroData* GetHeroControlledByTouch();
  HeroData* touchControlledHero = nullptr;  // the hero who is controlled by touch or mouse; may be null

  void UseSkill(int skillSlotIndex, std::string_view heroID);
  void UseQuickPanelItem(int quickSlotIndex, std::string_view heroID);

  // --- the HUD's buttons and touches, for the touch-controlled hero
  gameobject::Hero* touchedHero() const;  // may be null
  void OnAction(bool on);
  void Block(bool on);
  void Dig();
  void OnJoystick(rt::Vec2 axis);
  void ProcessTouch(const vald::ui::Touch& t) { m_pointer.Process(t); }
  bool GetTouchPoint(rt::Vec2 touchPos, rt::Vec3 planePoint,
                     rt::Vec3& point) const;  // on the horizontal plane through planePoint
  bool isJoystickTouched() const { return m_newJoystickValue; }

 private:
  static void Error(std::string_view function, std::string_view text);

  // gameplay.cpp
  void InitMusic();
  void UpdateListener() const;
  void UpdateLights();
  void UpdateOccluders();
  void SeparateOverlappingHeroes();
  void OnGameItemAdded(const game::TQEvents::GameItemAddedParams& p);
  template <class Added>
  void OnAdded(const Added& e);
  void OnGameItemDeleted(const ev::M2A_GameItemDeleted& e);
  void OnDig(const ev::A2A_Dig& e);
  void OnPlayMusic(const ev::M2A_PlayMusic& e);
  void OnPlayCutscene(const ev::M2A_PlayCutscene& e);
  void OnDropEvent(const ev::S2S_ItemDropped& e);
  void OnLooseItem(const ev::A2A_ItemLoosed& e);

  // gameplay_heroes.cpp
  void InitHeroes();
  void OnHeroAdded(gameobject::Hero& hero);
  void ProcessLocalHero(float dt, HeroData& hd);
  void ProcessInput(HeroData& hd);
  void BringIdleFriendsAlong(float dt);

  rt::Ref<LevelBase> m_level;
  rt::Ref<HeroCamera> m_heroCamera;
  std::vector<HeroData> m_localHeroes;  // all created in Init: pointers to them stay valid
  std::string m_storyMusic;             // played by the story, instead of the location's own; or empty
  bool m_paused = false;
  OnUIType m_onUI = OnUIType::None;

  HeroPointer m_pointer{*this};
  float m_secondsAtEdge = 0;  // seconds for which a hero has run against the edge of the camera's view
  bool m_newJoystickValue = false;
  rt::Vec2 m_joystickAxis;

  FlyingItems m_flyingItems;
  std::vector<rt::Ref<rt::SceneObject>> m_pits;
  std::vector<ObjectHighlighter> m_highlighters;
  HeroTransparentObjectsManager m_heroTransparentManager;
  std::vector<rt::Ref<rt::AudioClip>> m_musicClips;
  rt::Ref<rt::Transform> m_overrideLightsPoint;
  int m_backpackOverload = 0;

  // Scratch buffers, refilled in every frame
  std::vector<rt::Vec3> m_cameraTargetsPos;
  std::vector<HeroTransparentObjectsManager::Segment> m_heroRays;
};

}  // namespace rpg
