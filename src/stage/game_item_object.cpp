#include "stage/game_item_object.h"

#include "engine/object_helper.h"
#include "foundation/log.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "net/coop.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/gameplay_base.h"
#include "stage/object_creator.h"
#include "stage/scene_uid.h"

RT_DESCRIBE(rpg::gameobject::GameItemObject) {
  RT_EDITOR(_ItemID);
}

namespace rpg::gameobject {

using game::GameEvents;
using vald::LOG;

namespace {

struct Registry : rt::OrderedMap<std::string, rt::Ref<GameItemObject>> {
  Registry() { reserve(500); }
};
rt::PerPeer<Registry> s_registry;

std::string_view TextOf(const std::shared_ptr<gameitem::GameItem>& gameItem) {
  return gameItem ? std::string_view(gameItem->type().name) : "null";
}

}  // namespace

// --- By loid

GameItemObject* GameItemObject::GetByLOID(std::string_view loid) {
  auto* found = loid.empty() ? nullptr : s_registry->Get(loid);
  return found ? found->get() : nullptr;
}

void GameItemObject::EnumAllGIOs(const std::function<void(GameItemObject&)>& callback) {
  for (auto& [loid, gio] : *s_registry)
    if (gio) callback(*gio);
}

void GameItemObject::Clear() {
  s_registry->clear();
}

// --- Binding

const std::string& GameItemObject::loid() const {
  if (m_loid.empty())
    if (auto* uid = Get<SceneUID>()) m_loid = uid->sceneUID();
  return m_loid;
}

void GameItemObject::SetLOID(std::string_view loid) {
  if (initialized())
    return LOG::ErrorF("GameItemObject.SetLOID: game item object{0} already initialized", TextOf(m_gameItem));
  if (!m_loid.empty())
    return LOG::ErrorF("GameItemObject.SetLOID: {0} already has loid {1}. new loid={2}", TextOf(m_gameItem), m_loid,
                       loid);
  m_loid = loid;
}

void GameItemObject::InitGameItemObject(std::shared_ptr<gameitem::GameItem> gameItem, std::string_view loid) {
  if (initialized())
    return LOG::ErrorF("GameItemObject.InitGameItemObject: game item object{0} already initialized",
                       TextOf(m_gameItem));
  if (!m_loid.empty() && m_loid != loid)
    return LOG::ErrorF("GameItemObject.InitGameItemObject: already has loid {0}. new loid={1}", m_loid, loid);

  m_gameItem = std::move(gameItem);
  m_loid = loid;
  Initialize();
  InitOnce();
  (*s_registry)[m_loid] = this;
  if (Coop* coop = App::coop()) coop->InitGameItemObject(*this);
}

void GameItemObject::Initialize() {
  location::Location* location = App::game() ? App::game()->location() : nullptr;
  auto* found = location ? location->objects.Get(loid()) : nullptr;
  if (!found) return;
  if (!m_gameItem) m_gameItem = (*found)->gameItem();
  if (!m_gameItem) return;

  m_location = location;
  m_locationObject = *found;
  if (auto* behavior = m_locationObject->behavior()) m_behavior = behavior->shared_from_this();
  m_isMaster = App::isMaster();
  m_sceneTarget.Reset(m_locationObject, this);
  GameEvents::SubscribeForReceiver<&GameItemObject::OnGameEvent>(m_loid, this);
  ApplyModelTransform();
  object().SetActive(m_locationObject->active());
}

void GameItemObject::ApplyModelTransform() {
  game::Transformation place = m_locationObject->transform();
  auto* agent = Get<rt::NavAgent>();
  if (agent && agent->isRunning()) agent->Warp(place.position.asVector());
  else transform().SetPosition(place.position.asVector());
  transform().SetRotation(place.rotation.asQuaternion());
}

void GameItemObject::InitOnce() {
  if (initialized() && object().activeSelf() && !std::exchange(m_initCalled, true)) Init();
}

// --- Its life

void GameItemObject::OnActivated() {
  InitOnce();
  if (m_uiShown) ShowUI(true);
}

void GameItemObject::OnDeactivated() {
  if (m_ui) m_ui->object().SetActive(false);
}

void GameItemObject::OnDestruction() {
  if (!initialized()) return;
  GameEvents::Unsubscribe(this);
  if (GetByLOID(m_loid) == this) s_registry->erase(m_loid);  // another object may have taken the loid
  if (Coop* coop = App::coop()) coop->DeinitGameItemObject(*this);
  vald::engine::ObjectHelper::Destroy(m_ui);
}

void GameItemObject::OnGameEvent(const game::IEvent& e) {
  GameEvents::Dispatch<&GameItemObject::OnTransform, &GameItemObject::OnActivate>(e, this);
}

void GameItemObject::OnTransform(const ev::M2A_Transform& e) {
  if (auto place = e.data()) transform().SetPlace(place->position.asVector(), place->rotation.asQuaternion());
}

void GameItemObject::OnActivate(const ev::M2A_Activate& e) {
  const bool active = e.data();
  Activate(active);
  if (m_ui && (!active || m_uiShown)) m_ui->object().SetActive(active);
}

void GameItemObject::Activate(bool active) {
  const bool covered = hasInkCloud() && active != object().activeSelf();
  if (active) object().SetActive(true);
  if (covered) ObjectCreator::CoverWithInk(object());  // needs the size of the figure, which only an active one has
  if (!active) object().SetActive(false);
}

void GameItemObject::UpdatePosition() {
  if (!initialized()) return;
  if (m_location) m_location->SetObjectState_Transform(m_loid, game::Transformation(transform()));
  UpdateUIPosition();
}

// --- Its sign

void GameItemObject::AttachUI(rt::SceneObject* sign, rt::Transform* anchor, int order) {
  if (!sign) return;
  SetUI(sign->Get<rt::Rect>());
  uiPoint = anchor;
  sign->transform().SetRotation({});
  UpdateUIPosition();
  InitWorldUI(ui(), order);
}

void GameItemObject::SetUI(rt::Rect* ui) {
  m_ui = ui;
}

void GameItemObject::ShowUI(bool show) {
  m_uiShown = show;
  if (!m_ui) return;
  if (show) UpdateUIPosition();
  if (!show || object().activeInHierarchy()) m_ui->object().SetActive(show);
}

void GameItemObject::UpdateUIPosition() {
  if (m_ui) m_ui->transform().SetPosition((uiPoint ? *uiPoint : transform()).position());
}

void GameItemObject::InitWorldUI(rt::Rect* ui, int order) {
  if (!ui) return;
  GameplayBase::PerformGameAction(this, [this, ui = rt::Ref(ui), order](GameplayBase& gameplay) {
    if (gameplay.InitWorldUI(ui.get(), order) && !object().activeSelf()) ui->object().SetActive(false);
  });
}

}  // namespace rpg::gameobject
