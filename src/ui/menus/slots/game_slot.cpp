#include "ui/menus/slots/game_slot.h"

#include "engine/object_helper.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "ui/framework/navigation_builder.h"
#include "ui/menus/slots/game_saves.h"

RT_DESCRIBE(rpg::ui::GameSlot) {
  RT_EDITOR(_Text, _Button, _Icon, _GameSaveIcon);
  RT_CALL(UI_OnButton);
}

namespace rpg::ui {

GameSlot& GameSlot::CopyTo(rt::Transform& list, std::string name) const {
  GameSlot& entry = *rt::World::current().Copy(*this, &list);
  entry.object().SetName(std::move(name));
  return entry;
}

GameSlot& GameSlot::CopyTo(rt::Transform& list, const GameSave& save, std::string text,
                           std::function<void()> onClick) const {
  GameSlot& entry = CopyTo(list, fmt::format("Slot{}", save.index));
  entry.Init(std::move(text), std::move(onClick));
  entry.SetIcon(save.heroIcon.get());
  entry._GameSaveIcon->object().SetActive(save.hasGameSave);
  entry.m_saveIndex = save.index;
  entry.m_saveInfo = save.info;
  entry.m_hasGameSave = save.hasGameSave;
  return entry;
}

void GameSlot::Remove() {
  NavigationBuilder::FixNavigationOnDelete(_Button);
  vald::engine::ObjectHelper::DestroyImmediate(this);
}

void GameSlot::Init(std::string text, std::function<void()> onClick) {
  _Text->SetText(std::move(text));
  m_onSlotClick = std::move(onClick);
}

void GameSlot::SetIcon(rt::Texture* icon) {
  _Icon->_Texture = icon;
}

void GameSlot::UI_OnButton() {
  if (auto click = m_onSlotClick) click();
}

}  // namespace rpg::ui
