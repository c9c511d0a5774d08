#include "ui/worldmap/map_level.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "game/identifiers.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "stage/scene_uid.h"
#include "ui/worldmap/map_road.h"

RT_DESCRIBE(rpg::MapLevel) {
  RT_EDITOR(_LevelID, _LevelName, _Button, _NotSelectable, _CompleteToPassOn, _CompletedLevelExitRoadPoint, _Hole,
            _ShowObjects, _HideObjects, _NotAvailableObject, _OpenEffect, _TargetEffect);
  RT_CALL(LoadLevel);
}

namespace rpg {

void MapLevel::OnCreate() {
  SetLevelID(_LevelID);
  if (_NotSelectable) SetNotSelectable();
  Show(false);
  if (auto* id = Get<SceneUID>()) m_uid = id->sceneUID();
}

rt::SceneObject* MapLevel::mapObject() const {
  return _Button ? &_Button->object() : nullptr;
}

void MapLevel::Init(PressHandler loadLevel, bool interactable) {
  m_loadLevel = std::move(loadLevel);
  if (!interactable) SetNotSelectable();
  rpg::Show(_NotAvailableObject, false);
}

void MapLevel::InitDummy() {
  SetNotSelectable();
  m_uid = m_levelID = game::UniqueIDGenerator::GenerateFullID();
}

void MapLevel::SetLevelID(std::string levelID) {
  m_levelID = std::move(levelID);
  if (_LevelName) _LevelName->SetText(Localization::GetSubstitution(m_levelID));
}

void MapLevel::SetNotSelectable() {
  m_notSelectable = true;
  if (!_Button) return;
  _Button->_Links.mode = rt::Links::Mode::None;
  for (rt::Image* image : mapObject()->GetAllInChildren<rt::Image>()) image->_TakesPointer = false;
}

void MapLevel::Show(bool show) {
  rpg::Show(_Button, show);
  rpg::Show(_ShowObjects, show);
  rpg::Show(_HideObjects, !show);
}

void MapLevel::Select() {
  if (_Button) _Button->Select();
}

void MapLevel::ShowOpenEffect() {
  rpg::Show(_OpenEffect, true);
}

void MapLevel::ShowTargetEffect() {
  rpg::Show(_TargetEffect, true);
}

void MapLevel::LoadLevel() {
  if (m_loadLevel) m_loadLevel(m_levelID);
}

}  // namespace rpg
