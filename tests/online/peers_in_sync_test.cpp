// What one player does, as the others see it.

#include "characters/creatures/creature_host.h"
#include "characters/hero/hero.h"
#include "data/game_item_manager.h"
#include "engine/sound/music_manager.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/location/markers.h"
#include "game/location/targets.h"
#include "online_test.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/audio/audio_source.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/text.h"
#include "stage/signs.h"
#include "stage/targets/damage.h"
#include "ui/hud/tasks/fight_line.h"
#include "world/drops/drop_object.h"
#include "world/effects/fireball.h"
#include "world/interaction/hio_carried_item.h"
#include "world/interaction/platform_object.h"
#include "world/interaction/train.h"

namespace online_test {

using gameobject::StoneBossFireball;

// Checks that the players of one shared game agree on what happens in it, from carried boxes and
// doors to health, drops, music and guests who join late. A test gathers a Party, acts through a
// Player or through TQEvents, waits for the news to cross, then compares what different machines
// hold. Code inside a player's Do works on that player's copy of the game, while code outside it
// works on that of the first player, who hosts. The line settings (delay, jitter, loss, cut) make
// messages late or lost, so the wait before a comparison has to outlast them.
class PeersInSync : public OnlineTest {
 protected:
  // A row of boxes to run past, and something to guard against.
  Party Meet(int players, double delay) {
    Party party = PlayOnline(Yard(), players);
    // Set after the party is playing, so these delays do not apply while it gathers. Each line
    // gets half the delay and a third of that as jitter: Meet(3, 0.15) gives 0.075 and 0.025.
    for (int i = 0; i < players; ++i) line(i) = {.delay = delay / 2, .jitter = delay / 6};
    return party;
  }
  static std::pair<float, int> HealthOf(Player& hurt, Player& viewer) {  // in the model, and in the corner
    // hurt is passed by reference, but both lookups run as the viewer, so the pair is what the
    // viewer's machine believes about that hero.
    return viewer.Do([&] {
      return std::pair(App::game()->GetHero(hurt.heroID())->health(), App::coop()->GetPlayer(hurt.heroID())->health());
    });
  }
  // Where the game model has the object, as opposed to ShownAt. The two can differ on one machine,
  // so the box test checks both.
  static rt::Vec3 InModel(Player& player, const std::string& loid) {
    return player.Do([&] { return App::game()->location()->GetObject(loid)->transform().position.asVector(); });
  }
  static void ExpectDropsInOnePlace(const Party& party) {
    // Walks the first player's list, so a drop that exists on a guest alone is not looked at here.
    // Callers run ExpectAllAlike before it.
    for (auto& [loid, object] : App::game()->location()->objects) {
      if (!object->behaviorAs<location::Drop>()) continue;
      for (Player* player : party)
        EXPECT_LT(rt::Distance(ShownAt(*party[0], loid), ShownAt(*player, loid)), 0.1f) << player->machine().name();
    }
  }
};

TEST_F(PeersInSync, BoxPutDownWhileRunningLandsInSamePlaceForAll) {
  Party party = Meet(3, 0.15);
  // The box goes from guest to host and back to the guest, so it is picked up both by the one who
  // last put it down elsewhere and by the other side. Each round starts where the last one left
  // the box.
  for (Player* carrier : {party[1], party[0], party[1]}) {
    SCOPED_TRACE(carrier->machine().name());
    carrier->Use("box");
    // Run towards the lever's side of the yard: a carrier west of it goes east, and otherwise
    // west.
    const bool east = carrier->position().x < party[0]->PlaceOf("lever").x;
    carrier->Steer({east ? 1.f : -1.f, 0});
    carrier->Wait(0.5f);
    // The direction is still held here and for another 0.3 s, so the box leaves the hands of a
    // moving hero whose position the others know with a delay.
    carrier->Tap(ControlType::Action);
    carrier->Wait(0.3f);
    carrier->Rest();
    Wait(3);
    for (Player* player : party) {
      // The carrier's own view is the reference, even when the carrier is a guest. The next check
      // holds the model to the same place, since a box may look right and still be elsewhere in
      // the model.
      EXPECT_LT(rt::Distance(ShownAt(*player, "box"), ShownAt(*carrier, "box")), 0.05f);
      EXPECT_LT(rt::Distance(InModel(*player, "box"), ShownAt(*carrier, "box")), 0.05f);
    }
  }
}

TEST_F(PeersInSync, ShieldBlocksHitOnEveryScreen) {
  Party party = Meet(2, 0.4);
  Player& bob = *party[1];
  bob.Do([&] {
    // The same instance must be put in the backpack and then equipped, since the event names it by
    // its instance ID.
    auto shield = gameitem::GameItemManager::CreateGameItem("shield_01");
    App::game()->PutToBackpack(bob.heroID(), shield, 1);
    TQEvents::SendS2S_EquipItem(bob.heroID(), shield->instanceID());
  });
  bob.WalkTo("lever", 1.5f);
  // The hits below name the lever as their source, so the shield is turned towards it.
  bob.Face("lever");
  Wait(1);
  const auto before = HealthOf(bob, bob);
  bob.Hold(ControlType::Block);
  // Meet(2, 0.4) puts 0.2 s on each line, with jitter of about 0.07, so a hit after 0.1 s is sent
  // before word of the raised shield can arrive. The second comes when the block is long known.
  for (const float seconds : {0.1f, 1.f}) {  // at first the master can't see it yet
    Wait(seconds);
    TQEvents::SendA2A_Hit("lever", {.target = bob.heroID(), .damageType = game::DamageType::Hit, .damage = 1});
    Wait(1);
    // Compared exactly, in the model and in the corner: a blocked hit may not cost even a
    // fraction, nor show for one viewer alone.
    for (Player* viewer : party) EXPECT_EQ(HealthOf(bob, *viewer), before) << seconds;
  }
}

// It passes walls, as bombs do.
TEST_F(PeersInSync, GuestsLightningHurtsCreatureBehindGate) {
  Party party = PlayOnline(Place(R"("rows": ["#####", "#.k.#", "##g##", "#.@.#", "#...#", "#####"],
      "legend": {"k": {"id": "keeper", "item": "enemy_toll_keeper"}, "g": {"id": "gate", "item": "inter_gate"}})"),
                           2);
  // Captures nothing and looks the keeper up anew, so the same lambda serves each machine through
  // Do.
  auto health = [] { return App::game()->location()->GetBehavior<location::ITarget>("keeper")->health(); };
  const float before = health();
  Wait(2);
  // Sent from the guest's machine, with the gate standing between its hero and the keeper.
  party[1]->Do([&] {
    TQEvents::SendA2A_Hit(party[1]->heroID(),
                          {.target = "keeper", .damageType = game::DamageType::HitNotBlockable, .damage = 50});
  });
  Wait(0.5f);
  // Of the 50 points asked for, more than 10 must count. The margin leaves room for a reduced blow
  // but not for a mere rounding difference.
  for (Player* player : party) EXPECT_LT(player->Do(health), before - 10);
}

// A boss has more health in a larger party, so a blow is a smaller share of it.
TEST_F(PeersInSync, BossHealthMatchesWhenFriendJoinsAndLeaves) {
  Party party = PlayOnline(Place(R"("rows": ["#####", "#.k.#", "##g##", "#.@.#", "#...#", "#####"],
      "legend": {"k": {"id": "keeper", "item": "enemy_toll_keeper"}, "g": {"id": "gate", "item": "inter_gate"}})"),
                           2);
  for (int i = 0; i < 2; ++i) line(i) = {.delay = 0.2};
  auto boss = [] { return App::game()->location()->GetBehavior<location::Enemy>("keeper"); };
  // A share of the maximum and not points, because the maximum changes with the size of the party.
  auto health = [&] { return boss()->health() / boss()->maxHealth(); };
  // One blow of 20 from each of the first two players, each sent from its own machine, then a few
  // frames so that rounds follow one another while earlier blows are still under way.
  auto strike = [&] {
    for (Player* player : {party[0], party[1]})
      player->Do([&] {
        TQEvents::SendA2A_Hit(player->heroID(),
                              {.target = "keeper", .damageType = game::DamageType::HitNotBlockable, .damage = 20});
      });
    Frames(5);
  };
  auto expectAlike = [&](const char* when) {
    // Skips the first player, whose value is the one the guests are measured against. The list is
    // built anew at each call, so it follows those who join and leave.
    for (Player* guest : Party(party.begin() + 1, party.end()))
      EXPECT_NEAR(guest->Do(health), health(), 0.00005f) << when;
  };
  Wait(2);
  // The newcomer is struck into the fight: blows go on for as long as it loads, so its starting
  // health and the blows that follow have to fit together.
  party.push_back(&Join());
  while (!party[2]->isPlaying()) strike();
  // Twenty rounds of two blows of 20 ask for 800 points after the boss has been adjusted to three
  // players. The same is repeated once the third has left.
  for (int i = 0; i < 20; ++i) strike();
  Wait(1.5f);
  expectAlike("one has come");

  party[2]->Do([] { App::LoadMainMenu(); });
  // He is no longer in the location, so expectAlike must not ask him for the boss.
  party.pop_back();
  for (int i = 0; i < 20; ++i) strike();
  Wait(1.5f);
  expectAlike("he has gone");

  // Changes the guest's copy alone, both its health and its tally of damage taken. The host's
  // value stays as it was, and the guest has to come back to it.
  party[1]->Do([&] { boss()->OnDamage(50, {}), boss()->damageTaken += 50; });  // a blow that the others have refused
  Wait(2.5f);
  expectAlike("a blow has counted for one alone");
  // Without these bounds the comparisons could pass on a boss that was never hurt or was already
  // dead.
  EXPECT_GT(health(), 0.1f);
  EXPECT_LT(health(), 0.9f);

  // Each machine takes its own health less 0.3, so 119.7 out of 120, which aims at a remainder of
  // less than one point but above zero.
  for (Player* player : party) player->Do([&] { boss()->OnDamage(boss()->health() - 0.3f, {}); });
  Wait(1.5f);
  expectAlike("it has hardly any left");
}

// A packet is lost, so the guest's copy of the creature has burst and is gone when the hit arrives.
TEST_F(PeersInSync, DamageByBurstingCreatureMatchesForGuest) {
  Party party = PlayOnline(Yard(), 2);
  const rt::Vec3 beside = party[0]->position() + rt::Vec3{0, 0, 2};
  // Both stand on the same spot, so the burst is centred on the object whose health is compared.
  const std::string guarded = Add("hp_base_gloamfen", beside), puffball = Add("enemy_puffball", beside);
  Wait(1);
  auto health = [&] { return App::game()->location()->GetBehavior<location::ITarget>(guarded)->health(); };
  const float full = health();
  // Run as the guest, before the explosion below, so that the puffball goes from its copy first.
  party[1]->Do([&] { TQEvents::SendS2S_DeathShown(puffball, game::DamageType::Unknown); });
  // Names the puffball as the one that explodes, so the guest gets damage from something it can no
  // longer look up.
  GameHelpers::Explode(20, 5, beside, puffball);
  Wait(0.5f);
  // Confirms the condition the test rests on: if the guest still had the creature, equal health
  // would prove nothing about this case.
  EXPECT_FALSE(party[1]->Do([&] { return App::game()->location()->Exist(puffball); }));
  EXPECT_LT(health(), full);
  EXPECT_EQ(party[1]->Do(health), health());
}

TEST_F(PeersInSync, PlayersOpeningSameChestAtOnceDoNotGetStuck) {
  Party party = Meet(3, 0.1);
  // Walking takes time, so both are brought to the chest first. The taps come in a loop of their
  // own and fall together, before either guest can hear of the other's.
  for (Player* player : {party[1], party[2]}) player->Approach("chest");
  for (Player* player : {party[1], party[2]}) player->Tap(ControlType::Action);
  Wait(3);
  for (Player* player : {party[1], party[2]})
    EXPECT_EQ(player->Do([&] { return GameItemObject::GetByLOID<gameobject::Hero>(player->heroID())->state(); }),
              gameobject::Hero::State::Idle);
}

TEST_F(PeersInSync, LateGuestSeesHealthBarsOfDamagedObjects) {
  const std::string place = Place(R"("rows": ["###########", "#@.......k#", "#.w......c#", "###########"],
      "legend": {"k": {"id": "keeper", "item": "enemy_toll_keeper"}, "w": {"id": "wall", "item": "hp_defense_wall"},
                 "c": {"id": "whole", "item": "hp_defense_wall"}})");
  Player& ann = *PlayOnline(place, 1).front();
  Wait(0.5f);
  for (const char* hurt : {"keeper", "wall"})
    TQEvents::SendA2A_Hit(ann.heroID(), {.target = hurt, .damageType = game::DamageType::Explosion, .damage = 50});
  Wait(0.5f);
  Player& late = Join();
  UntilPlaying(late);
  Wait(0.5f);
  // A full bar is left out by the value below 1, so the untouched third object does not count even
  // if its bar is shown. That leaves the keeper and the wall, hence 2.
  auto barsOfTheHurt = [] {
    return std::ranges::count_if(rt::World::current().All<ui::ProgressBar>(), [](const ui::ProgressBar* bar) {
      return bar->name() == "HealthBar" && bar->object().activeInHierarchy() && bar->_Slider->value() < 1;
    });
  };
  // The player who saw the hits is checked first; otherwise a miscount on both sides would look
  // like a fault of joining late.
  EXPECT_EQ(ann.Do(barsOfTheHurt), 2);
  EXPECT_EQ(late.Do(barsOfTheHurt), 2);
}

TEST_F(PeersInSync, LateGuestSeesBrokenTrainAndFriendsPoses) {
  Party party = PlayOnline(EngineYard(), 2);
  TQEvents::SendA2A_Hit("wolf", {.target = "train", .damageType = game::DamageType::Hit, .damage = 1000});
  party[1]->Hold(ControlType::Block);
  Wait(2);
  // Joins two seconds after the train was struck and the shield raised, so it must learn both from
  // the present state and not from the events.
  Player& late = Join();
  UntilPlaying(late);
  Wait(1);
  for (const std::string& loid : {std::string("train"), party[1]->heroID()}) {
    // Compares the tag of the animation state that is playing, which stands for the pose without
    // asking for the same moment within it.
    auto state = [&] { return Object(loid)->object().GetInChildren<rt::Animator>()->state().tagHash; };
    EXPECT_EQ(late.Do(state), party[1]->Do(state)) << loid;
  }
  // The newcomer starts the repair itself, so it has to be able to act on the broken train and not
  // just show it. The sound must then play for the others too.
  late.Approach("train");
  late.Tap(ControlType::Action);
  Wait(1);
  party.push_back(&late);
  for (Player* player : party)
    EXPECT_TRUE(
        player->Do([] { return dynamic_cast<gameobject::Train*>(Object("train"))->_RepairingSound->isPlaying(); }));
}

TEST_F(PeersInSync, LateGuestSeesThingsWhereTheyCameToRest) {
  Party party = PlayOnline(Place(R"("rows": ["########", "#@....w#", "########"],
      "legend": {"w": {"id": "wood", "item": "inter_firewood"}})"),
                           1);
  Wait(1);
  Player& late = Join();
  UntilPlaying(late);
  // A reference to the host's object. It is moved directly through its transform after the guest
  // has begun to play, and the guest's own object is looked up separately in Do.
  rt::Transform& wood = Object("wood")->object().transform();
  wood.SetPosition(wood.position() + rt::Vec3{-2, 0, 0});
  Wait(1);
  EXPECT_LT(Distance(late.Do([] { return Object("wood")->object().transform().position(); }), wood.position()), 0.1f);
}

TEST_F(PeersInSync, BossMusicAndHealthBarMatchForAll) {
  // The hero, ten cells, the keeper and way.substr(12) make 1 + 10 + 1 + 28 = 40, the width of the
  // rows above and below.
  const std::string way(40, '.');
  Party party = PlayOnline(Place(fmt::format(R"("rows": ["#{0}#", "#@..........k{1}#", "#{0}#"],
      "legend": {{"k": {{"id": "keeper", "item": "enemy_toll_keeper"}}}})",
                                             way, way.substr(12)),
                                 R"(
din:
  wait state keeper = fights
  music Music/boss
  wait not state keeper = fights
  music "#default"
  goto din
)"),
                           2);
  // Music, health bar and name line are read together, so a machine on which just one of them lags
  // behind fails. The keeper must still be found by its ID, even after its death below.
  auto marks = [] {
    const auto* bar = GameItemObject::GetByLOID<gameobject::CreatureHost>("keeper")->healthBar();
    const auto& name = *rt::World::current().All<ui::FightLine>().front()->_Name;
    return std::tuple(MusicManager::GetLastStartedPlayingClip()->path() == "Music/boss",
                      bar->object().activeInHierarchy(), !name.text().empty());
  };
  auto expectAll = [&](bool fights) {
    for (Player* player : party) EXPECT_EQ(player->Do(marks), std::tuple(fights, fights, fights));
  };
  Wait(2);
  expectAll(false);
  // Starts the fight by running east towards the keeper, which stands out of reach of the first
  // check.
  party[0]->Run({1, 0}, 3.5f);
  Wait(1);
  expectAll(true);
  // Changed before the third player exists, so the newcomer meets a fight already under way at a
  // difficulty it was not told of at the time.
  App::game()->SetDifficulty(game::GameDifficulty::Hard);
  // emplace_back returns the stored pointer, so the newcomer is in the party and included in each
  // expectAll from here on.
  UntilPlaying(*party.emplace_back(&Join()));
  Wait(1);
  expectAll(true);

