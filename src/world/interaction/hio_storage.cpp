#include "world/interaction/hio_storage.h"

#include "engine/effects/auto_effect.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/game.h"
#include "shell/app.h"
#include "shell/client_events.h"

RT_DESCRIBE_NESTED(rpg::gameobject::HIO_Storage, Upgrade) {
  RT_EDITOR(_Object, _OpenActions, _CloseActions);
}

RT_DESCRIBE(rpg::gameobject::HIO_Storage) {
  RT_EDITOR(_Upgrades, _UpgradeAutoEffect);
  RT_CALL(OnAnimationEvent);
}

namespace rpg::gameobject {

constexpr std::string_view kUpgradeParameter = gameitem::Hero::CAMPCHEST_UPGRADE_PARAMETER_NAME;
constexpr std::string_view kClosedEvent = "storage_closed";

void HIO_Storage::Init() {
  HeroInteractionObject::Init();
  if (_Upgrades.empty()) LogMistake("it has no upgrades");
  for (const Upgrade& upgrade : _Upgrades)
    if (upgrade._Object) upgrade._Object->SetActive(false);
  UpdateObject(false);
  ClientEvents::Subscribe(loid(), {kClosedEvent});
  game::GameEvents::Subscribe<&HIO_Storage::OnItemUpgraded>(this);
}

// --- Growing

void HIO_Storage::UpdateObject(bool upgrade) {
  if (_Upgrades.empty()) return;
  auto hero = App::game()->firstHero();
  int index = hero ? hero->GetUpgradeIndex(kUpgradeParameter) : 0;
  const Upgrade* wanted = &_Upgrades[std::size_t(std::clamp(index, 0, int(_Upgrades.size()) - 1))];
  if (wanted == m_currentUpgrade) return;

  if (m_currentUpgrade && m_currentUpgrade->_Object) m_currentUpgrade->_Object->SetActive(false);
  if (wanted->_Object) wanted->_Object->SetActive(true);
  m_currentUpgrade = wanted;
  if (upgrade) AutoEffect::Create(_UpgradeAutoEffect, &transform());
}

void HIO_Storage::OnItemUpgraded(const ev::A2A_ItemUpgraded& e) {
  const std::string& heroID = App::game()->firstHeroID();
  if (e.receiver() == heroID && e->entityID == heroID && e->parameterID == kUpgradeParameter) UpdateObject(true);
}

// --- Opening and closing

void HIO_Storage::OnInteraction(std::string_view actorID) {
  if (!TakeRequest(actorID)) return;
  m_actorID = actorID;
  if (m_currentUpgrade) m_currentUpgrade->_OpenActions.Invoke();
}

void HIO_Storage::OnAnimationEvent(std::string_view name) {
  if (name != "open_ui") return;
  ClientEvents::PopEvents(loid(), kClosedEvent,
                          [](const rt::Value&) {});  // drops old events, which came from another chest
  ClientEvents::SendEvent("open_storage", m_actorID);
  m_open = true;
}

void HIO_Storage::OnUpdate() {
  if (m_open) ClientEvents::PopEvents(loid(), kClosedEvent, [this](const rt::Value& data) { OnUIClosed(data); });
}

void HIO_Storage::OnUIClosed(const rt::Value& /*data*/) {
  if (m_currentUpgrade) m_currentUpgrade->_CloseActions.Invoke();
  m_open = false;
}

}  // namespace rpg::gameobject
