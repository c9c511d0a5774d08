#pragma once

#include "characters/hero/hero.h"
#include "runtime/scene/world.h"
#include "visit.h"

namespace story {

// How many heroes this player sees with a heron's head.
inline int Beaks(const Player& player) {
  return player.Do([] {
    int beaks = 0;
    for (auto* hero : rt::World::current().All<rpg::gameobject::Hero>())
      hero->object().Visit([&](rt::SceneObject& part) {
        beaks += part.name() == "Beaked" && part.activeInHierarchy();
        return false;
      });
    return beaks;
  });
}

}  // namespace story
