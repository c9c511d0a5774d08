#include "net/coop_views.h"

#include "data/game_item.h"
#include "engine/animation/animator_state.h"
#include "foundation/log.h"
#include "game/events/event_sender.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/location/location_object.h"
#include "net/coop.h"
#include "net/coop_object.h"
#include "net/net_server.h"
#include "runtime/anim/animator.h"
#include "runtime/net/view.h"
#include "runtime/scene/world.h"

namespace rpg {

using location::BehaviorType;
using rt::net::TransformSync, rt::net::View;
using vald::LOG;

namespace {

using enum View::Transfer;
using enum TransformSync::Interpolation;

struct Setup {
  View::Transfer transfer = Fixed;
  std::optional<TransformSync::Interpolation> interpolation;  // nullopt: the object never moves
  float lerpSpeed = 0;
  bool mirrorsAnimator = false;
  bool carried = false;  // the velocities are replicated, too; the object enables its view itself, once it is let go
};

constexpr float kHeroLerpSpeed = 100 / 7.0f;

std::optional<Setup> SetupOf(const location::LocationObject& object) {
  const std::string itemID = object.gameItem() ? object.gameItem()->itemID() : "";
  if (itemID == "hp_base_gloamfen" || itemID == "inter_crane") return Setup{.mirrorsAnimator = true};
  switch (object.behaviorType()) {
    case BehaviorType::Enemy:
    case BehaviorType::Pet: return Setup{Fixed, Lerp, 10, true};
    case BehaviorType::Hero: return Setup{Request, Lerp, kHeroLerpSpeed, true};
    case BehaviorType::iTransportable:
    case BehaviorType::iBomb:
    case BehaviorType::iExplosion: return Setup{Fixed, Lerp, 20, false, true};
    case BehaviorType::iMovable: return Setup{Fixed, Lerp, kHeroLerpSpeed};  // in step with the hero who pushes it
    case BehaviorType::iTrain: return Setup{Fixed, EstimatedSpeed, 0, true};
    default: return {};
  }
}

View& AddView(rt::SceneObject& object, const Setup& setup, rt::net::ViewTable& table, int viewID, int meantFor = 0) {
  if (setup.interpolation) {
    auto& sync = object.Add<TransformSync>();
    sync.interpolation = *setup.interpolation;
    sync.lerpSpeed = setup.lerpSpeed;
    sync.syncsRigidBody = setup.carried;
  }
  View& view = object.Add<View>();
  view.transfer = setup.transfer;
  view.meantFor = meantFor;
  view.SetEnabled(!setup.carried);
  view.Attach(table, viewID);
  return view;
}

bool IsViewID(int number) {
  return number > 0 && number <= rt::net::ViewTable::kMaxViewID;
}

}  // namespace

CoopViews::CoopViews(Coop& coop, NetServer& server)
    : m_coop(coop), m_table([server = rt::Ref(&server)] { return server ? &server->relay() : nullptr; }) {
  server.views = &m_table;
  m_table.onOwnershipRequest = std::bind_front(&NetServer::OnOwnershipRequest, &server);
  m_table.mayMove = [this, server = rt::Ref(&server)](const View& view, int ownerID, rt::net::Pose& pose) {
    const CoopPlayer* owner = m_coop.GetPlayerInt(ownerID);
    return owner && server && server->gate.MayMove(view, *owner, pose);
  };
  AnimatorState::onCoopNewState().Add(this, std::bind_front(&CoopViews::OnCoopNewAnimatorState, this));
}

void CoopViews::Destroy() {
  AnimatorState::onCoopNewState().Remove(this);
}

void CoopViews::InitEvents() {
  using game::GameEvents, game::IEvent, game::TQEventType;
  GameEvents::SubscribeForEvent(TQEventType::M2A_GameItemDeleted, this,
                                [](CoopViews& me, const IEvent& e) { me.m_viewIDs.erase(e.receiver()); });
  GameEvents::SubscribeForEvent(TQEventType::LocalServerEvent, this,
                                [](CoopViews& me, const IEvent& e) { me.OnLocalServerEvent(e); });
}

void CoopViews::Clear() {
  m_objects.clear();
  m_viewIDs.clear();
  m_newViewIDs.clear();
  m_transformUpdateObjects.clear();
  m_id2Animator.clear();
  m_animator2ID.clear();
  m_id2State.clear();
}

void CoopViews::Update() {
  SendSetNetViewIDs(m_newViewIDs, Coop::kOthers);
  m_newViewIDs.clear();
  m_table.Update();
}

// --- Objects

ICoopObject* CoopViews::Find(std::string_view loid) const {
  auto* found = m_objects.Get(loid);
  return found ? found->get() : nullptr;
}

void CoopViews::InitGameItemObject(ICoopObject& gio) {
  if (gio.loid().empty() || !gio.locationObject()) return;
  m_objects[gio.loid()] = &gio;
  SetUpView(gio);
}

void CoopViews::SetUpView(ICoopObject& gio) {
  rt::SceneObject& object = gio.sceneObject();
  std::optional<Setup> setup = SetupOf(*gio.locationObject());
  if (!setup || !gio.mayHaveView() || object.Get<View>()) return;
  int viewID = ViewIDFor(gio.loid());
  if (!viewID) return;

  const CoopPlayer* player = m_coop.GetPlayer(gio.loid());
  View& view = AddView(object, *setup, m_table, viewID, player ? player->playerID : 0);
  if (auto* animator = setup->mirrorsAnimator ? object.GetInChildren<rt::Animator>() : nullptr) {
    m_id2Animator[viewID] = {animator, view.meantFor ? view.meantFor : m_coop.m_masterID};
    m_animator2ID[animator] = viewID;
    if (auto received = m_id2State.extract(viewID)) ApplyState(viewID, received.mapped());
  }
  if (m_coop.isMaster()) return;
  m_transformUpdateObjects.emplace_back(&gio);
  if (view.meantFor != m_coop.player().playerID) return;
  view.RequestOwnership();
  // A revived hero has a new view, and may be running already.
  if (const rt::NameHash state = AnimatorState::GetStateHash(m_id2Animator[viewID].animator))
    SendState(viewID, state, Coop::kOthers);
}

void CoopViews::DeinitGameItemObject(ICoopObject& gio) {
  View* view = gio.sceneObject().Get<View>();
  if (!view || !view->id()) return;
  int viewID = view->id();

  // Forgets the id only if no newer object has this loid: that of a revived hero may exist already.
  if (int* recorded = m_viewIDs.Get(gio.loid()); recorded && m_coop.isMaster() && Find(gio.loid()) == &gio) {
    if (*recorded != viewID)
      LOG::ErrorF(
          "Coop.DeinitGameItemObject: game item object name={0} loid={1} view id mismatch. has {2} expected {3}",
          gio.sceneObject().name(), gio.loid(), viewID, *recorded);
    ForgetID(gio.loid());
  }
  if (auto mirror = m_id2Animator.extract(viewID)) m_animator2ID.erase(mirror.mapped().animator);
  m_id2State.erase(viewID);
  std::erase_if(m_transformUpdateObjects, [&](auto& other) { return !other || other == &gio; });

  view->Detach();
  if (!m_coop.isMaster()) return;
  if (auto* sync = view->Get<TransformSync>()) rt::Destroy(sync);
  rt::Destroy(view);
}

bool CoopViews::AddNetView_Transform(std::string_view id, rt::SceneObject& go) {
  if (go.Get<View>()) {
    LOG::ErrorF("Coop.AddNetView_Transform: a view was already added to {0}", go.name());
    return false;
  }
  int viewID = ViewIDFor(id);
  if (viewID) AddView(go, {Fixed, EstimatedSpeed}, m_table, viewID);
  return viewID != 0;
}

void CoopViews::TransferOwnership(std::string_view loid, int playerID) {
  ICoopObject* gio = Find(loid);
  View* view = gio ? gio->sceneObject().Get<View>() : nullptr;
  // Doesn't transfer the view of a hero who is carried: nobody would transfer it back to his player.
  if (view && view->transfer != Request) m_table.TransferOwnership(view->id(), playerID);
}

void CoopViews::Activate(std::string_view loid) {
  if (ICoopObject* gio = Find(loid)) gio->Activate(true);
}

void CoopViews::WriteBackPositions() {
  for (const rt::Ref<ICoopObject>& gio : m_transformUpdateObjects)
    if (gio) gio->UpdatePosition();
}

// --- Ids

int CoopViews::ViewIDFor(std::string_view id) {
  if (m_coop.isMaster()) return m_viewIDs[id] = m_newViewIDs[id] = m_table.Allocate();
  const int* known = m_viewIDs.Get(id);
  return known ? *known : 0;
}

void CoopViews::ForgetID(std::string_view loid) {
  m_viewIDs.erase(loid);
  m_newViewIDs.erase(loid);
}

void CoopViews::SendAllViewIDs(int playerID) {
  SendSetNetViewIDs(m_viewIDs, playerID);
  SendAnimatorStates(playerID);
  m_table.SendAll();
}

void CoopViews::SendSetNetViewIDs(const ViewIDs& ids, int playerID) {
  if (ids.empty()) return;
  ByteStreamBuffer& out = m_coop.NewPayload();
  for (auto& [loid, viewID] : ids) {
    out.WriteString(loid);
    out.WriteInt(viewID);
  }
  m_coop.Send(CoopEvents::SetNetViewIDs, m_coop.Payload(), playerID);
}

// The ids come over the event bus, so that they stay in order with the deletions: a revived hero keeps its loid, but
// gets a new view.
void CoopViews::OnLocalServerEvent(const game::IEvent& ge) {
  const NetEvent* e = ge.data().Unbox<NetEvent>();
  if (!e || e->eventCode != CoopEvents::SetNetViewIDs)
    return LOG::ErrorF("Coop.OnLocalServerEvent: no handler for event {0}", e ? int(e->eventCode) : -1);
  constexpr std::size_t kMaxViewIDs = 10'000;
  for (ByteStreamBuffer in(e->Get<vald::Bytes>()); !in.end();) {
    std::string loid = in.ReadString();
    int viewID = in.ReadInt();
    if (!IsViewID(viewID) || !game::IsValidName(loid) || m_viewIDs.size() >= kMaxViewIDs) continue;
    m_viewIDs[loid] = viewID;
    if (ICoopObject* gio = Find(loid)) SetUpView(*gio);
  }
}

// --- Animators

void CoopViews::OnCoopNewAnimatorState(rt::Animator& animator, rt::NameHash stateHash) {
  if (auto found = m_animator2ID.find(&animator); found != m_animator2ID.end())
    SendState(found->second, stateHash, Coop::kOthers);
}

void CoopViews::SendAnimatorStates(int playerID) {
  for (const auto& [viewID, mirror] : m_id2Animator)
    if (rt::NameHash state = AnimatorState::GetStateHash(mirror.animator)) SendState(viewID, state, playerID);
}

void CoopViews::SendState(int viewID, rt::NameHash stateHash, int playerID) {
  if (m_id2Animator[viewID].playerID != m_coop.player().playerID) return;
  m_coop.Send(CoopEvents::AnimatorState, rt::Value::Box(std::vector<std::int32_t>{viewID, stateHash}), playerID);
}

void CoopViews::OnAnimatorState(const NetEvent& e) {
  auto& pair = e.Get<std::vector<std::int32_t>>();
  if (pair.size() != 2 || !IsViewID(pair[0])) throw std::runtime_error("expected a view's id and a state");
  ApplyState(pair[0], {pair[1], e.senderID});
}

void CoopViews::ApplyState(int viewID, ReceivedState state) {
  auto found = m_id2Animator.find(viewID);
  if (found == m_id2Animator.end()) m_id2State[viewID] = state;
  else if (auto& [animator, teller] = found->second; teller == state.senderID)
    AnimatorState::SetState(animator, state.hash, false);  // false: doesn't send the state back
}

}  // namespace rpg
