#pragma once

#include "runtime/scene/resources.h"
#include "services/social/social_provider.h"

// The assets that say which achievements and leaderboards there are.
namespace vald::social::engine {

class Achievement : public rt::Asset, public IAchievementParams {
  RT_CLASS(Achievement, rt::Asset)
};

// "Social/Leaderboards/*"
class Leaderboard : public rt::Asset, public ILeaderboardParams {
  RT_CLASS(Leaderboard, rt::Asset)
};

}  // namespace vald::social::engine

namespace rpg {

// "Social/Achievements/*". Its texts are <id> and <id>_desc, its icons "Icons/Achievements/<id>_on" and "_off".
class Achievement : public vald::social::engine::Achievement {
  RT_CLASS(Achievement, vald::social::engine::Achievement)
 public:
  // What advances an achievement, and the parameter that must match. Any achievement can also be advanced by its own
  // id; some types only in that way.
  enum class Type {
    Kill = 0,               // the item id of the dead creature or thing
    KillExplosion = 1,      // like Kill; achievements without a parameter count every such kill
    OpenLocation = 50,      // the location's id
    CompleteLocation = 51,  // the location's id, or "dungeon" for any generated one
    Quest = 60,             // advanced only by the achievement's own id
    FindSecret = 61,
    DigTreasure = 62,  // advanced only by the achievement's own id
    Interact = 63,     // the item id of an object that a hero of this device has used
    Survival = 65,     // advanced only by the achievement's own id
    Buy = 66,          // advanced only by the achievement's own id
    HeroDeath = 100,   // this and the next three count only deaths of the first hero
    HeroDeathPoison,
    HeroDeathFall,
    HeroDeathDrown,
  };
  RT_NESTED_ENUM(Type, Kill, KillExplosion, OpenLocation, CompleteLocation, Quest, FindSecret, DigTreasure, Interact,
                 Survival, Buy, HeroDeath, HeroDeathPoison, HeroDeathFall, HeroDeathDrown)

  Type achievementType{};
  std::string stringParameter;  // the parameters that match, with commas and no spaces between them
};

}  // namespace rpg
