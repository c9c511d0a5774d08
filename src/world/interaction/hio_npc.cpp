#include "world/interaction/hio_npc.h"

#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::gameobject::HIO_NPC) {
  RT_EDITOR(_NPCIcon, _Turn);
}

namespace rpg::gameobject {

namespace {

constexpr float kTurnSpeed = 8;  // radians a second

struct LastTalk {
  std::string heroID;
  double end = 0;
};
rt::PerPeer<LastTalk> s_lastTalk;

}  // namespace

void HIO_NPC::Init() {
  HeroInteractionObject::Init();
  m_forwardDirection = transform().forward();
  m_questUI.Attach(CreateNewQuestSign(), *this, uiPoint.get(), 1);
  UpdateQuestUI();
  RepeatForLateGuests(this, [this] {
    if (m_needInteraction) game::TQEvents::SendM2A_DialogNeedTalk(loid(), true);
  });
}

void HIO_NPC::OnActivated() {
  HeroInteractionObject::OnActivated();
  UpdateQuestUI();
}

void HIO_NPC::OnDeactivated() {
  HeroInteractionObject::OnDeactivated();
  m_questUI.Show(false);
}

void HIO_NPC::OnDestruction() {
  HeroInteractionObject::OnDestruction();
  m_questUI.Destroy();
}

// --- Its signs

void HIO_NPC::UpdateQuestUI() {
  m_questUI.Show(!selected() && m_needInteraction && object().activeInHierarchy());
}

void HIO_NPC::SelectForInteraction(bool select) {
  HeroInteractionObject::SelectForInteraction(select);
  UpdateQuestUI();
}

// --- Talking

void HIO_NPC::OnGameEvent(const game::IEvent& e) {
  game::GameEvents::Dispatch<&HIO_NPC::OnDialogEnd, &HIO_NPC::OnDialogAvailable, &HIO_NPC::OnNeedTalk>(e, this);
  HeroInteractionObject::OnGameEvent(e);
}

void HIO_NPC::OnDialogEnd(const ev::M2A_DialogEnd&) {
  Face(m_forwardDirection);
  *s_lastTalk = {m_talkerID, rt::Clock::current().unscaledTime};
  if (selected() && availableForInteraction()) ShowUI(true);  // a hero who still stands there may talk again
}

bool HIO_NPC::HasJustTalked(std::string_view heroID) {
  constexpr double kDoublePressSeconds = 0.5;
  return s_lastTalk->heroID == heroID && rt::Clock::current().unscaledTime - s_lastTalk->end < kDoublePressSeconds;
}

// The quest sign belongs to the dialogue that asked for it, so another dialogue removes it. If the new one needs the
// sign, too, M2A_DialogNeedTalk follows.
void HIO_NPC::OnDialogAvailable(const ev::M2A_DialogAvailable& e) {
  if (m_senderID != e->nodeID) m_needInteraction = false;
  m_senderID = e->nodeID;
  UpdateQuestUI();
}

void HIO_NPC::OnNeedTalk(const ev::M2A_DialogNeedTalk& e) {
  m_needInteraction = e.data();
  UpdateQuestUI();
}

void HIO_NPC::OnInteraction(std::string_view actorID) {
  HeroInteractionObject::OnInteraction(actorID);
  m_talkerID = actorID;
  m_needInteraction = false;
  UpdateQuestUI();
  ShowUI(false);
  game::TQEvents::SendM2M_StartDialog(
      {.heroID = std::string(actorID), .npcID = loid(), .npcIcon = "UI/Icons/" + _NPCIcon, .senderID = m_senderID});
}

// --- Turning

void HIO_NPC::Face(rt::Vec3 dir) {
  if (!_Turn) return;
  m_faceTo = dir.Normalized();
  m_onFaceTo = m_faceTo != rt::Vec3();
}

void HIO_NPC::OnUpdate() {
  if (!m_onFaceTo) return;
  float turn = kTurnSpeed * vald::GameTime::gameDeltaTime();
  rt::Vec3 forward = rt::RotateTowards(transform().forward(), m_faceTo, turn, 0);
  transform().SetForward(forward);
  m_onFaceTo = forward != m_faceTo;
}

}  // namespace rpg::gameobject
