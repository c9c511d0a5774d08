#include "characters/creatures/target_groups.h"

#include <map>

#include "characters/creatures/enemy_bt.h"
#include "characters/creatures/tree_events.h"
#include "runtime/core/peer.h"
#include "runtime/tree/behavior_tree.h"

namespace rpg {

using gameobject::Enemy_BT;
using Wrapper = std::shared_ptr<bt::SceneTargetWrapper>;

static rt::PerPeer<std::map<std::string, TargetGroups::Group, std::less<>>> s_groups;

TargetGroups::Group* TargetGroups::GetGroup(std::string_view groupID) {
  auto found = s_groups->find(groupID);
  return found == s_groups->end() ? nullptr : &found->second;
}

std::function<void()> TargetGroups::Register(std::string_view groupID, Enemy_BT& host) {
  if (groupID.empty() || !host.behaviorTree()) return {};
  Group& group = (*s_groups)[std::string(groupID)];
  if (group.GetEnemy(host)) return {};
  group.enemies.push_back({&host});
  for (auto [event, handler] :
       {std::pair{TreeEvents::onTargetSelected, &Group::OnTarget}, {TreeEvents::onTargetLost, &Group::OnTargetLost}})
    host.behaviorTree()->Listen(event, &host, [&host, handler, id = std::string(groupID)](const rt::Value& argument) {
      Wrapper wrapper;
      argument.To(wrapper);
      if (Group* own = GetGroup(id)) (own->*handler)(wrapper, host);
    });
  if (!group.target) return {};
  return [&host, target = group.target] { host.SetTarget(target); };
}

void TargetGroups::Unregister(std::string_view groupID, const Enemy_BT& host) {
  Group* group = GetGroup(groupID);
  if (!group) return;
  std::erase_if(group->enemies,
                [&](const Group::Enemy& member) { return !member.enemy || member.enemy.get() == &host; });
  if (!host.behaviorTree()) return;
  host.behaviorTree()->Unlisten(TreeEvents::onTargetSelected, &host);
  host.behaviorTree()->Unlisten(TreeEvents::onTargetLost, &host);
}

void TargetGroups::Clear() {
  s_groups->clear();
}

int TargetGroups::Group::targetWatchers() const {
  return int(std::ranges::count(enemies, true, &Enemy::watch));
}

auto TargetGroups::Group::GetEnemy(const Enemy_BT& host) -> Enemy* {
  auto found = std::ranges::find(enemies, &host, [](const Enemy& member) { return member.enemy.get(); });
  return found == enemies.end() ? nullptr : &*found;
}

void TargetGroups::Group::OnTarget(const Wrapper& wrapper, const Enemy_BT& host) {
  Enemy* finder = GetEnemy(host);
  if (!wrapper || !wrapper->target.target() || !finder || finder->watch) return;
  target = wrapper->target;
  finder->watch = true;
  if (targetWatchers() > 1) return;
  for (const Enemy& member : enemies)
    if (member.enemy && &member != finder) member.enemy->behaviorTree()->SendEvent(TreeEvents::setTarget, wrapper);
}

void TargetGroups::Group::OnTargetLost(const Wrapper& wrapper, const Enemy_BT& host) {
  Enemy* loser = GetEnemy(host);
  if (!wrapper || !wrapper->target.target() || !loser || !std::exchange(loser->watch, false)) return;
  if (targetWatchers() > 0) return;
  for (const Enemy& member : enemies)
    if (member.enemy) member.enemy->behaviorTree()->SendEvent(TreeEvents::clearTarget, wrapper);
}

}  // namespace rpg