  // This time the change comes with three machines playing, and the keeper's maximum health has to
  // follow on each.
  App::game()->SetDifficulty(game::GameDifficulty::Easy);
  Wait(1);
  auto health = [] { return App::game()->location()->GetBehavior<location::ITarget>("keeper")->maxHealth(); };
  for (Player* player : party) EXPECT_EQ(player->Do(health), health());

  TQEvents::SendA2A_Die("keeper", {});
  Wait(1.5f);
  expectAll(false);
}

TEST_F(PeersInSync, JoiningGuestSeesHealthOfFriendHitMeanwhile) {
  Party party = Meet(2, 0.15);
  Player& bob = *party[1];
  const float before = bob.hero().health();
  party.push_back(&Join());
  // Sent right after Join, while the newcomer is still loading, so the loss of health falls
  // between its first news of the game and its first frame of play.
  bob.Do([&] {
    TQEvents::SendA2A_Hit("lever", {.target = bob.heroID(), .damageType = game::DamageType::Hit, .damage = 30});
  });
  UntilPlaying(*party[2]);
  Wait(1);
  // Makes sure the hit counted, since equal but untouched health would satisfy the next check as
  // well.
  EXPECT_LT(bob.hero().health(), before);
  for (Player* viewer : party) EXPECT_EQ(HealthOf(bob, *viewer), HealthOf(bob, bob));
}

