#pragma once

#include "runtime/scene/component.h"

namespace rpg::ev {
struct M2A_SMStateSet;
}

namespace rpg::gameobject {

class CreatureHost;

// Belongs to the template of each boss. The master decides when the fight begins and ends, and sends it to all peers as
// the boss's state "fights" or "rests". The boss's health bar and name, and the music of the location's script, follow
// that state.
class BossFight : public rt::Component {
  RT_CLASS(BossFight, rt::Component)
 public:
  static CreatureHost* currentBoss();  // the boss whose fight began last; null when that fight is over

  // Called by the boss's CreatureHost
  void Init(CreatureHost& boss);
  void Update();
  void End();  // on the boss's death

 private:
  void OnStateSet(const ev::M2A_SMStateSet& e);
  void SendState(bool isFought) const;
  bool IsFought() const;
  bool isWounded() const;
  void ShowHealthBar();

  rt::Ref<CreatureHost> m_boss;
  bool m_isFought = false;
  double m_nextCheck = 0;  // on the game clock
};

}  // namespace rpg::gameobject
