/*
 * Turns quest nodes into events for the rest of the game. Most nodes supply only ApplyEffect,
 * which EffectNode::OnEnter calls before it passes the node; the simple ones are generated from
 * the rows of effect_table.h. ExperienceNode and InterStateMachineNode_SetState have their own
 * OnEnter instead.
 */
#include "quests/nodes/effect_nodes.h"

#include "game/events/game_events.h"

namespace TQEvents = rpg::game::TQEvents;

// Makes the description and ApplyEffect of each table row; the header expands the same rows into
// classes. Names are fully qualified because the expansion stands outside the namespace. A row
// with `true`, such as PointerNode, sends its event even when the member is empty.
#define QUEST_EFFECT(Class, kind, member, always, send)  \
  RT_DESCRIBE(rpg::questsystem::Class) {                 \
    type.stored(#member, &Class::member);                \
  }                                                      \
  void rpg::questsystem::Class::ApplyEffect() {          \
    if (always || !member.empty()) TQEvents::Send##send; \
  }
#include "game/events/story.h"
#include "game/events/things.h"
#include "quests/nodes/effect_table.h"

RT_DESCRIBE(rpg::questsystem::GameObjectActivationNode) {
  type.stored("objectID", &RtSelf::objectID).stored("activate", &RtSelf::activate);
}
RT_DESCRIBE(rpg::questsystem::VariableNode) {
  type.stored("name", &RtSelf::name).stored("value", &RtSelf::value);
}
RT_DESCRIBE(rpg::questsystem::SecretFoundNode) {}
RT_DESCRIBE_NESTED(rpg::questsystem::SecretFoundNode, ThisNodeState) {
  type.stored("found", &RtSelf::found);
}
RT_DESCRIBE(rpg::questsystem::DialogTakeItemNode) {
  type.stored("itemID", &RtSelf::itemID).stored("amount", &RtSelf::amount);
}
RT_DESCRIBE(rpg::questsystem::ExperienceNode) {
  type.stored("experienceID", &RtSelf::experienceID);
}
RT_DESCRIBE(rpg::questsystem::InterStateMachineNode_SetState) {
  type.stored("objectID", &RtSelf::objectID).stored("state", &RtSelf::state);
}

namespace rpg::questsystem {

// The node is passed even if ApplyEffect sent nothing, for instance because its id is empty.
bool EffectNode::OnEnter() {
  ApplyEffect();
  PassNode();
  return false;
}

void GameObjectActivationNode::ApplyEffect() {
  if (!objectID.empty()) TQEvents::SendM2A_Activate(objectID, activate);
}

void VariableNode::ApplyEffect() {
  TQEvents::SendM2M_SetQuestVariable({name, value});
}

// The flag is saved by GetState and restored in OnInit, so entering the node again after a load
// sends nothing either.
void SecretFoundNode::ApplyEffect() {
  if (!std::exchange(found, true)) TQEvents::SendM2A_OnSecretFound();
}

void DialogTakeItemNode::ApplyEffect() {
  TQEvents::SendM2M_DialogTakeItem(nodeID, {itemID, amount});
}

// An empty id only skips the event and the flow still goes on, whereas DialogExperienceNode
// refuses entry then. The NPC argument is empty, as no dialogue is involved.
bool ExperienceNode::OnEnter() {
  if (!experienceID.empty()) TQEvents::SendM2M_QuestAddExperience({}, experienceID);
  PassNode();
  return true;
}

bool InterStateMachineNode_SetState::OnEnter() {
  PassNode();
  if (objectID.empty() || state.empty()) return true;
  // With state "open", the first entry compares "" with "open" and sends; a second entry sends
  // nothing, unless OnStateSet has reported another state in between.
  if (std::exchange(m_currentState, state) != state) TQEvents::SendM2M_SMSetState(objectID, state);
  // Subscribes once and keeps listening after the node is passed, so that changes made by others
  // are known at the next entry.
  if (!std::exchange(m_initialized, true)) game::GameEvents::SubscribeForReceiver<&RtSelf::OnStateSet>(objectID, this);
  return true;
}

void InterStateMachineNode_SetState::OnStateSet(const ev::M2A_SMStateSet& e) {
  m_currentState = e.data();
}

}  // namespace rpg::questsystem
