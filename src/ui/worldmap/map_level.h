#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {
class Button;
class Text;
class Texture;
}  // namespace rt

namespace rpg {

class MapRoad;
class MapRoadPoint;

// The marker of a location on the world map. It is hidden until the map opens it.
class MapLevel : public rt::Component {
  RT_CLASS(MapLevel, rt::Component)
 public:
  using PressHandler = std::function<void(const std::string& levelID)>;

  std::string _LevelID;  // none for a treasure's, which is named when it is found
  rt::Ref<rt::Text> _LevelName;
  rt::Ref<rt::Button> _Button;
  bool _NotSelectable = false;
  bool _CompleteToPassOn = false;                      // no rule reads it
  rt::Ref<MapRoadPoint> _CompletedLevelExitRoadPoint;  // where the party comes out once the level is completed
  rt::Ref<rt::Texture> _Hole;                          // in the darkness around it: alpha 0 clears
  rt::Ref<rt::SceneObject> _ShowObjects, _HideObjects, _NotAvailableObject, _OpenEffect, _TargetEffect;

  rt::Ref<MapRoad> road;  // of a treasure's; set by Level_Map::GetRoadLevels

  const std::string& levelID() const { return m_levelID; }
  const std::string& uid() const { return m_uid; }  // the same on all peers
  bool notSelectable() const { return m_notSelectable; }
  bool completeToPassOn() const { return false; }  // no place bars a road
  rt::SceneObject* mapObject() const;              // its button's

  void Init(PressHandler loadLevel, bool interactable);
  void InitDummy();  // for a stop on a road, where there is nothing to see
  void SetLevelID(std::string levelID);
  void SetNotSelectable();
  void Show(bool show);
  void SetOpen() { Show(true); }
  void Select();
  void ShowOpenEffect();
  void ShowTargetEffect();
  bool IsLevel(const rt::SceneObject* object) const { return object && object == mapObject(); }

  void LoadLevel();  // its button's call

  void OnCreate() override;

 private:
  std::string m_levelID, m_uid;
  bool m_notSelectable = false;
  PressHandler m_loadLevel;
};

}  // namespace rpg
