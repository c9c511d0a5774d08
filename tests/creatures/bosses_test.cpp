#include "characters/creatures/auto_behavior_tree.h"
#include "creatures_kit.h"
#include "engine/effects/auto_effect.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "runtime/render/material.h"
#include "runtime/render/particle_system.h"
#include "runtime/render/renderer.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/ui/controls/slider.h"
#include "shell/settings.h"
#include "stage/signs.h"
#include "world/effects/damage_triggers.h"
#include "world/effects/fireball.h"
#include "world/hazards/hazards.h"

namespace creatures_test {
namespace {

using namespace gameobject;

// Each test takes its boss through all phases while the hero stands, and then beats it.
class Boss : public CreatureTest {
 protected:
  void Meet(const std::string& place) {
    m_player = &Champion(Play(place));
    player().fightsOnTheWay = false;
    Wait(0.6f);
  }
  Player& player() { return *m_player; }

  static bool IsStunned() { return Host()->object().Find("Reel")->activeSelf(); }
  float Blow() {
    const float before = Health();
    player().Tap(ControlType::Action);
    Until(
        "the hit to do damage", [&] { return Health() < before; }, 2);
    return before - Health();
  }

  void UntilHit(std::string_view by, float seconds) {
    Until(
        by, [&, blows = HitsTaken(player())] { return HitsTaken(player()) > blows; }, seconds);
    machine().Picture(by);
  }
  void UntilStruckIn(std::string_view clip, float seconds = 20) {
    int blows = HitsTaken(player());
    Until(
        clip, [&] { return std::exchange(blows, HitsTaken(player())) < HitsTaken(player()) && Plays(clip); }, seconds);
    machine().Picture(clip);
  }
  void WoundToBelowHalf() {
    for (; Health() >= Host()->stats().fullHealth / 2; Frames(2)) Wound("foe", 100);
  }
  void Win() {
    player().fightsOnTheWay = true;
    player().Attack("foe", 150);
    Wait(2);
    EXPECT_TRUE(Plays("dead"));
    EXPECT_EQ(machine().Heard(TQEventType::M2M_Drop, "foe"), 1);
    machine().Picture("beaten");
    Until(
        "the boss's body to disappear", [] { return !Host(); }, 5);
  }

