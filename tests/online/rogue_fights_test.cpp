// Rogues: fights, effects and rewards.

#include "engine/components/actions.h"
#include "kit/event_samples.h"
#include "net/bytes_in_use.h"
#include "rogues.h"
#include "services/social/social.h"
#include "shell/saves/saves.h"
#include "world/effects/net_object.h"

namespace online_test {

using RogueFights = Rogues;

TEST_F(RogueFights, GuestCannotDestroyDefendedObjects) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const rt::Vec3 beside = guest.position() + rt::Vec3{2, 0, 2};
  const std::string base = Add("hp_base_gloamfen", beside), lectern = Add("hp_lectern", beside),
                    train = Add("inter_train", beside), yetToCome = Add("hp_barrel", beside);
  P::SendM2A_Activate(yetToCome, false);
  Wait(0.5f);
  for (const std::string& target : {base, lectern, train, yetToCome}) {
    for (game::DamageType cause : {game::DamageType::Fall, game::DamageType::Hit})
      guest.Do([&] {
        P::SendA2A_Hit(guest.heroID(), {.target = target, .damageType = cause, .damage = 1e9f});
        P::SendA2A_Die(target, cause);
      });
    Wait(0.5f);
    EXPECT_TRUE(App::game()->location()->Exist(target)) << target;
  }
  TakeErrors();
}

// A newcomer's game can't tell yet where the others have been, nor for how long a boss has been immune.
TEST_F(RogueFights, GuestCannotFakeCreatureDeathsForJoiningPlayer) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::string far = Add("enemy_wolf", guest.position() + rt::Vec3{60, 0, 0}),
                    immune = Add("enemy_toll_keeper", guest.position() + rt::Vec3{8, 0, 2});
  P::SendM2A_EnemySetImmune(immune, true);
  Wait(3);
  Player& newcomer = Join();
  afterFrame = [&] {
    guest.Do([&] {
      for (const std::string& target : {far, immune}) {
        const P::HitParams blow{target, game::DamageType::Hit, 1e5f};
        App::server().SendGameEvent(Group::Others, guest.heroID(), A2A_Hit, game::PackedRecord::Pack(blow));
        App::server().SendGameEvent(Group::Others, target, A2A_Die, game::DamageType::Hit);
      }
    });
  };
  UntilPlaying(newcomer);
  Wait(3);
  afterFrame = nullptr;
  for (Player* honest : {party[0], &newcomer}) EXPECT_TRUE(honest->Alive(far) && honest->Alive(immune));
  TakeErrors();
}

TEST_F(RogueFights, DisplayedHealthIsCapped) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  guest.Do([&] {
    ByteStreamBuffer params(1000);
    params.WriteInt(ActorOf(guest));
    for (std::string_view key : {CoopPlayer::HEALTH_PARAM, CoopPlayer::MAX_HEALTH_PARAM}) {
      params.WriteString(key);
      params.WriteInt(2'000'000'000);
    }
    App::server().SendEvent(PlayerParams, rt::Value::Box(params.CloneData()), Group::Others);
  });
  Wait(0.5f);
  const CoopPlayer& shown = *App::coop()->GetPlayer(guest.heroID());
  EXPECT_GT(shown.health(), 100);
  EXPECT_LT(shown.health(), 1000);
  EXPECT_EQ(shown.health(), shown.maxHealth());
}

TEST_F(RogueFights, GuestsBombsKillNeitherHeroesNorDefendedObjects) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string lectern = Add("hp_lectern", host.position() + rt::Vec3{0, 0, 2});
  Put(guest, Bag::Backpack, "item_bomb", 20);
  const float health = host.hero().health();
  const rt::Vec3 place = host.position();
  auto put = [](Player& hero, rt::Vec3 at) {
    P::SendM2A_Transform(hero.heroID(), game::Transformation(game::Position(at), game::Rotation::ZERO));
  };
  for (bool leaves : {false, true}) {
    SCOPED_TRACE(leaves);
    put(host, place);
    put(guest, place);
    for (int bomb = 0; bomb < 6; ++bomb) {
      guest.Do([&] { P::SendA2M_TakeToHandFromBackpack(guest.heroID(), {Bag::Backpack, "item_bomb"}); });
      Wait(0.2f);
      const std::string lit = App::game()->InHand(guest.heroID());
      guest.Do([&] { P::SendA2M_DropFromHand(guest.heroID(), lit); });
      Wait(0.2f);
    }
    put(guest, place + rt::Vec3{-6, 0, 0});
    if (leaves) guest.Do(&App::LoadMainMenu);
    Wait(4);
    EXPECT_TRUE(host.hero().alive());
    EXPECT_LT(host.hero().health(), health / 2);
    EXPECT_TRUE(App::game()->location()->Exist(lectern));
    host.hero().SetHealth(health);
  }
  TakeErrors();
}

