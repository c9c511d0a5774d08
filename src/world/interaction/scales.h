#pragma once

#include "world/interaction/hio_carried_item.h"

namespace rpg::gameobject {

class HIO_StateMachine;
class TriggerGameObjectDetector;

// Compares the weight on two pans; the master then lowers the heavier one. A hero, a creature and an item of
// _PlatformItemType weigh 1 each.
class Scales : public rt::Component {
  RT_CLASS(Scales, rt::Component)
 public:
  enum class State { _None, _Equal, _1, _2 };  // which pan is heavier

  struct Platform {
    RT_STRUCT(Platform)
    rt::Ref<HIO_StateMachine> _StateMachine;
    rt::Ref<TriggerGameObjectDetector> _Trigger;
    std::string _UpState, _DownState;
    float _Weight = 0;  // weight of the empty pan
  };

  HIO_PlatformItem::PlatformItemType _PlatformItemType{};
  Platform _Platform1, _Platform2;

  void OnUpdate() override;

 private:
  float WeightOf(const Platform& pan) const;
  float WeightOf(const GameItemObject* gio, bool held) const;

  State m_state = State::_None;
};

}  // namespace rpg::gameobject