 private:
  Player* m_player = nullptr;
};

// Whoever strikes at close quarters sees it, and the natural answer is right.
TEST_F(Boss, SlamWarningAppearsUnderHeroAndCanBeDodged) {
  for (const char* id : {"enemy_toll_keeper", "enemy_sexton", "enemy_bailiff", "enemy_press", "enemy_aunt_bilge",
                         "enemy_registrar", "enemy_gf_stone_boss"}) {
    SCOPED_TRACE(id);
    Meet(Yard(id));
    const rt::SceneObject* ring = Host()->object().Find("Slam");
    ASSERT_TRUE(ring);
    player().WalkTo("foe", Host()->stats().radius + 0.6f);
    for (bool shown : {false, true})
      Until(
          "the slam's warning ring", [&] { return ring->activeSelf() == shown; }, 20);
    auto fromRing = [&] {
      const rt::Vec3 way = ring->transform().position() - player().position();
      return rt::Vec2{way.x, way.z}.Length();
    };
    EXPECT_LT(fromRing(), 0.2f);
    const int blows = HitsTaken(player());
    const rt::Vec3 back = player().position() - player().PlaceOf("foe");
    player().Steer({back.x, back.z});
    Until(
        "the hero to be outside the ring", [&] { return fromRing() > ring->transform().localScale().x; }, 0.7f);
    player().Steer({});
    Until(
        "the hit to do damage", [&] { return !ring->activeSelf(); }, 2);
    EXPECT_EQ(HitsTaken(player()), blows);
  }
}

TEST_F(Boss, SlamWarningDoesNotFlashWhenBossIsHit) {
  Meet(Yard("enemy_sexton"));
  Wound("foe", 1);
  Frames(3);
  auto flash = [](std::string_view part) {
    rt::Renderer& renderer = *Host()->object().Find(part)->Get<rt::Renderer>();
    return renderer.material()->Get<rt::Vec4>("_HighlightColor").x;
  };
  EXPECT_GT(flash("Body/Chest"), 0);
  EXPECT_EQ(flash("Slam"), 0);
}

TEST_F(Boss, HealthBarShrinksWithEachHitAndEmptiesOnlyAtDeath) {
  Meet(Yard("enemy_sexton"));
  const float whole = Host()->stats().fullHealth;
  float shown = 1;
  for (const float left : {0.5f, 0.04f, 0.02f, 0.01f}) {
    Wound("foe", int(Health() - left * whole));
    Frames(3);
    float now = 1;  // the hero's own mark has a bar, too, which is full
    for (const ui::ProgressBar* bar : rt::World::current().All<ui::ProgressBar>())
      now = std::min(now, bar->_Slider->value());
    EXPECT_LT(now, shown);
    EXPECT_GT(shown = now, 0.02f);
  }
}

TEST_F(Boss, AttackStillReachesBossAfterStepBack) {
  Meet(Yard("enemy_press"));
  App::settings().game.SetAutoAttack(false);
  player().WalkTo("foe", Host()->stats().radius + 0.6f);
  auto strike = [&] {
    player().Tap(ControlType::Action);
    Until(
        "the hit to do damage", [&, before = Health()] { return Health() < before; }, 1.5f);
  };
  strike();
  const rt::Vec3 back = player().position() - player().PlaceOf("foe");
  player().Run({back.x, back.z}, 0.4f);
  Wait(0.1f);
  strike();
}

TEST_F(Boss, TollKeeperIsStunnedByKegHeStampsOn) {
  Meet(Yard("enemy_toll_keeper", R"(
      "###########",
      "#,,,,,,,,,#",
      "#,,@,k,F,,#",
      "#,,,,,,,,,#",
      "###########")",
            R"(, "k": {"id": "keg", "item": "inter_powder_keg"})"));
  Until("the toll keeper to be stunned by the keg", &IsStunned, 15);
  EXPECT_FALSE(player().Alive("keg"));
  player().WalkTo("foe", 1.8f);
  player().Face("foe");
  const float telling = Blow();
  machine().Picture("stunned");
  Until(
      "the stun to end", [] { return !IsStunned(); }, 5);
  EXPECT_GT(telling, 2 * Blow());
}

// No part of him gets into a hedge, and he feels it.
TEST_F(Boss, TollKeeperIsStunnedWhenHeChargesIntoHedge) {
  Meet(Yard("enemy_toll_keeper", R"(
      "###########",
      "#####,,,,,#",
      "#,@##,F,,,#",
      "#,,##,,,,,#",
      "#,,,,,,,,,#",
      "###########")"));
  WoundToBelowHalf();
  Until(
      "the toll keeper to charge", [] { return Plays("rangedAttack2"); }, 15);
  Until("the toll keeper to be stunned", &IsStunned, 3);
  const float hedge = 10;
  EXPECT_GT(player().PlaceOf("foe").x, hedge + 0.6f);
  machine().Picture("hedge");
}

TEST_F(Boss, TollKeeperIsStunnedWhenHeChargesIntoKeg) {
  Meet(Yard("enemy_toll_keeper", R"(
      "###########",
      "#,,,,,,,,,#",
      "#,@,k,F,,,#",
      "#,,,,,,,,,#",
      "###########")",
            R"(, "k": {"id": "keg", "item": "inter_powder_keg"})"));
  WoundToBelowHalf();
  Until(
      "the toll keeper to charge", [] { return Plays("rangedAttack2"); }, 15);
  Until(
      "the keg to explode", [&] { return !player().Alive("keg"); }, 3);
  const Vec3 here = player().PlaceOf("foe");
  Until("the boss to be stunned", &IsStunned, 0.5f);
  Wait(1);
  EXPECT_TRUE(IsStunned());
  EXPECT_LT(Distance(player().PlaceOf("foe"), here), 0.5f);
}

TEST_F(Boss, SextonIsStunnedWhenHisSpadeMisses) {
  Meet(Yard("enemy_sexton"));
  const rt::SceneObject* ring = Host()->object().Find("Slam");
  for (int blows = 0; blows < 3; ++blows) {
    player().WalkTo("foe", Host()->stats().radius + 0.6f);
    Until(
        "the ring of the spade attack", [&] { return ring->activeSelf(); }, 10);
    const rt::Vec3 back = player().position() - player().PlaceOf("foe");
    player().Run({back.x, back.z}, 0.5f);
    Until("the spade to get stuck", &IsStunned, 2);
    Until(
        "the spade to come loose", [] { return !IsStunned(); }, 5);
  }
}

// The lane that he marks is all that his light reaches, and who has stepped out of it finds him in the dark.
TEST_F(Boss, SextonIsStunnedWhenHisLanternMisses) {
  for (const bool stays : {true, false}) {
    SCOPED_TRACE(stays);
    Meet(Field("enemy_sexton"));
    player().WalkTo({17, 0, 7});
    const rt::SceneObject* lane = Host()->object().Find("Lane");
    const rt::SceneObject* flame = Host()->object().Find("Body/Chest/LeftArm/Offhand/Flame");
    Until(
        "the lane of the lantern attack", [&] { return lane->activeSelf(); }, 8);
    const int blows = HitsTaken(player());
    const rt::Vec3 aside = Host()->transform().right();
    if (!stays) player().Run({aside.x, aside.z}, 0.4f);
    Until(
        "the lantern attack to end", [&] { return !lane->activeSelf(); }, 2);
    machine().Picture("light");
    Wait(0.3f);
    machine().Picture("dark");
    EXPECT_EQ(HitsTaken(player()) > blows, stays);
    EXPECT_EQ(IsStunned(), !stays);
    EXPECT_EQ(flame->activeSelf(), stays);
  }
}

TEST_F(Boss, SextonsLanternHitsEvenAtSevenFramesPerSecond) {
  Meet(Field("enemy_sexton"));
  player().WalkTo({17, 0, 7});
  const rt::SceneObject* lane = Host()->object().Find("Lane");
  Until(
      "the lane of the lantern attack", [&] { return lane->activeSelf(); }, 8);
  const int blows = HitsTaken(player());
  for (int i = 0; i < 10; ++i) machine().Frame(0.15f);
  EXPECT_GT(HitsTaken(player()), blows);
}

// His note says to keep away from him.
TEST_F(Boss, SextonStillAttacksHeroWhoKeepsDistance) {
  Meet(Field("enemy_sexton"));
  player().WalkTo({17, 0, 7});
  const rt::SceneObject* lane = Host()->object().Find("Lane");
  auto itsLane = [&] { return lane->activeSelf(); };
  Until("the lane of the lantern attack", itsLane, 8);
  const rt::Vec3 aside = Host()->transform().right();
  player().Run({aside.x, aside.z}, 0.4f);
  Until("the boss to be stunned", &IsStunned, 3);
  const rt::Vec3 back = player().position() - player().PlaceOf("foe");
  player().Run({back.x, back.z}, 1.2f);
  ASSERT_GT(Distance(player().position(), player().PlaceOf("foe")), Host()->GetTargetDetectorRadius());
  Until("the next lantern attack", itsLane, 15);
}

TEST_F(Boss, StunEndsEarlyWhenHitsTakeHalfOfHealth) {
  Meet(Yard("enemy_sexton"));
  auto opening = [&](float byItself, float byBlows) {
    const float health = Host()->stats().fullHealth;
    Wait(2);
    Wound("foe", 1 + byItself * health, "foe");
    Until("the boss to be stunned", &IsStunned, 2);
    if (byBlows > 0) Wound("foe", byBlows * health);
    int frames = 0;
    Until(
        "the stun to end on both peers", [&] { return ++frames, !IsStunned(); }, 5);
    return frames;
  };
  const int whole = opening(0, 0);
  EXPECT_LT(opening(0, 0.51f), 0.85f * whole);
  EXPECT_NEAR(opening(0, 0), whole, 5);
  Meet(Yard("enemy_sexton"));
  EXPECT_NEAR(opening(0.51f, 0), whole, 5);

  // He has said so before he is stunned: his second half doesn't wait for what that takes.
  Meet(Yard("enemy_sexton"));
  Wait(2);
  Wound("foe", 0.51f * Host()->stats().fullHealth, "foe");
  const auto turned = Host()->behaviorTree()->Find<rt::tree::SharedBool>("turned");
  Until("the boss to be stunned", &IsStunned, 3);
  EXPECT_TRUE(*turned);
}

TEST_F(Boss, SextonIsImmuneWhileUnderground) {
  Meet(Yard("enemy_sexton"));
  auto below = [] { return !Host()->object().Find("Body")->activeSelf(); };
  WoundToBelowHalf();
  Until("the sexton to go underground", below, 20);
  player().Face("foe");
  const float left = Health();
  while (below()) player().Tap(ControlType::Action);
  EXPECT_EQ(Health(), left);
  Wait(0.3f);
  EXPECT_GT(Blow(), 0);
}

TEST_F(Boss, MinionsWalkAroundTollKeeper) {
  Meet(Yard("enemy_toll_keeper", R"(
      "###########",
      "#,,,,,,,,,#",
      "#,@,,F,i,,#",
      "#,,,,,,,,,#",
      "###########")",
            R"(, "i": {"id": "man", "item": "enemy_imp"})"));
  Wound("foe", 1, "foe");
  Wound("man", 1, player().heroID());
  Until("the boss to be stunned", &IsStunned, 2);
  const Vec3 here = player().PlaceOf("foe");
  for (; IsStunned() && player().Alive("man"); Frames(1)) {
    ASSERT_LT(Distance(player().PlaceOf("foe"), here), 0.05f) << "shoved";
    ASSERT_GT(Distance(player().PlaceOf("man"), here), 1) << "he stands inside";
  }
  EXPECT_LT(player().PlaceOf("man").x, here.x) << "he has got past";
}

