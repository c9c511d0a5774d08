#pragma once

#include "characters/hero/hero.h"
#include "runtime/scene/world.h"
#include "visit.h"

namespace story {

// How many heroes stand, also those of friends who do nothing, but not of those who are still loading.
inline std::ptrdiff_t Standing() {
  return std::ranges::count_if(rt::World::current().All<rpg::gameobject::Hero>(),
                               [](const auto* hero) { return hero->alive() && hero->object().activeInHierarchy(); });
}

// How many things of this name the player sees on heroes.
inline int OnHeroes(const Player& player, std::string_view name) {
  return player.Do([&] {
    int count = 0;
    for (auto* hero : rt::World::current().All<rpg::gameobject::Hero>())
      hero->object().Visit([&](rt::SceneObject& part) {
        count += part.name() == name && part.activeInHierarchy();
        return false;
      });
    return count;
  });
}

inline int Beaks(const Player& player) {
  return OnHeroes(player, "Beaked");
}

}  // namespace story
