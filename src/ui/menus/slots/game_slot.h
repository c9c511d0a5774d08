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

// An entry of a list of slots, UI/Menus/GameSlot: a save, or something to do in its place.
class GameSlot : public rt::Component {
  RT_CLASS(GameSlot, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::Button> _Button;
  rt::Ref<rt::Image> _Icon, _GameSaveIcon;

  // Of the template: a new last entry of a list.
  GameSlot& CopyTo(rt::Transform& list, std::string name) const;
  GameSlot& CopyTo(rt::Transform& list, const GameSave& save, std::string text, std::function<void()> onClick) const;
  void Remove();  // at once; its neighbours are linked past it

  void Init(std::string text, std::function<void()> onClick);
  void SetIcon(rt::Texture* icon);
  int saveIndex() const { return m_saveIndex; }  // -1: it is no slot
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