TEST_F(RogueFights, KegsHitByGuestKillNobody) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string keg = Add("inter_powder_keg", host.position() + rt::Vec3{1, 0, 1});
  Wait(0.5f);
  host.hero().SetHealth(5);
  guest.Do([&] { P::SendA2A_Hit(guest.heroID(), {.target = keg, .damage = 1000}); });
  Wait(1);
  EXPECT_FALSE(App::game()->location()->Exist(keg));
  EXPECT_EQ(host.hero().health(), 1);
  TakeErrors();
}

// It is the bomb of whoever has put it down last.
TEST_F(RogueFights, GuestCannotKillHostWithHostsOwnBomb) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  Put(host, Bag::Backpack, "item_bomb", 1);
  P::SendA2M_TakeToHandFromBackpack(host.heroID(), {Bag::Backpack, "item_bomb"});
  Wait(0.3f);
  const std::string bomb = App::game()->InHand(host.heroID());
  P::SendA2M_DropFromHand(host.heroID(), bomb);
  Wait(0.3f);
  guest.Do([&] { P::SendA2M_TakeToHand(guest.heroID(), bomb); });
  Wait(0.3f);
  EXPECT_EQ(App::game()->InHand(bomb), guest.heroID());
  guest.Do([&] { P::SendA2M_DropFromHand(guest.heroID(), bomb); });
  host.hero().SetHealth(5);
  Wait(4);
  EXPECT_EQ(host.hero().health(), 1);
  TakeErrors();
}

// Such as a card with the words of a boss on every screen, or a hundred blasts before a friend's eyes.
TEST_F(RogueFights, GuestCanCreateOnlyHeroEffects) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto shown = [&](std::string_view effect) {
    const std::size_t before = rt::World::current().All<gameobject::NetObject>().size();
    for (int i = 0; i < 60; ++i) guest.Do([&] { App::coop()->SendCreateGameObject(effect, guest.position(), {}); });
    Wait(0.3f);
    return rt::World::current().All<gameobject::NetObject>().size() - before;
  };
  EXPECT_EQ(shown("Effects/Creatures/outcry"), 0u);
  EXPECT_EQ(shown("Effects/explosion"), 0u);
  EXPECT_LE(shown("Effects/Hero/still"), 40u);
  TakeErrors();
}

TEST_F(RogueFights, GuestsInvalidEffectsTakeNoMemory) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  int number = 0;
  auto invent = [&] {
    const std::size_t before = BytesInUse();
    for (int frame = 0; frame < 900; ++frame) {
      guest.Do([&] {
        for (int i = 0; i < 3; ++i)
          App::coop()->SendCreateGameObject(fmt::format("Effects/Hero/{:0900}", ++number), guest.position(), {});
      });
      Frames();
    }
    return double(BytesInUse()) - double(before);
  };
  invent();
  EXPECT_LT(invent(), 1e6);
  TakeErrors();
}

// The cameras are above the heroes: an effect right in front of one would hide the whole scene.
TEST_F(RogueFights, GuestsEffectsStayNearHisHero) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const rt::Vec3 here = guest.position();
  auto effects = [] { return rt::World::current().All<gameobject::NetObject>(); };
  auto make = [&](std::string_view path, rt::Vec3 place, rt::Quat rotation = {}) {
    return guest.Do([&] { return App::coop()->SendCreateGameObject(path, place, rotation); });
  };
  const rt::Quat onItsSide = rt::Quat::Euler(-60, 0, 0);
  for (auto [path, place, rotation] : {std::tuple("Effects/fog", here, rt::Quat()),
                                       {"Effects/Hero/still", here + rt::kUp * 3, {}},
                                       {"Effects/Hero/still", here + rt::Vec3{70, 0, 0}, {}},
                                       {"Effects/Hero/still", here, onItsSide}}) {
    make(path, place, rotation);
    Wait(0.2f);
    EXPECT_EQ(effects().size(), 0u) << path;
  }

  const int still = make("Effects/Hero/still", here);
  auto tell = [&](std::string_view message, const rt::Value& param) {
    guest.Do([&] { App::coop()->SendGameObjectMessage(still, message, param); });
    Wait(0.2f);
  };
  const auto above = std::make_shared<game::Transformation>(rt::Vec3{0, 2, -2}, rt::Quat());
  tell("setParent", host.heroID());
  tell("setLocalT", above);
  ASSERT_EQ(effects().size(), 1u);
  EXPECT_LT(rt::Distance(effects()[0]->transform().position(), here), 0.1f);
  tell("setParent", guest.heroID());
  tell("setLocalT", above);
  tell("setLocalT", std::make_shared<game::Transformation>(rt::Vec3(), onItsSide));
  guest.Run({1, 0}, 0.5f);
  Wait(1);
  EXPECT_LT(rt::Distance(effects()[0]->transform().position(), guest.position()), 0.5f);
  EXPECT_GT((effects()[0]->transform().rotation() * rt::kUp).y, 0.9f);

  for (int i = 0; i < 100; ++i) make("Effects/HeroSkill_TornadoAttack", host.position());
  Wait(0.5f);
  EXPECT_LT(effects().size(), 8u);
  TakeErrors();
}

