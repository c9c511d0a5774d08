#pragma once

#include <functional>
#include <memory>

#include "ui/hud/hud_window.h"

namespace rt {
class Image;
class Material;
class Rect;
class Text;
class Texture;
}  // namespace rt

namespace rpg {
class LevelBase;
class Level_Dungeon;
namespace gameobject {
class HIO_NPC;
}
namespace location {
class LocationObject;
}
namespace questsystem {
class TaskNode;
}
}  // namespace rpg

namespace rpg::ui {

class TrackedTasks;

// The map of the location: a picture from above, covered by the fog of war, with markers for what matters. The level's
// longer side fills the picture, and the shorter one is centred.
class UIMap : public HudWindow {
  RT_CLASS(UIMap, HudWindow)
  using Mark = rt::Ref<rt::Rect>;

 public:
  rt::Ref<rt::Image> _Map;   // the image's material gets the fog of war as "_MaskTex"
  rt::Ref<rt::Image> _Mask;  // shows the fog of war itself
  rt::Ref<rt::Text> _LevelName;
  Mark _HeroMarker;
  std::vector<Mark> _HeroCoopMarkers;
  rt::Ref<rt::Image> _You;  // in the legend
  // Templates, copied next to themselves for each object. Their parents have the size of the picture.
  Mark _TreasureMarker, _NPCMarker, _NPCNewQuestMarker, _TaskMarker, _ExitMarker, _DungeonMarker, _DoorMarker;
  Mark _KeyMarker, _ChestMarker, _TorchMarker, _UsedTorchMarker;

  const TrackedTasks* tasks = nullptr;  // the tasks to mark: each marker is where the arrow of that task would point

  UIMap();
  ~UIMap() override;
  void Init(std::function<void(rt::Texture&)> renderMapTexture, std::function<void()> updateFogOfWar, LevelBase& level,
            rt::Texture* fogOfWarTexture);
  void ManualUpdate(float dt) override;
  void UpdateMarks();  // all except those of the heroes

  rt::Vec2 GetMapPos(rt::Vec3 position) const;  // relative to the picture's centre
  // From a position on the map to one in the world, at the level's lowest height.
  rt::Vec3 GetWorldPos(rt::Vec2 position) const;

 private:
  using Thing = const location::LocationObject;
  using Condition = std::function<bool(Thing& object)>;

  struct Marker {
    rt::Ref<Thing> lo;
    Mark marker;
    Condition isShown;
    rt::Vec3 position;                    // where the object was when it got the marker
    rt::Ref<questsystem::TaskNode> task;  // for a task's marker, which follows the task's goal
    bool torch = false;                   // drawn larger at the torch where the party would respawn
    bool secret = true;                   // hidden until the dungeon's room around it has been visited

    void AttachTo(Thing* object);  // null: on no object
  };

  void OnOpenWindow() override;
  void AfterCloseWindow() override;
  void Init(LevelBase& level);
  void AddMarkers(Thing& object);
  void AddTaskMarkers();
  void AddNPC(gameobject::HIO_NPC& npc);
  bool HasQuestSign(Thing& thing) const;
  Marker& CreateMarker(const Mark& original, Thing* object, Condition isShown);
  void UpdateMap();
  void UpdateHeroes();
  bool Visited(rt::Vec3 position) const;
  float side() const;  // the side length of the square that the picture shows, in world units
  void SetPos(rt::Rect& marker, rt::Vec3 position) const;

  rt::Bounds m_levelBounds;
  rt::Ref<Level_Dungeon> m_dungeonLevel;
  std::function<void(rt::Texture&)> m_renderMap;
  std::function<void()> m_updateFogOfWar;
  std::unique_ptr<rt::Texture> m_texture;
  std::unique_ptr<rt::Material> m_material;

  std::vector<Marker> m_markers;
  std::vector<rt::Ref<gameobject::HIO_NPC>> m_npcs;  // characters that have markers already
  bool m_initialized = false;
};

}  // namespace rpg::ui
