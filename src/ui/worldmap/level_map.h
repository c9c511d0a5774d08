#pragma once

#include "levels/level_base.h"

namespace rt {
class BoxCollider;
class Camera;
class Canvas;
class Image;
class MeshCollider;
class ScrollView;
}  // namespace rt

namespace rpg {

class MapLevel;
class MapRoad;
class MapRoadLevels;
namespace ui {
class HUDMap;
}

// The root of the scene "level_map". It holds the objects that the screen ui::Map works with.
class Level_Map : public SceneEditorLoader {
  RT_CLASS(Level_Map, SceneEditorLoader)
 public:
  std::vector<rt::Ref<rt::SceneObject>> _Levels;  // the markers are below these
  rt::Ref<rt::SceneObject> _Roads;
  rt::Ref<MapRoadLevels> _RoadLevels;
  rt::Ref<rt::SceneObject> _Hero, _Ship;
  rt::Ref<rt::Image> _HeroImage;

  rt::Ref<rt::ScrollView> _MapScrollRect;
  rt::Ref<rt::Camera> _Camera;
  rt::Ref<ui::HUDMap> _MapHUD;

  rt::Ref<rt::MeshCollider> _MapCollider;  // a ray to it gives a marker's texture coordinates in the darkness
  rt::Ref<rt::Image> _Darkness, _DarknessOut;
  std::vector<rt::Ref<rt::Image>> _MapPlanes;  // the materials of these images have the splat maps

  // Not used by the game.
  rt::Ref<rt::BoxCollider> _CameraBounds;
  rt::Vec2 _MapCoeff;
  rt::Ref<rt::Canvas> _WorldCanvas;

  bool ready = false;  // the loading screen stays until this is true

  void Init();
  const std::vector<rt::Ref<MapLevel>>& levels() const { return m_levels; }
  std::vector<MapRoad*> GetRoads() const;        // the active ones whose two markers exist
  std::vector<MapLevel*> GetRoadLevels() const;  // the treasure markers on these roads; sets MapLevel::road on each

 private:
  std::vector<rt::Ref<MapLevel>> m_levels;
};

}  // namespace rpg