TEST_F(PeersInSync, HatPutOnWhileLeavingShowsInNextLocation) {
  const std::string next = Cave();
  Party party = Meet(2, 0);
  Player& bob = *party[1];
  bob.Do([&] { Give(bob, "hat_hood", 1); });
  // Read while the hat still lies in the slot. Each later round puts on or takes off this same
  // instance.
  const std::string hat = bob.hero().backpack().GetSlot(0)->item()->instanceID();
  // The number is both the gap in frames and the choice of action. Even rounds put the hat on and
  // go to the cave, odd ones take it off and come back: round 3 takes it off, waits 3 frames and
  // expects no hat.
  for (int frames = 0; frames < 8; ++frames) {
    const bool puts = frames % 2 == 0;
    bob.Do([&] {
      puts ? TQEvents::SendS2S_EquipItem(bob.heroID(), hat) : TQEvents::SendS2S_UnequipItem(bob.heroID(), hat);
    });
    Frames(frames);
    App::LoadLevel(puts ? next : std::string(kPlace));
    UntilShown();
    Wait(1);
    for (Player* player : party)
      EXPECT_EQ(player->Do([&] { return App::game()->GetHero(bob.heroID())->hat() != nullptr; }), puts) << frames;
  }
}

TEST_F(PeersInSync, HitWhileLeavingDamagesNothingInNextLocation) {
  const std::string place =
      Place(R"("rows": ["######", "#.@w.#", "######"], "legend": {"w": {"id": "wall", "item": "hp_defense_wall"}})");
  Party party = PlayOnline(place, 3);
  auto strike = [&](Player& player) {
    player.Do([&] {
      TQEvents::SendA2A_Hit(player.heroID(), {.target = "wall", .damageType = game::DamageType::Hit, .damage = 1});
    });
  };
  // Loads the same place again, so the next location has a wall with the same ID and a late hit
  // would find a target there.
  App::LoadLevel(place);
  // Strikes once per frame for ten frames. Each guest stops as soon as it is no longer playing,
  // which need not be the same frame for both.
  for (int frame = 0; frame < 10; ++frame, Frames())
    for (Player* guest : {party[1], party[2]})
      if (guest->isPlaying()) strike(*guest);
  UntilShown();
  Wait(1);
  ExpectAllAlike(party);
}

TEST_F(PeersInSync, HeroDyingWhileLeavingIsAliveInNextLocation) {
  Party party = Meet(2, 0);
  const std::string ann = party[0]->heroID();
  // The gap between the deadly hit and the departure runs from 0 to 3 frames. Each round needs the
  // hero alive again from the round before.
  for (int frames = 0; frames < 4; ++frames) {
    TQEvents::SendA2A_Hit({}, {.target = ann, .damageType = game::DamageType::Hit, .damage = 1000});
    Frames(frames);
    App::LoadLevel(std::string(kPlace));
    UntilShown();
    Wait(1);
    for (Player* player : party)
      EXPECT_EQ(player->Do([&] { return GameItemObject::GetByLOID<gameobject::Hero>(ann)->state(); }),
                gameobject::Hero::State::Idle)
          << frames;
  }
}

TEST_F(PeersInSync, PlayerWhoLeftIsGoneForGuestStillLoading) {
  const std::string next = Cave();
  Party party = Meet(2, 0);
  // A copy of the ID, because it is needed after that player's machine has been closed.
  const std::string bob = party[1]->heroID();
  Player& late = Join();
  // Stops the newcomer half way: it already has the other player in its copy of the game, so it
  // must be made to forget him and not merely never hear of him.
  late.Until("the late guest's copy of the game",
             [&] { return App::game() && App::game()->GetHero(bob) && App::game()->onLocation(); });
  Close(party[1]->machine());
  Frames(5);
  App::LoadLevel(next);
  // Playing alone is not enough, as the newcomer may get to play in the first location before it
  // follows to the next.
  late.Until("the next location to load", [&] { return late.isPlaying() && late.locationID() == next; });
  Wait(1);
  EXPECT_FALSE(late.Do([&] { return Object(bob) != nullptr; }));
}

TEST_F(PeersInSync, GuestsRaisedMaxHealthMatchesForAll) {
  Party party = Meet(2, 0);
  Player& bob = *party[1];
  // Gives just the experience still needed, which takes him from level 1 to level 2.
  TQEvents::SendM2A_AddExperience(bob.heroID(), bob.hero().GetNextLevelExperience());
  Wait(1);
  EXPECT_EQ(bob.hero().level(), 2);
  EXPECT_TRUE(bob.Sees("Player/_NewLevelObject"));
  EXPECT_FALSE(party[0]->Sees("Partner1/_NewLevelObject"));

  auto fullHealth = [&] { return App::game()->GetHero(bob.heroID())->maxHealth(); };
  // Taken after the new level, so a rise can be credited to the point spent next.
  const int before = fullHealth();
  bob.Do([&] { TQEvents::SendS2S_UseHeroPoint(bob.heroID(), gameitem::Hero::PointType::Health); });
  Wait(1);
  EXPECT_GT(fullHealth(), before);
  EXPECT_EQ(fullHealth(), bob.Do(fullHealth));
}

TEST_F(PeersInSync, BossFireballExplodedByGuestVanishesForAll) {
  Party party = Meet(2, 0.1);
  const rt::Vec3 place = party[0]->position() + rt::kUp * 4;
  auto* stone = gameobject::NetObject::Create<StoneBossFireball>("Effects/stone_boss_fireball", place, {});
  // Launched by the host at its own hero from four units above, so after half a second it has to
  // exist on the guest's machine as well.
  stone->Init("lever", party[0]->heroID(), {}, 1, game::DamageType::Hit);
  auto stones = [] { return rt::World::current().All<StoneBossFireball>(); };
  Wait(0.5f);
  party[1]->Do([&] {
    // ASSERT leaves the lambda and not the test. It keeps stones()[0] from being read in an empty
    // list, and the checks after Do still run.
    ASSERT_EQ(stones().size(), 1u);
    stones()[0]->Explode();
  });
  Wait(0.5f);
  for (Player* player : party) EXPECT_EQ(player->Do(stones).size(), 0u);
}

TEST_F(PeersInSync, UsingAndDroppingSameStackDuplicatesNoItems) {
  Party party = Meet(2, 0.4);
  Player& bob = *party[1];
  constexpr std::string_view kWall = "item_defense_wall";
  Give(bob, kWall, 4);
  Wait(1);
  // Adds up amounts and not objects, since one drop may hold several walls.
  auto dropped = [&] {
    int total = 0;
    for (auto& [loid, object] : App::game()->location()->objects)
      if (auto* drop = object->behaviorAs<location::Drop>(); drop && drop->dropItem->itemID() == kWall)
        total += drop->dropAmount;
    return total;
  };
  // Both events name the same slot and leave in one go, so the drop is asked for before the guest
  // can know what using the item did to the stack.
  bob.Do([&] {
    const int slot = bob.hero().backpack().GetSlotIndex(kWall);
    TQEvents::SendS2S_UseItem(bob.heroID(), {.slot = slot, .backpack = gameitem::Hero::BackpackType::Backpack});
    TQEvents::SendS2S_DropFromBackpack(bob.heroID(), {.type = gameitem::Hero::BackpackType::Backpack, .slot = slot});
  });
  Wait(3);
  const bool held = !App::game()->InHand(bob.heroID()).empty();
  EXPECT_TRUE(held);
  // The wall in hand counts as one, as held converts to 1. Four were given, so three dropped and
  // one held would do, while five would mean a copy was made.
  EXPECT_EQ(bob.Has(kWall) + dropped() + held, 4);
}

// A blow knocks the first bomb out of his hands before the host hears of the second key press.
TEST_F(PeersInSync, EachBombTakenInHandIsRemovedFromBackpack) {
  Party party = Meet(2, 0.4);
  Player& bob = *party[1];
  Give(bob, "item_bomb", 4);
  Wait(1);
  auto use = [&] {
    bob.Do([&] {
      const int slot = bob.hero().backpack().GetSlotIndex("item_bomb");
      TQEvents::SendS2S_UseItem(bob.heroID(), {.slot = slot, .backpack = gameitem::Hero::BackpackType::Backpack});
    });
  };
  use();
  // Shorter than the 0.2 s put on the line, so the second press comes before the first can have
  // been answered.
  Wait(0.15f);
  use();
  // Plays the blow twice: waits until the host sees a bomb in hand, then knocks it out. The single
  // frame lets the event take effect, so the next round does not find the same bomb.
  for (int bomb = 0; bomb < 2; ++bomb) {
    Until(
        "the bomb in the hero's hands", [&] { return !App::game()->InHand(bob.heroID()).empty(); }, 2);
    TQEvents::SendA2M_DropFromHand(bob.heroID(), App::game()->InHand(bob.heroID()));
    Frames();
  }
  Wait(1);
  // Four less the two taken in hand. Three would mean that a bomb was used without being paid for.
  EXPECT_EQ(bob.Has("item_bomb"), 2);
}

TEST_F(PeersInSync, FriendsDialogueDoesNotCloseBackpack) {
  Party party = PlayOnline(Yard(R"(
chat:
  talk npc_smith
    npc: A long story.
    npc: And another.
)"),
                           2);
  Player& bob = *party[1];
  bob.Do([] { App::server().SetPlayerName("Bob"); });
  Give(bob, "item_wood", 7, 5);
  bob.Tap(ControlType::Inventory);
  Frames(5);
  EXPECT_TRUE(bob.Sees("_Inventory/Veil"));
  party[0]->Use("npc_smith");
  Wait(0.5f);
  // Both must hold at once: the backpack stays open and the friend's talk is shown beside it.
  EXPECT_TRUE(bob.Sees("_Inventory/Veil") && bob.Sees("PartyLine/Label"));
  bob.machine().Picture("talk");
  EXPECT_FALSE(party[0]->Sees("PartyLine/Label"));
  // Thrown away while the talk still goes on, and the host must have the drop before it ends.
  bob.Do([&] {
    TQEvents::SendS2S_DropFromBackpack(bob.heroID(), {.type = gameitem::Hero::BackpackType::Backpack, .slot = 5});
  });
  Wait(0.5f);
  EXPECT_EQ(Drops(), 1) << "what he throws away is lost if he leaves before the end of the talk";
}

TEST_F(PeersInSync, DoorLooksAlikeForAllAfterFriendPassed) {
  Party party =
      PlayOnline(Place(R"("rows": ["#########", "#.......#", "####d####", "#.......#", "#..@....#", "#########"],
                                    "legend": {"d": {"id": "door", "item": "inter_house_door"}})"),
                 2);
  // A point past the door on the far side, so the host has to go through it.
  const rt::Vec3 beyond = ShownAt(*party[0], "door") + rt::Vec3{5, 0, 2};
  auto leaf = [] { return Object("door")->object().Find("Model/Leaf")->transform().localRotation(); };
  auto shut = [] { return Object("door")->object().Find("Bar")->activeSelf(); };
  // Serves as the measure of a closed leaf for both machines, which is why the door is first
  // required to be shut.
  const rt::Quat closed = leaf();
  ASSERT_TRUE(shut());
  // Nearly all messages on the guest's line are lost while the door opens and is passed, so the
  // guest may miss the opening, the closing or both.
  line(1).loss = 0.95;
  party[0]->Use("door");
  party[0]->WalkTo(beyond, 0.5f);
  line(1).loss = 0;
  for (int second = 0; second < 5; ++second) {
    Wait(1);
    // Bar and leaf are compared within one machine: the bar may be there exactly when the leaf is
    // closed. The door may shut at different moments, but neither player may see it half one and
    // half the other.
    for (Player* player : party) EXPECT_EQ(player->Do(shut), player->Do(leaf) == closed) << second;
  }
  for (Player* player : party) EXPECT_TRUE(player->Do(shut));
}

// For the guest there is nobody before it for a moment.
TEST_F(PeersInSync, DoorStaysOpenForAllWhileAnyPlayerIsNear) {
  Party party = PlayOnline(
      Place(R"("rows": ["#########", "#.......#", "####d####", "#.......#", "#..@....#", "#.......#", "#########"],
                                    "legend": {"d": {"id": "door", "item": "inter_house_door"}})"),
      2);
  Player &master = *party[0], &guest = *party[1];
  const rt::Vec3 door = ShownAt(master, "door");
  auto shut = [] { return Object("door")->object().Find("Bar")->activeSelf(); };
  guest.Use("door");
  guest.WalkTo(door + rt::Vec3{1.2f, 0, -1.2f}, 0.15f);
  master.WalkTo(door + rt::Vec3{0, 0, -2.8f}, 0.15f);
  // Set once both stand in place, so the delay concerns just the change of places that follows.
  line(1).delay = 0.3;
  Wait(1);
  // The guest walks off as the host steps up to the door. The host's step takes 0.3 s, as long as
  // the delay, so the guest hears of it when it is already leaving.
  guest.Steer({1, 0});
  master.Steer({0, 1});
  Wait(0.3f);
  master.Rest();
  Wait(1.5f);
  for (Player* player : party) EXPECT_FALSE(player->Do(shut));
  // With the host gone too, the door must shut. This rules out a door that passes the check above
  // because it never closes.
  master.Run({0, -1}, 1);
  Wait(1.5f);
  for (Player* player : party) EXPECT_TRUE(player->Do(shut));
}

TEST_F(PeersInSync, ItemsPickedUpDuringLagAreNotLostOrDuplicated) {
  Party party =
      PlayOnline(Place(R"("rows": ["####################", "#.@................#", "####################"])"), 2);
  Player& guest = *party[1];
  const rt::Vec3 start = guest.position();
  // Ten separate drops, one unit apart and starting ten units away, so none is picked up before
  // the run.
  for (int i = 0; i < 10; ++i)
    App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("item_wood"), 1,
                              game::Position(start + rt::Vec3{10 + float(i), 0, 0}), game::Game::DropType::Chest,
                              false);
  Wait(2);
  ASSERT_EQ(guest.Do(&Drops), 10);
  Give(guest, "item_apple", 1, 5);
  // Nothing passes while the guest runs over the drops and throws something away. Everything it
  // did then reaches the host after the line is back.
  line(1).cut = true;
  guest.Run({1, 0}, 5);
  guest.Do([&] {
    TQEvents::SendS2S_DropFromBackpack(guest.heroID(), {.type = gameitem::Hero::BackpackType::Backpack, .slot = 5});
  });
  Frames(3);
  line(1).cut = false;
  Wait(3);
  // Ten pieces of wood and one apple make 11, whether they lie on the ground or in the backpack.
  // Less means a loss, more a duplicate.
  EXPECT_EQ(guest.Has("item_wood") + guest.Has("item_apple") + Drops(), 11);
  EXPECT_EQ(guest.Do([] { return int(rt::World::current().All<gameobject::DropObject>().size()); }), Drops());
  // The total would also be right if the host had refused every pickup, so at least 8 pieces must
  // have stayed with the guest.
  EXPECT_GT(guest.Has("item_wood"), 7);
}

TEST_F(PeersInSync, LateGuestSeesOpenDoorLootAndCarriedBarricade) {
  const std::string place = Place(R"("rows": ["########", "#......#", "#.@..d.#", "#......#", "########"],
                                     "legend": {"d": {"id": "door", "item": "inter_house_door"}})");
  Party party = PlayOnline(place, 1);
  party[0]->Use("door");
  Wait(1);
  // The counter lives in the closure and goes on from call to call, so the last argument runs 1,
  // 2, 3, 4, 0 and round again.
  auto drop = [dropped = 0]() mutable {  // far from who would pick it up
    App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("item_wood"), 1, {3, 0, 3},
                              game::Game::DropType::Chest, false, ++dropped % 5);
  };
  App::game()->PutToBackpack(party[0]->heroID(), gameitem::GameItemManager::CreateGameItem("item_defense_barricade"),
                             1);
  party[0]->Tap(ControlType::QuickPanel1);
  // Drops keep appearing in each frame until the newcomer plays, so some lie there before it joins
  // and others arrive while it loads.
  afterFrame = drop;
  Frames(3);
  party.push_back(&Join());
  UntilPlaying(*party[1]);
  // Stops the drops before the comparison, which needs a state that has come to rest.
  afterFrame = nullptr;
  Wait(2);
  ExpectAllAlike(party);
  for (Player* player : party)
    EXPECT_TRUE(
        player->Do([&] { return GameItemObject::GetByLOID<gameobject::Hero>(party[0]->heroID())->isCarrying(); }));
  auto shut = [] { return Object("door")->object().Find("Bar")->activeSelf(); };
  EXPECT_FALSE(shut());
  EXPECT_FALSE(party[1]->Do(shut));
  ExpectDropsInOnePlace(party);
}

TEST_F(PeersInSync, LateGuestFindsFreshDropsWhereTheyLand) {
  Party party = PlayOnline(Yard(), 2);
  const rt::Vec3 place = party[0]->PlaceOf("lever");
  afterFrame = [&, frames = 0]() mutable {  // not in each frame: the host admits nobody while events are queued
    if (++frames % 4 == 0)
      party[1]->Do([&] {
        App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("item_wood"), 1, game::Position(place),
                                  game::Game::DropType::Chest, false);
      });
  };
  Wait(0.5f);
  party.push_back(&Join());
  UntilPlaying(*party[2]);
  // The hook holds references to party and place, so it must not outlive this test body.
  afterFrame = nullptr;
  Wait(2);
  ExpectAllAlike(party);
  ExpectDropsInOnePlace(party);
}

