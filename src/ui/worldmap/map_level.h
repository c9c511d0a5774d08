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

  std::string _LevelID;  // empty for a treasure marker: set when the treasure is found
  rt::Ref<rt::Text> _LevelName;
  rt::Ref<rt::Button> _Button;
  bool _NotSelectable = false;
  bool _CompleteToPassOn = false;                      // not used by the game
  rt::Ref<MapRoadPoint> _CompletedLevelExitRoadPoint;  // where the figure stands after the level has been completed
  rt::Ref<rt::Texture> _Hole;  // the texture that clears the darkness around it, where its alpha is 0
  rt::Ref<rt::SceneObject> _ShowObjects, _HideObjects, _NotAvailableObject, _OpenEffect, _TargetEffect;

  rt::Ref<MapRoad> road;  // only for treasure markers; set by Level_Map::GetRoadLevels

  const std::string& levelID() const { return m_levelID; }
  const std::string& uid() const { return m_uid; }  // the marker's id, the same on all peers
  bool notSelectable() const { return m_notSelectable; }
  bool completeToPassOn() const { return false; }  // no level blocks a road
  rt::SceneObject* mapObject() const;              // the button's object

  void Init(PressHandler loadLevel, bool interactable);
  void InitDummy();  // for a stop on a road without a visible marker
  void SetLevelID(std::string levelID);
  void SetNotSelectable();
  void Show(bool show);
  void SetOpen() { Show(true); }
  void Select();
  void ShowOpenEffect();
  void ShowTargetEffect();
  bool IsLevel(const rt::SceneObject* object) const { return object && object == mapObject(); }

  void LoadLevel();  // called by the marker's button

  void OnCreate() override;

 private:
  std::string m_levelID, m_uid;
  bool m_notSelectable = false;
  PressHandler m_loadLevel;
};

}  // namespace rpg
