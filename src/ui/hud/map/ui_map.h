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

// The map of the location: its picture from above, as far as the party has seen it, with marks on what matters. The
// longer side of the level fills the picture, and the other is centred.
class UIMap : public HudWindow {
  RT_CLASS(UIMap, HudWindow)
  using Mark = rt::Ref<rt::Rect>;

 public:
  rt::Ref<rt::Image> _Map;   // its material takes the fog as "_MaskTex"
  rt::Ref<rt::Image> _Mask;  // shows the fog itself
  rt::Ref<rt::Text> _LevelName;
  Mark _HeroMarker;
  std::vector<Mark> _HeroCoopMarkers;
  rt::Ref<rt::Image> _You;  // in the legend
  // Copied for each object, next to themselves. Their parents are as large as the picture.
  Mark _TreasureMarker, _NPCMarker, _NPCNewQuestMarker, _TaskMarker, _ExitMarker, _DungeonMarker, _DoorMarker;
  Mark _KeyMarker, _ChestMarker, _TorchMarker, _UsedTorchMarker;

  const TrackedTasks* tasks = nullptr;  // the stars stand where their arrow leads

  UIMap();
  ~UIMap() override;
  void Init(std::function<void(rt::Texture&)> renderMapTexture, std::function<void()> updateFogOfWar, LevelBase& level,
            rt::Texture* fogOfWarTexture);
  void ManualUpdate(float dt) override;
  void UpdateMarks();  // of things and people

  rt::Vec2 GetMapPos(rt::Vec3 position) const;    // from the middle of the picture
  rt::Vec3 GetWorldPos(rt::Vec2 position) const;  // and back, to the level's lowest height

 private:
  using Thing = const location::LocationObject;
  using Condition = std::function<bool(Thing& object)>;

  struct Marker {
    rt::Ref<Thing> lo;
    Mark marker;
    Condition wanted;
    rt::Vec3 position;                    // where its object was when it was made
    rt::Ref<questsystem::TaskNode> task;  // it marks where that is to be done
    bool torch = false;                   // larger while it is the one at which the party would wake up
    bool secret = true;                   // until the room of the dungeon that it lies in has been visited

    void PutOn(Thing* object);  // or on none
  };

  void OnOpenWindow() override;
  void AfterCloseWindow() override;
  void Init(LevelBase& level);
  void AddMarkers(Thing& object);
  void AddTaskMarkers();
  void AddNPC(gameobject::HIO_NPC& npc);
  bool HasNews(Thing& thing) const;
  Marker& CreateMarker(const Mark& original, Thing* object, Condition wanted);
  void UpdateMap();
  void UpdateHeroes();
  bool Visited(rt::Vec3 position) const;
  float side() const;  // of the square that the picture shows
  void SetPos(rt::Rect& marker, rt::Vec3 position) const;

  rt::Bounds m_levelBounds;
  rt::Ref<Level_Dungeon> m_dungeonLevel;
  std::function<void(rt::Texture&)> m_renderMap;
  std::function<void()> m_updateFogOfWar;
  std::unique_ptr<rt::Texture> m_texture;
  std::unique_ptr<rt::Material> m_material;

  std::vector<Marker> m_markers;
  std::vector<rt::Ref<gameobject::HIO_NPC>> m_npcs;  // that have their markers
  bool m_initialized = false;
};

}  // namespace rpg::ui