// On the late joiner's machine, too, it is the box on the plate that counts.
TEST_F(PeersInSync, LateGuestSeesBoxBesidePressurePlateWhereItLies) {
  Player& host = *PlayOnline(Place(R"("rows": ["########", "#......#", "#@.p.az#", "#......#", "########"],
      "legend": {"p": {"id": "plate", "item": "inter_plate"}, "a": {"id": "beside", "item": "inter_box"},
                 "z": {"id": "on", "item": "inter_box"}})"),
                             1)[0];
  const rt::Vec3 plate = host.PlaceOf("plate");
  // The order matters: the box on the plate comes to rest first, and the other is put about one
  // unit from the plate's centre when the plate is already taken.
  for (auto [loid, place] : {std::pair("on", plate), {"beside", plate + rt::Vec3{0.9f, 0, 0.4f}}}) {
    auto* box = GameItemObject::GetByLOID<gameobject::HIO_CarriedItem>(loid);
    // Goes through taking and dropping as a carrier would, and lets the box fall from 0.3 above
    // its place.
    box->OnTake();
    box->transform().SetPosition(place + rt::kUp * 0.3f);
    box->OnDrop({});
    Wait(2);
  }
  Player& late = Join();
  UntilPlaying(late);
  // Looks once a second for six seconds, so a box that starts in the right place and is moved
  // later is noticed too.
  for (int second = 1; second <= 6; ++second) {
    Wait(1);
    for (const char* loid : {"on", "beside"})
      EXPECT_LT(rt::Distance(ShownAt(host, loid), ShownAt(late, loid)), 0.1f) << loid << " after " << second << " s";
  }
}

