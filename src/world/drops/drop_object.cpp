#include "world/drops/drop_object.h"

#include "engine/effects/auto_effect.h"
#include "engine/object_helper.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/location/markers.h"
#include "runtime/physics/collider.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "runtime/ui/text.h"

RT_DESCRIBE(rpg::gameobject::DropObject) {
  RT_EDITOR(_DropItemID, _ShowPickedItem, _IconRenderer, _PickEffect, _PickTrigger, _AmountText, _UIPoint);
}

RT_DESCRIBE(rpg::gameobject::ResourceObject) {}

namespace rpg::gameobject {

// On the picker's own peer the drop disappears at once; on the others when the master has confirmed the pick-up.
template <class Picked>
void DropObject::OnItemPicked(const Picked& e) {
  if (e.data() != loid()) return;
  AutoEffect::Create(_PickEffect, &transform());
  vald::engine::ObjectHelper::DestroyImmediate(this);
}

void DropObject::Init() {
  m_pickable = true;
  if (location::Drop* drop = behavior() ? behavior()->asDrop() : nullptr)
    SetDrop(drop->dropItem.get(), drop->dropAmount);
  game::GameEvents::Subscribe<&DropObject::OnItemPicked<ev::M2A_ItemPicked>,
                              &DropObject::OnItemPicked<ev::S2S_ItemPicked>>(this);
}

void DropObject::SetDrop(const gameitem::GameItem* item, int amount) {
  if (!item) return;
  if (auto* picture = dynamic_cast<rt::SpriteRenderer*>(_IconRenderer.get())) picture->_Sprite = item->LoadIcon();
  else if (_IconRenderer) _IconRenderer->material()->SetMainTexture(item->LoadIconTexture());

  if (!_AmountText || !_UIPoint) return;
  _AmountText->SetText(std::to_string(amount));
  _AmountText->object().SetActive(amount > 1);
  if (amount > 1 && !ui()) AttachUI(&_AmountText->object(), _UIPoint.get(), 0);
  ShowUI(amount > 1);
}

void DropObject::SetPickable(bool pickable) {
  m_pickable = pickable;
  if (_PickTrigger) _PickTrigger->SetEnabled(pickable);
}

void DropObject::OnUpdate() {
  UpdateUIPosition();
  if (m_pickable) WatchThrower();
}

// Once the hero who has thrown this item out has walked away from it, he can pick it up like any other drop.
void DropObject::WatchThrower() {
  constexpr float kAway = 4;  // metres; a hero throws things out no further than 2.4
  location::Drop* drop = behavior() ? behavior()->asDrop() : nullptr;
  const GameItemObject* thrower = drop && !drop->thrownBy.empty() ? GetByLOID(drop->thrownBy) : nullptr;
  if (thrower && Distance(thrower->transform().position(), transform().position()) > kAway) drop->thrownBy.clear();
}

}  // namespace rpg::gameobject
