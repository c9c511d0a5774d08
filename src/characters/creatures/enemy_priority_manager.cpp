#include "characters/creatures/enemy_priority_manager.h"

#include "characters/creatures/creature_host.h"
#include "runtime/core/peer.h"
#include "runtime/nav/nav_agent.h"

namespace rpg::gameobject {

static rt::PerPeer<std::array<rt::Ref<CreatureHost>, EnemyPriorityManager::PRIORITIES>> s_slots;

static auto SlotOf(const CreatureHost* host) {
  return std::ranges::find(*s_slots, host, &rt::Ref<CreatureHost>::get);
}

void EnemyPriorityManager::Register(CreatureHost& host) {
  if (!host.agent() || SlotOf(&host) != s_slots->end()) return;
  auto free = SlotOf(nullptr);
  if (free != s_slots->end()) *free = &host;
  host.agent()->_Priority = MIN_PRIORITY + int(free - s_slots->begin());
}

void EnemyPriorityManager::Unregister(const CreatureHost& host) {
  if (auto slot = SlotOf(&host); slot != s_slots->end()) *slot = nullptr;
}

void EnemyPriorityManager::Update() {
  for (int rank = MIN_PRIORITY; const rt::Ref<CreatureHost>& host : *s_slots) {
    if (rt::NavAgent* agent = host ? host->agent() : nullptr)
      agent->_Priority = host->onAttack() ? ATTACK_PRIORITY : rank + (agent->hasPath() ? PATH_PRIORITY : 0);
    ++rank;
  }
}

void EnemyPriorityManager::Clear() {
  s_slots->fill(nullptr);
}

}  // namespace rpg::gameobject
