#include "characters/creatures/new_creatures.h"
#include "creatures_kit.h"
#include "engine/effects/auto_effect.h"
#include "game/events/things.h"
#include "runtime/render/particle_system.h"

namespace creatures_test {

// Notes in each frame which creatures have come or gone, and whether ink covers them in that very frame.
class Ink : public CreatureTest {
 protected:
  Ink() {
    afterFrame = [this] { Watch(); };
  }

  void Watch() {
    auto* creature = gameobject::GameItemObject::GetByLOID(watched);
    const bool isSeen = creature && creature->object().activeInHierarchy();
    if (isSeen) figure = BoundsOf(creature->object());
    if (std::exchange(wasSeen, isSeen) != isSeen) covered.push_back(IsCovered(figure));
  }

  static rt::Bounds BoundsOf(const rt::SceneObject& creature) {
    rt::Bounds bounds{creature.transform().position(), {}};
    for (const auto* part : creature.GetAllInChildren<rt::MeshRenderer>())
      if (part->isRunning()) bounds.Add(part->bounds());
    return bounds;
  }
  static bool IsCovered(const rt::Bounds& figure) {
    return std::ranges::any_of(rt::World::current().All<rt::ParticleSystem>(), [&](const rt::ParticleSystem* system) {
      const rt::Bounds cloud = system->bounds();
      return system->object().name() == "ink" && system->particleCount() > 0 && cloud.Contains(figure.center) &&
             cloud.extents.y >= figure.extents.y && cloud.extents.x >= 0.8f * figure.extents.x;
    });
  }

  std::string watched;
  rt::Bounds figure;
  bool wasSeen = false;
  std::vector<bool> covered;
};

TEST_F(Ink, CoversCreaturesInFrameInWhichTheyComeOrGo) {
  Player& player = Champion(Play(Yard("enemy_stamp")));
  for (const char* id : {"enemy_wolf", "enemy_imp", "enemy_eraser", "enemy_skeleton", "enemy_bailiff",
                         "enemy_aunt_bilge", "enemy_gf_stone_boss"}) {
    SCOPED_TRACE(id);
    covered.clear();
    watched = gameobject::AddCreature(id, {player.position() + Vec3{3, 0, 0}, {}})->loid();
    Frames(3);
    game::TQEvents::SendA2A_Die(watched, game::DamageType::Hit);
    player.Until(
        "the body to be gone", [&] { return !wasSeen; }, 10);
    EXPECT_EQ(covered, std::vector<bool>(2, true)) << "added and killed";
  }
  Wait(1);  // until the last cloud is gone
  covered.clear();
  watched = "foe";
  for (bool active : {true, false, true}) {
    game::TQEvents::SendM2A_Activate(watched, active);
    Frames(3);
  }
  EXPECT_EQ(covered, (std::vector<bool>{false, true, true}))
      << "there from the start, then hidden and shown by a script";
}

TEST_F(Ink, CoversFallenHeroOnCouch) {
  PlayOnCouch(Yard("enemy_stamp"), 2);
  watched = App::game()->localHeroes()[1]->instanceID();
  Frames();
  covered.clear();
  game::TQEvents::SendA2A_Die(watched, game::DamageType::Hit);
  Until("the body to be gone", [&] { return !wasSeen; });
  EXPECT_EQ(covered, std::vector<bool>{true});
}

// The window that opens then pauses the game, and with it the ink.
TEST_F(Ink, IsNotLeftBehindWhenAllHeroesFall) {
  Player& player = *PlayOnCouch(Yard("enemy_stamp"), 2)[0];
  for (const auto& hero : App::game()->localHeroes()) {
    game::TQEvents::SendA2A_Die(hero->instanceID(), game::DamageType::Hit);
    Wait(0.3f);
  }
  player.Until("the window", [&] { return player.Sees("_DeathWindow/Text"); });
  for (const auto* system : rt::World::current().All<rt::ParticleSystem>()) EXPECT_NE(system->object().name(), "ink");
}

TEST_F(Ink, CoversFriendsWhoJoinAndLeave) {
  PlayOnline(Yard("enemy_stamp"), 1);
  Player& guest = Join();
  Until("the guest", [&] { return guest.isPlaying(); });
  watched = guest.heroID();
  covered.clear(), wasSeen = false;
  Until("him to be seen", [&] { return wasSeen; });
  guest.Do([] { App::LoadMainMenu(); });
  Until("him to be gone", [&] { return !wasSeen; });
  EXPECT_EQ(covered, std::vector<bool>(2, true));
}

TEST_F(Ink, CoversNobodyInFirstFrameOfPlace) {
  Play(Yard("enemy_stamp", R"("#######", "#,@,,F#", "#,,w,,#", "#######")", R"(, "w": {"spawn": "spawn_wolf"})"));
  App::LoadMap();
  UntilShown();
  App::LoadLevel(std::string(kPlace));
  UntilShown();
  ASSERT_GT(rt::World::current().All<gameobject::Enemy_BT>().size(), 1u);
  for (const auto* system : rt::World::current().All<rt::ParticleSystem>()) EXPECT_NE(system->object().name(), "ink");
}

TEST_F(Ink, RemainsShrinkBeforeTheyGo) {
  for (const char* id : {"enemy_puffball", "enemy_pudding"}) {
    SCOPED_TRACE(id);
    Play(Yard(id));
    const auto remains = [] {
      const auto effects = rt::World::current().All<AutoEffect>();
      const auto found = std::ranges::find_if(effects, [](AutoEffect* effect) {
        return effect->object().name() == "husk" || effect->object().name() == "plate";
      });
      return found == effects.end() ? nullptr : *found;
    };
    game::TQEvents::SendA2A_Die("foe", game::DamageType::Hit);
    Until("the remains", remains);
    float size = 0;
    for (; remains(); Frames()) size = BoundsOf(remains()->object()).extents.Length();
    EXPECT_LT(size, 0.1f);
  }
}

}  // namespace creatures_test