TEST_F(Boss, TollKeeperStampsSummonsAndSweeps) {
  Meet(Yard("enemy_toll_keeper"));
  UntilStruckIn("melee");
  EXPECT_EQ(Count("enemy_imp"), 0);
  Wound("foe", 1110);
  Until(
      "a summoned imp", [] { return Count("enemy_imp") == 1; }, 8);
  WoundToBelowHalf();
  UntilStruckIn("melee2", 60);  // a summoned imp between them may take the first hits
  EXPECT_LE(Count("enemy_imp"), 2);
  Win();
}

TEST_F(Boss, SextonAttacksWithLanternAndSpadeAndRaisesSkeleton) {
  Meet(Field("enemy_sexton"));
  player().WalkTo({17, 0, 7});
  UntilStruckIn("rangedAttack2", 6);
  UntilStruckIn("melee");
  EXPECT_EQ(Count("enemy_skeleton"), 0);
  Wound("foe", 0.2f * Host()->stats().fullHealth);
  Until(
      "a skeleton", [] { return Count("enemy_skeleton") == 1; }, 28);
  Wait(28);
  EXPECT_EQ(Count("enemy_skeleton"), 1) << "no more at a time";
  Win();
}

TEST_F(Boss, BailiffIgnoresDeadHeroes) {
  auto players = PlayOnCouch(
      Field("enemy_bailiff",
            R"(, "rpg.BehaviorTreeParams": {"_Params": {"traps": {"_Type": "GameObject", "_GameObject": "*/Traps"}}})",
            R"({"name": "Traps", "position": [15, 0, 7], "children": [
          {"name": "far", "template": "Enemies/enemy_trap_event", "position": [-10, 0, 0], "rpg.SceneUID": {"m_sceneUID": "far"}},
          {"name": "near", "template": "Enemies/enemy_trap_event", "rpg.SceneUID": {"m_sceneUID": "near"}}]},
          {"id": "bridge", "item": "inter_trigger", "position": [15, 0, 7], "BoxCollider": {"_Size": [40, 2, 40]}})"),
      2);
  players[1]->WalkTo({6, 0, 7});
  Wound(players[1]->heroID(), 1e6f);
  Champion(*players[0]).fightsOnTheWay = false;
  players[0]->WalkTo({15, 0, 7});
  auto isUp = [](const char* loid) { return GameItemObject::GetByLOID<Trap>(loid)->state() == Trap::State::Up; };
  Until(
      "the trap", [&] { return isUp("near"); }, 10);
  EXPECT_FALSE(isUp("far"));
}

