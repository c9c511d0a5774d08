#pragma once

#include "stage/targets/scene_target.h"

namespace rpg {

namespace bt {
class SceneTargetWrapper;
}
namespace gameobject {
class Enemy_BT;
}

// Enemies with the same group id hunt together. The first one that finds a target shares it with all. They give it up
// when every enemy that found it by itself has lost it.
class TargetGroups {
 public:
  class Group {
   public:
    struct Enemy {
      rt::Ref<gameobject::Enemy_BT> enemy;
      bool watch = false;  // has found the target by itself
    };

    std::vector<Enemy> enemies;
    gameobject::SceneTarget target;

    int targetWatchers() const;
    Enemy* GetEnemy(const gameobject::Enemy_BT& host);
    void OnTarget(const std::shared_ptr<bt::SceneTargetWrapper>& wrapper, const gameobject::Enemy_BT& host);
    void OnTargetLost(const std::shared_ptr<bt::SceneTargetWrapper>& wrapper, const gameobject::Enemy_BT& host);
  };

  // Call it when the host's behaviour tree exists but hasn't started. If the group is hunting already, returns a
  // function that gives the host the target.
  static std::function<void()> Register(std::string_view groupID, gameobject::Enemy_BT& host);
  static void Unregister(std::string_view groupID, const gameobject::Enemy_BT& host);
  static Group* GetGroup(std::string_view groupID);
  static void Clear();  // when the scene ends
};

}  // namespace rpg
