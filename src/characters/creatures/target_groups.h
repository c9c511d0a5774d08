#pragma once

#include "stage/targets/scene_target.h"

namespace rpg {

namespace bt {
class SceneTargetWrapper;
}
namespace gameobject {
class Enemy_BT;
}

// Creatures with one group id hunt together. The first who finds a target hands it to all, and all give it up when the
// last who found one itself has lost it.
class TargetGroups {
 public:
  class Group {
   public:
    struct Enemy {
      rt::Ref<gameobject::Enemy_BT> enemy;
      bool watch = false;  // has a target of its own finding
    };

    std::vector<Enemy> enemies;
    gameobject::SceneTarget target;

    int targetWatchers() const;
    Enemy* GetEnemy(const gameobject::Enemy_BT& host);
    void OnTarget(const std::shared_ptr<bt::SceneTargetWrapper>& wrapper, const gameobject::Enemy_BT& host);
    void OnTargetLost(const std::shared_ptr<bt::SceneTargetWrapper>& wrapper, const gameobject::Enemy_BT& host);
  };

  // The host has its tree, which is yet to start. When the group is hunting, the result hands the target over.
  static std::function<void()> Register(std::string_view groupID, gameobject::Enemy_BT& host);
  static void Unregister(std::string_view groupID, const gameobject::Enemy_BT& host);
  static Group* GetGroup(std::string_view groupID);
  static void Clear();  // with the scene
};

}  // namespace rpg