TEST_F(Boss, BailiffSpringsTrapUnderHeroAndCanBeBeaten) {
  Meet(Field("enemy_bailiff",
             R"(, "rpg.BehaviorTreeParams": {"_Params": {"traps": {"_Type": "GameObject", "_GameObject": "*/Traps"}}})",
             R"({"name": "Traps", "position": [15, 0, 7], "children": [
      {"name": "idle", "template": "Enemies/enemy_trap_event", "position": [0, 0, 4], "rpg.SceneUID": {"m_sceneUID": "idle"}},
      {"name": "trap", "template": "Enemies/enemy_trap_event", "rpg.SceneUID": {"m_sceneUID": "trap"}}]},
      {"id": "bridge", "item": "inter_trigger", "position": [15, 0, 7], "BoxCollider": {"_Size": [40, 2, 40]}})"));
  player().WalkTo({15, 0, 7});
  auto up = [](const char* loid) { return GameItemObject::GetByLOID<Trap>(loid)->state() == Trap::State::Up; };
  Until(
      "the trap", [&] { return up("trap"); }, 10);
  machine().Picture("trap");
  EXPECT_FALSE(up("idle"));
  Wait(0.5f);
  EXPECT_FALSE(IsStunned()) << "it has been served";
  Until(
      "the trap to go down", [&] { return !up("trap"); }, 5);
  player().WalkTo({15, 0, 7}, 0.3f);
  Until(
      "the bailiff's next writ",
      [] {
        return std::ranges::any_of(rt::World::current().All<AutoEffect>(),
                                   [](const AutoEffect* one) { return one->object().name() == "small_print"; });
      },
      15);
  player().Run({0, 1}, 0.5f);
  Until("the bailiff to be stunned by his own writ", &IsStunned, 1.5f);
  player().WalkTo({10, 0, 4});
  UntilStruckIn("melee");

  WoundToBelowHalf();
  UntilStruckIn("melee2");  // by the costs
  Until(
      "a writ", [] { return Any<AutoDamageTrigger>() && Plays("instantRangedAttack"); }, 15);
  Win();
}

