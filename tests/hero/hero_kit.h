#pragma once

#include "characters/hero/parts/hero_parts.h"
#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "kit/play_test.h"
#include "runtime/scene/world.h"

namespace hero_test {

using namespace rpg;
using namespace rpg::gameobject;
using game::DamageType;
namespace TQEvents = game::TQEvents;
using game::TQEventType;
using kit::Hands;
using kit::Player;
using rt::Vec3;
using State = Hero::State;
using SkillType = gameitem::HeroKinds::SkillType;

// What reads the game does so on the peer that is running: the first machine's, or inside Player::Do that player's.
class HeroTest : public kit::PlayTest {
 protected:
  HeroTest();

  // A meadow within banks. Beside the signs of the theme, each of these is its own loid:
  //   d, e  dummies: enemies that never move or die    k  a powder keg    b  a block    c  a chest    w  a well
  //   x     a crate    t  a torch, which needs one    a  an apple on the ground    s  a skeleton
  //   h     a brazier    L  a letter, which the heroes defend    ^  spikes
  std::string Meadow(std::vector<std::string> rows, std::string_view more = {}, std::string_view script = {});
  Player& PlayArmed(std::vector<std::string> rows, Hands hands = Hands::Keyboard, std::string_view more = {},
                    std::string_view script = {});

  static Hero& HeroOf(const Player& player);
  static State StateOf(const Player& player);
  static Vec3 Where(std::string_view loid);  // in the scene
  static float HealthOf(std::string_view loid);
  static int Shown(std::string_view name);  // how many active objects of the scene are named so

  void Give(Player& player, std::string_view itemID,
            int amount = 1);                    // and puts it on the first quick slot, if it can be
  void Learn(Player& player, SkillType skill);  // onto the first skill button
  void Hit(Player& player, float damage, std::string_view attacker = {}, Vec3 push = {});
};

// For what has to work with keys, clicks and a gamepad.
class HeroWithEachDevice : public HeroTest, public testing::WithParamInterface<Hands> {};

}  // namespace hero_test
