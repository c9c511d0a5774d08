#pragma once

#include <functional>
#include <string>

#include "runtime/scene/component.h"
#include "shell/saves/saves.h"

namespace rt {
class Button;
class Image;
class Text;
class Texture;
}  // namespace rt

namespace rpg::ui {

struct GameSave;

// An entry in a list of save slots, UI/Menus/GameSlot: a save, or an action such as "New game".
class GameSlot : public rt::Component {
  RT_CLASS(GameSlot, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::Button> _Button;
  rt::Ref<rt::Image> _Icon, _GameSaveIcon;

  // Called on the template: adds a copy of it to the end of a list.
  GameSlot& CopyTo(rt::Transform& list, std::string name) const;
  GameSlot& CopyTo(rt::Transform& list, const GameSave& save, std::string text, std::function<void()> onClick) const;
  void Remove();  // at once; also links the neighbours of the entry to each other

  void Init(std::string text, std::function<void()> onClick);
  void SetIcon(rt::Texture* icon);
  int saveIndex() const { return m_saveIndex; }  // -1: the entry is no save
  const std::optional<App::GameSaveInfo>& saveInfo() const { return m_saveInfo; }
  bool hasGameSave() const { return m_hasGameSave; }

  void UI_OnButton();

 private:
  std::function<void()> m_onSlotClick;
  int m_saveIndex = -1;
  std::optional<App::GameSaveInfo> m_saveInfo;
  bool m_hasGameSave = false;
};

}  // namespace rpg::ui