TEST_F(Boss, BailiffIsStunnedWhenHeroBlocksHisGale) {
  for (const bool guards : {false, true}) {
    SCOPED_TRACE(guards);
    Meet(Field("enemy_bailiff"));
    player().WalkTo("foe", 1.6f);
    WoundToBelowHalf();
    const rt::SceneObject* ring = Host()->object().Find("Gale");
    Until(
        "the bailiff's gale", [&] { return ring->activeSelf(); }, 12);
    player().Face("foe");
    if (guards) player().Hold(ControlType::Block);
    const Vec3 from = player().position();
    Until(
        "the gale to end", [&] { return !ring->activeSelf(); }, 5);
    EXPECT_NEAR(rt::Distance(player().position(), from), guards ? 0.3f : 4, 1);
    Wait(0.5f);
    EXPECT_EQ(IsStunned(), guards);
    player().Release(ControlType::Block);
  }
}

TEST_F(Boss, PrintingPressBreathesFireAndIsWeakFromBehind) {
  Meet(Yard("enemy_press"));
  auto* flames = Host()->object().GetInChildren<AutoDamageRepeatTrigger>()->Get<rt::ParticleSystem>();
  Until(
      "the Press's warning whistle", [] { return Plays("activation"); }, 15);
  EXPECT_FALSE(flames->isPlaying());
  UntilStruckIn("rangedAttack", 3);
  Wait(0.6f);
  machine().Picture("flames");
  EXPECT_TRUE(flames->isPlaying());
  Until(
      "the fire to end", [&] { return !flames->isPlaying(); }, 5);
  for (const char* blow : {"melee2", "melee"}) {
    player().WalkTo("foe", 1.6f);
    UntilStruckIn(blow);
    Wait(0.5f);  // it shoves him away
  }

  WoundToBelowHalf();
  Until(
      "the attack's warning", [] { return Plays("cast"); }, 10);
  const int blows = HitsTaken(player());
  Wait(0.8f);
  EXPECT_EQ(HitsTaken(player()), blows);
  UntilHit("ink", 0.5f);

  game::TQEvents::SendA2A_Freeze(player().heroID(), {.target = "foe", .duration = 8});
  auto blowFrom = [&](float side) {
    player().WalkTo(player().PlaceOf("foe") + Host()->transform().right() * 2);
    player().WalkTo(player().PlaceOf("foe") + Host()->transform().forward() * side * 1.5f);
    Wait(0.8f);
    player().Face("foe");
    const float before = Health();
    player().Tap(ControlType::Action);
    Until(
        "the hit to do damage", [&] { return Health() < before; }, 2);
    return before - Health();
  };
  const float fromBehind = blowFrom(-1);
  EXPECT_NEAR(fromBehind, 1.3f * blowFrom(1), 0.1f);  // and the way round hasn't lost the hero his target
  Win();
}