TEST_F(PeersInSync, PlateHoldsSameBoxForAllIfTwoBoxesArriveAtOnce) {
  Party party = PlayOnline(Place(R"("rows": ["########", "#a@....#", "#...p..#", "#b@....#", "########"],
      "legend": {"p": {"id": "plate", "item": "inter_plate"}, "a": {"id": "first", "item": "inter_box"},
                 "b": {"id": "second", "item": "inter_box"}})"),
                           2);
  const rt::Vec3 plate = party[0]->PlaceOf("plate");
  const std::pair<Player*, const char*> carriers[] = {{party[0], "first"}, {party[1], "second"}};
  for (auto [player, box] : carriers) player->Use(box);
  // They stand on opposite sides, each 2.2 from the plate, so neither is nearer to it.
  for (auto [player, box] : carriers) player->WalkTo(plate + rt::kForward * (player == party[0] ? 2.2f : -2.2f), 0.3f);
  for (auto [player, box] : carriers) player->Face(plate);
  // Comes after the walking and before the taps, so each player puts a box down without having
  // heard of the other's.
  line(1) = {.delay = 0.3};
  for (auto [player, box] : carriers) player->Tap(ControlType::Action);
  Wait(5);
  auto counts = [](Player& player) {
    return player.Do([] {
      auto* item = GameItemObject::GetByLOID<gameobject::PlatformObject>("plate")->item();
      return item ? item->loid() : "";
    });
  };
  // Two empty plates would agree as well, so one box has to be held before the answers are
  // compared.
  EXPECT_NE(counts(*party[0]), "");
  EXPECT_EQ(counts(*party[0]), counts(*party[1]));
  // The box that was not accepted must also lie in the same place for both.
  for (const char* box : {"first", "second"})
    EXPECT_LT(rt::Distance(ShownAt(*party[0], box), ShownAt(*party[1], box)), 0.1f) << box;
}

}  // namespace online_test
