#include "field.h"
#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "runtime/ui/text.h"
#include "world/effects/ghost.h"
#include "world/effects/lighting.h"
#include "world/effects/loosed_item.h"
#include "world/effects/skill_areas.h"

namespace effects_test {
namespace {

using Skills = FieldTest;

TEST_F(Skills, StrikeSkillsHitTargetAheadButNoBarricade) {
  Dummy("ahead", {0, 0, 3});
  Dummy("behind", {0, 0, -2});
  Place("hp_defense_barricade", "barricade", {0, 0, 1.5f});
  for (const char* skill : {"HeroSkill_PowerAttack", "HeroSkill_FireAttack"}) {
    Make<AutoDamageTrigger>(skill).Init("hero", 5, DamageType::Hit, 0);
    EXPECT_EQ(WhoIsHit(1), Lines{"ahead"}) << skill;
  }
}

TEST_F(Skills, GhostAttacksNearestTargetUntilItsOwnerDies) {
  Dummy("owner", {}, "Hero");
  Dummy("far", {-6.5f, 0, 0});
  GameItemObject& near = Dummy("near", {5, 0, 0});
  Ghost& ghost = Make<Ghost>("HeroSkill_Ghosts");
  ghost.Init("owner", 1, DamageType::Hit, 30, 0, 1);
  EXPECT_EQ(WhoIsHit(7), Lines(4, "near"));

  Kill("far");
  while (ghost.state() == Ghost::State::Target) Wait(0.02f);
  Move(near, {20, 0, 0});
  Wait(3);
  EXPECT_EQ(ghost.state(), Ghost::State::RoundOwner);
  EXPECT_LT(ghost.transform().position().Length(), 4);

  Kill("owner");
  Wait(0.1f);
  EXPECT_FALSE(ghost.object().Find("Body")->activeSelf());
}

TEST_F(Skills, GhostIgnoresTargetThatDiesBeforeGhostAttacks) {
  Dummy("owner", {}, "Hero");
  Dummy("a", {5, 0, 0});
  Ghost& ghost = Make<Ghost>("HeroSkill_Ghosts");
  ghost.Init("owner", 1, DamageType::Hit, 30, 0, 1);
  Wait(0.3f);
  Kill("a");
  for (int frame = 0; frame < 50; ++frame, Wait(0.02f)) ASSERT_EQ(ghost.state(), Ghost::State::RoundOwner);
}

TEST_F(Skills, LightningChainsToThreeMoreTargetsWithLessDamage) {
  GameItemObject& first = Dummy("first", {});
  for (int i = 0; i < 5; ++i) Dummy(fmt::format("near{}", i), rt::Quat::Euler(0, 72.f * float(i), 0) * Vec3{2, 0, 0});
  Dummy("far", {6, 0, 0});
  Place("hp_defense_wall", "wall", {1, 0, 1});
  Make<Lighting>("HeroSkill_LightingAttack").Init("hero", first.sceneTarget(), 100, DamageType::HitNotBlockable);
  Wait(1);
  std::map<std::string, float> damages;
  std::vector<float> inTurn;
  for (auto& hit : TakeHits()) inTurn.push_back(damages[hit.target] = hit.damage);
  EXPECT_EQ(inTurn, (std::vector<float>{100, 75, 50, 25}));
  EXPECT_EQ(damages.size(), 4u);
  EXPECT_EQ(damages["first"], 100);
  EXPECT_FALSE(damages.contains("far") || damages.contains("wall"));

  NetObject::CreateFromNet("Effects/HeroSkill_LightingAttack", {}, {})
      ->OnMessage("targets", rt::Value::Box(Lines{"first", "gone", "far"}));
  EXPECT_EQ(WhoIsHit(0.2f), Lines{});
  rt::Ref link = rt::World::current().Find("lightning_link");
  EXPECT_LT(rt::Distance(link->transform().ToWorld(rt::kRight), {6, 1.3f, 0}), 0.01) << "a link ends at its target";
}

TEST_F(Skills, TornadoThrowsCreaturesButOnlyShakesObjects) {
  Dummy("a", {1, 0, 0});
  Place("hp_stone", "stone", {-1, 0, 0});
  Make<Tornado>("HeroSkill_TornadoAttack").Init("hero", 1, DamageType::HitNotBlockable, 1);
  Wait(3);
  auto hits = TakeHits();
  ASSERT_EQ(hits.size(), 4u);
  EXPECT_EQ(hits[0].pushBackImpulse, game::Position(2, 0, 0));
  EXPECT_TRUE(hits[1].pushBackImpulse.isZero());
}

TEST_F(Skills, ArmourAreaProtectsOnlyHeroesInside) {
  Dummy("a", {1, 0, 0});
  Make<FreezeTrigger>("HeroSkill_Freeze").Init("hero", 3);
  Wait(0.5f);
  auto frozen = Take<TQEvents::FreezeParams>(TQEventType::A2A_Freeze);
  ASSERT_EQ(frozen.size(), 1u);
  EXPECT_EQ(frozen[0].duration, 3);

  GameItemObject& risesThere = Dummy("stays", {0, 0, 1}, "Hero");
  GameItemObject& leaves = Dummy("leaves", {0, 0, -1}, "Hero");
  Make<PowerUpArea>("HeroSkill_PowerUpArmor").Init(8);
  Wait(1);
  Move(leaves, {9, 0, 0});
  rt::Destroy(&risesThere.object());
  Wait(0.1f);
  Dummy("stays", {0, 0, 1}, "Hero");
  Wait(10);
  Lines told;
  for (const game::IEvent& e : *sent)
    if (auto* p = e.eventType() == TQEventType::A2A_PowerUpArea ? e.As<TQEvents::PowerUpAreaParams>() : nullptr)
      told.push_back(fmt::format("{} {} {}", e.receiver(), p->enter, p->value));
  EXPECT_EQ(told, (Lines{"stays true 8", "leaves true 8", "leaves false 0", "stays true 8", "stays false 0"}));
}

TEST_F(Skills, LostItemShowsAmountOnlyIfMoreThanOne) {
  auto apple = gameitem::GameItemManager::CreateGameItem("item_apple");
  for (auto [amount, fade, alpha] : {std::tuple{1, 3.f, 0.866f}, {12, 1.5f, 0.5f}, {2, 0.f, 0.f}}) {
    auto* lost = vald::engine::ResourceHelper::Create<LoosedItem>("Effects/loosed_item");
    lost->SetItem(apple.get(), amount, fade);
    Wait(1);
    rt::Ref<rt::Text> text = lost->_AmountText;
    EXPECT_NEAR(lost->_IconRenderer->material()->Get<float>("_HeroTransparentAlpha"), alpha, 0.01);
    EXPECT_EQ(text->object().activeSelf(), amount > 1);
    EXPECT_EQ(text->text(), std::to_string(amount));
    rt::Destroy(&lost->object());
    Wait(0.04f);
    EXPECT_FALSE(text);
  }
  EXPECT_EQ(log.errors().size(), 1u);  // the fade that takes no time
  log.Clear();
}

}  // namespace
}  // namespace effects_test