TEST_F(Boss, PrintingPressChasesHeroOnlyBelowHalfHealth) {
  Meet(Field("enemy_press", "", R"(
      {"id": "doorstep", "item": "inter_trigger", "position": [8, 0, 7], "BoxCollider": {"_Size": [6, 2, 14]}})"));
  const Vec3 bolts = player().PlaceOf("foe");
  auto moved = [&] { return Distance(player().PlaceOf("foe"), bolts); };
  player().WalkTo(bolts - rt::kRight * 6, 0.3f);
  Wait(5);
  EXPECT_LT(moved(), 0.1f);
  WoundToBelowHalf();
  Until(
      "the Press to follow the hero", [&] { return moved() > 2; }, 12);
  player().WalkTo({9, 0, 7}, 0.3f);
  Wait(1);
  const Vec3 here = player().PlaceOf("foe");
  Wait(6);
  EXPECT_LT(Distance(player().PlaceOf("foe"), here), 0.1f);
}

TEST_F(Boss, SpecialAttackDoesLessDamageOnEasy) {
  struct Patient : rt::Object, std::enable_shared_from_this<Patient> {
    void OnDamaged(const ev::S2S_Damaged& e) { harm = e->receivedDamage; }
    float harm = 0;
  };
  const auto patient = std::make_shared<Patient>();
  Meet(Yard("enemy_press"));
  game::GameEvents::SubscribeForReceiver<&Patient::OnDamaged>(player().heroID(), patient.get());
  WoundToBelowHalf();
  auto ink = [&](game::GameDifficulty difficulty) {
    App::game()->SetDifficulty(difficulty);
    Until(
        "the attack's warning", [] { return Plays("cast"); }, 20);
    Wait(0.8f);
    UntilHit("ink", 0.5f);
    return patient->harm;
  };
  const float onNormal = ink(game::GameDifficulty::Normal);
  Wait(5);  // until it has dried
  EXPECT_NEAR(ink(game::GameDifficulty::Easy), 0.6f * onNormal, 0.1f);
}

TEST_F(Boss, AuntBilgeThrowsFoodLaysEggsAndSpreadsPoison) {
  Meet(Field("enemy_aunt_bilge"));
  player().WalkTo({15, 0, 7});
  Until(
      "a thrown ladleful", [] { return Any<Fireball>(); }, 8);
  UntilHit("slop", 1.5f);
  Until(
      "an egg", [] { return Count("hp_egg") == 1; }, 45);
  const std::string egg = player().Nearest("hp_egg");
  Wait(1);
  machine().Picture("egg");
  Until(
      "the egg to hatch", [&] { return !GameItemObject::GetByLOID(egg); }, 10);
  EXPECT_GE(Count("enemy_spider") + Count("enemy_blot_small"), 1);

  EXPECT_FALSE(Any<AutoDamageRepeatTrigger>());
  Wound("foe", 1401);
  Until(
      "a poison cloud", [] { return Any<AutoDamageRepeatTrigger>(); }, 10);
  const float left = Health();
  Wait(1.5f);
  machine().Picture("cloud");
  EXPECT_EQ(Health(), left);
  Win();
}

TEST_F(Boss, AuntBilgesEggsAndPuddingsAreHarmlessAfterHerDeath) {
  for (const char* hers : {"enemy_pudding", "hp_egg"}) {
    SCOPED_TRACE(hers);
    Meet(Yard("enemy_aunt_bilge"));
    Until(
        hers, [&] { return Count(hers) > 0; }, 45);
    Wound("foe", int(Health()) + 1);
    Frames(2);
    const int blows = HitsTaken(player());
    Wait(10);
    EXPECT_EQ(HitsTaken(player()), blows);
    EXPECT_EQ(Count("enemy_spider"), 0);
    EXPECT_EQ(Count("enemy_pudding"), 0);
  }
}

TEST_F(Boss, PuddingsDoNotBlockHero) {
  Meet(Yard("enemy_aunt_bilge"));
  WoundToBelowHalf();
  Until(
      "two puddings", [] { return Count("enemy_pudding") == 2; }, 20);
  Wait(0.3f);
  const Vec3 from = player().position();
  player().Run({-1, 0}, 0.7f);
  EXPECT_GT(Distance(player().position(), from), 2.2f);
}

TEST_F(Boss, RegistrarIsImmuneBehindHisWard) {
  Meet(Field("enemy_registrar", "", R"({"id": "lectern_trigger", "item": "inter_trigger", "position": [21, 0, 7],
                                        "BoxCollider": {"_Size": [14, 2, 10]}})"));
  auto hurts = [&] {
    const float before = Health();
    Wound("foe", 1);
    Frames(2);
    return Health() < before;
  };
  for (const char* pillar : {"a fire pillar", "another one"}) {
    Until(
        pillar, [] { return Any<FirePillar>(); }, 12);
    UntilHit("pillar", 6);
    Until(
        "it to burn down", [] { return !Any<FirePillar>(); }, 8);
  }
  EXPECT_FALSE(hurts());
  EXPECT_GT(player().PlaceOf("foe").x, 22.5f);

  player().WalkTo("foe", 2);
  UntilStruckIn("melee");
  EXPECT_TRUE(hurts());
  Until(
      "a fire pillar at the lectern", [] { return Plays("cast"); }, 12);
  player().WalkTo({4, 0, 7});
  Until(
      "the Registrar's ward", [&] { return !hurts(); }, 5);
  while (player().hero().level() < 12) player().hero().AddExperience(1000);  // two shelves at once take 120
  Win();
}

TEST_F(Boss, RegistrarsWardShowsUntilItBreaksOnEveryPeer) {
  const std::vector<Player*> players = PlayOnline(Field("enemy_registrar"), 2);
  auto isSeen = [] { return Host()->object().Find("Ward")->activeInHierarchy(); };
  Champion(*players[0]);
  Champion(*players[1]).Rest();
  Wait(2);
  Player& late = Join();
  Until("the third player to join", [&] { return late.isPlaying(); });
  Wait(1.5f);
  for (Player* each : {players[0], players[1], &late}) EXPECT_TRUE(each->Do(isSeen));

  players[0]->fightsOnTheWay = false;
  players[0]->WalkTo("foe", 2);
  auto hurts = [&] {
    const float before = Health();
    Wound("foe", 1);
    Frames(2);
    return Health() < before;
  };
  Until("the ward to break", hurts, 2);
  Frames(3);
  for (Player* each : {players[0], players[1], &late}) EXPECT_FALSE(each->Do(isSeen));
}

TEST_F(Boss, ColossusHurtsHimselfAndBreaksCageWithHisStone) {
  Meet(Field("enemy_gf_stone_boss", "", R"({"id": "cage", "item": "hp_defense_wall", "position": [28, 0, 11]})"));
  player().WalkTo({15, 0, 7});
  Until(
      "a thrown stone", [] { return Any<StoneBossFireball>(); }, 12);
  Wait(1);
  machine().Picture("stone");
  Until(
      "it to fly", [] { return Any<StoneBossFireball>()->flying(); }, 3);
  Until(
      "the stone to burst", [] { return !Any<StoneBossFireball>(); }, 2);
  Until(
      "a summoned blot",
      [&] { return Count("enemy_blot") + Count("enemy_puffball") + machine().Heard(TQEventType::S2S_Dead) > 0; }, 12);
  EXPECT_TRUE(App::game()->location()->Exist("cage"));

  Until(
      "another thrown stone", [] { return Any<StoneBossFireball>(); }, 20);
  const float before = Health();
  Any<StoneBossFireball>()->Explode();
  Frames(5);
  EXPECT_LE(Health(), before - 200);
  EXPECT_FALSE(App::game()->location()->Exist("cage"));

  WoundToBelowHalf();
  player().WalkTo("foe", 2.2f);
  UntilStruckIn("melee2");
  Win();
}

TEST_F(Boss, StunnedBossTakesExtraDamageFromGuest) {
  const std::vector<Player*> players = PlayOnline(Yard("enemy_sexton"), 2);
  Player& guest = Champion(*players[1]);
  auto blow = [&] {
    const float before = Health();
    guest.Tap(ControlType::Action);
    Until(
        "the guest's hit to do damage", [&] { return Health() < before; }, 2);
    return before - Health();
  };
  Champion(*players[0]);
  Wait(0.6f);
  guest.WalkTo("foe", 1.6f);
  guest.Face("foe");
  Wound("foe", 1, "foe");  // by his own doing
  Until(
      "the boss to be stunned", [&] { return IsStunned() && guest.Do(&IsStunned); }, 2);
  game::TQEvents::SendA2A_Freeze(guest.heroID(), {.target = "foe", .duration = 1});  // which doesn't end it
  Wait(0.3f);
  const float telling = blow();
  Until(
      "the stun to end on both peers", [&] { return !IsStunned() && !guest.Do(&IsStunned); }, 6);
  guest.Face("foe");
  EXPECT_GT(telling, 2 * blow());
}

TEST_F(Boss, RegainsItsSpeedAfterFreezeOnEveryPeer) {
  const std::vector<Player*> players = PlayOnline(Field("enemy_aunt_bilge"), 2);
  auto paces = [&] {
    auto pace = [] { return Host()->animator()->_Speed; };
    return std::pair(players[0]->Do(pace), players[1]->Do(pace));
  };
  Wait(0.6f);
  const auto own = paces();
  ASSERT_LT(own.first, 1);
  for (int twice = 0; twice < 2; ++twice, Wait(0.3f))
    game::TQEvents::SendA2A_Freeze(players[0]->heroID(), {.target = "foe", .duration = 1});
  EXPECT_EQ(paces(), std::pair(0.f, 0.f));
  Wait(1.5f);
  EXPECT_EQ(paces(), own);
}

}  // namespace
}  // namespace creatures_test