// Nor that of a player who has just arrived. He can't tell yet where the guest's hero was when it made an effect, so
// that none is an error.
TEST_F(RogueFights, GuestCannotCoverNewcomersScreenWithEffects) {
  Party party = PlayOnline(Yard(), 2);
  Player &guest = *party[1], &newcomer = Join();
  UntilPlaying(newcomer);
  const int actor = ActorOf(newcomer);
  const rt::Vec3 here = guest.position();
  int number = 0;
  for (rt::Vec3 place : {here, here + rt::Vec3{0, 11, -11}, here + rt::Vec3{70, 0, 0}}) {
    ByteStreamBuffer effect(1000);
    effect.WriteString("Effects/Hero/still");
    effect.WriteInt(CoopIDOf(guest) | ++number << 2);
    effect.WritePosition(game::Position(place));
    effect.WriteRotation(game::Rotation::ZERO);
    guest.Do(
        [&] { App::server().SendEvent(CreateGameObject, rt::Value::Box(effect.CloneData()), std::vector{actor}); });
    Wait(0.4f);
    EXPECT_EQ(newcomer.Do([] { return rt::World::current().All<gameobject::NetObject>().size(); }), 1u) << number;
  }
}

TEST_F(RogueFights, RepeatedFreezeShowsOneIceBlock) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::string wolf = Add("enemy_wolf", guest.position() + rt::Vec3{3, 0, 0});
  Wait(1);
  for (int i = 0; i < 40; ++i) {
    guest.Do([&] { P::SendA2A_Freeze(guest.heroID(), {.target = wolf, .duration = 100}); });
    Frames(2);
  }
  Wait(0.5f);
  for (Player* player : party) {
    const auto effects = player->Do([] { return rt::World::current().All<TimedActions>(); });
    EXPECT_EQ(std::ranges::count(effects, "FreezeEffect", [](auto* effect) { return effect->object().name(); }), 1);
  }
  TakeErrors();
}

TEST_F(RogueFights, HostCannotGrantUnlimitedExperience) {
  Party party = PlayOnline(Yard(), 2);
  for (int i = 0; i < 100; ++i) P::SendM2A_AddExperience(party[1]->heroID(), i % 2 ? 100'000 : 1500);
  Wait(2);
  EXPECT_LT(party[1]->hero().level(), 10);
  TakeErrors();
}

TEST_F(RogueFights, HostCannotGrantAchievementsOfOtherLocations) {
  Party party = PlayOnline(Yard(R"(
treasure:
  wait var found = true
  achieve digTreasure
)"),
                           2);
  Player& guest = *party[1];
  auto has = [&](std::string_view id) { return guest.Do([&] { return App::social()->IsAchievementComplete(id); }); };
  for (int i = 0; i < 5; ++i) {
    for (std::string_view id : {"digTreasure", "questSavePrincessFinal", "survivalGraveyard"})
      P::SendM2A_CompleteAchievement(id);
    P::SendM2A_OnSecretFound();
    P::SendM2A_LocationCompleted("level_random_dungeon");
    P::SendM2A_OpenLocation({}, "level_gloamfen_01");
  }
  Wait(1);
  EXPECT_TRUE(has("digTreasure"));
  for (std::string_view id :
       {"questSavePrincessFinal", "survivalGraveyard", "findSecrets", "completeDungeons", "openGloamfen"})
    EXPECT_FALSE(has(id)) << id;
  TakeErrors();
}

TEST_F(RogueFights, GuestGetsRegionAchievementOnlyIfHostBeatBoss) {
  Party party = PlayOnline(Yard(), 2);
  auto goToTheMap = [&] {
    App::LoadMap();
    Wait(1);
    UntilShown();
  };
  auto hasTrophy = [&] {
    Wait(1);
    return party[1]->Do([] { return App::social()->IsAchievementComplete("openGloamfen"); });
  };
  goToTheMap();
  P::SendM2A_OpenLocation({}, "level_gloamfen_01");
  EXPECT_FALSE(hasTrophy());
  App::game()->gameVariables()->SetGlobalQuestVariable("goblin_boss_kill", "true");
  goToTheMap();
  EXPECT_TRUE(hasTrophy());
}

}  // namespace online_test
