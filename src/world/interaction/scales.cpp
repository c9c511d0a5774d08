#include "world/interaction/scales.h"

#include "foundation/log.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/behavior.h"
#include "shell/app.h"
#include "stage/targets/trigger_game_object_detector.h"
#include "world/interaction/hio_state_machine.h"

RT_DESCRIBE_NESTED(rpg::gameobject::Scales, Platform) {
  RT_EDITOR(_StateMachine, _Trigger, _UpState, _DownState, _Weight);
}

RT_DESCRIBE(rpg::gameobject::Scales) {
  RT_EDITOR(_PlatformItemType, _Platform1, _Platform2);
}

namespace rpg::gameobject {

using location::BehaviorType;

namespace {

void Move(const Scales::Platform& pan, bool down) {
  game::TQEvents::SendM2M_SMSetState(pan._StateMachine->loid(), down ? pan._DownState : pan._UpState);
}

}  // namespace

float Scales::WeightOf(const GameItemObject* gio, bool held) const {
  if (!gio || !gio->behavior()) return 0;
  if (auto* item = dynamic_cast<const HIO_PlatformItem*>(gio))
    return item->platformItemType() == _PlatformItemType && (held || item->state() == HIO_CarriedItem::State::Laying);
  BehaviorType kind = gio->behavior()->behaviorType();
  if (kind != BehaviorType::Hero) return kind == BehaviorType::Enemy;
  // For a hero who is carried, InHand returns the carrier. Stops there: otherwise the two would be weighed for ever.
  return held ? 1 : 1 + WeightOf(GameItemObject::GetByLOID(App::game()->InHand(gio->loid())), true);
}

float Scales::WeightOf(const Platform& pan) const {
  float weight = pan._Weight;
  for (auto& gio : pan._Trigger->triggedGameObjects()) weight += WeightOf(gio.get(), false);
  return weight;
}

void Scales::OnUpdate() {
  if (!App::isMaster()) return;
  for (const Platform* pan : {&_Platform1, &_Platform2}) {
    if (!pan->_StateMachine || !pan->_Trigger) {
      vald::LOG::ErrorF("Scales {0}: a pan lacks its state machine or its trigger", name());
      return SetEnabled(false);
    }
    if (!pan->_StateMachine->initialized()) return;  // the level is still loading
  }

  float first = WeightOf(_Platform1), second = WeightOf(_Platform2);
  State state = first > second ? State::_1 : second > first ? State::_2 : State::_Equal;
  if (std::exchange(m_state, state) == state) return;
  Move(state == State::_2 ? _Platform2 : _Platform1, state != State::_Equal);
  Move(state == State::_2 ? _Platform1 : _Platform2, false);
}

}  // namespace rpg::gameobject
