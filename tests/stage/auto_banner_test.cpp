/*
 * Checks that a banner's sign shows while at least one hero is inside its trigger. The fixture
 * builds one banner at the origin with the sign as its child. Tests then place, move or remove
 * heroes and read the sign through Shown.
 */
#include "stage/auto_banner.h"

#include "runtime/ui/canvas.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "stage_kit.h"

namespace stage_test {

class BannerTest : public StageTest {
 protected:
  static constexpr Vec3 kOutside{10, 0, 0};
  static Probe& Hero(std::string_view loid) {
    return Place("hero_incognito", loid, {}, R"("children": [{"layer": "Hero", "SphereCollider": {}}])");
  }
  // Not a plain getter: it runs two frames first, so that a change made just before can take
  // effect.
  bool Shown() {
    Step(2);
    return sign->activeInHierarchy();
  }

  rt::SceneObject& banner = Spawn(R"(
    "layer": "TriggerTargets", "SphereCollider": {"_Radius": 2, "_IsTrigger": true}, "rpg.AutoBanner": {}, "children": [
      {"name": "_UIPoint", "position": [0, 3, 0]},
      {"name": "_UI", "template": "UI/Kit/label", "text": "yes", "Canvas": {}}])");
  // Looked up through banner, so it must be declared after it. The Ref turns false once the sign
  // is destroyed.
  rt::Ref<rt::SceneObject> sign = banner.Find("_UI");
};

TEST_F(BannerTest, ShowsWhileHeroIsInside) {
  Place("enemy_wolf", "wolf", {}, R"("layer": "Enemy", "SphereCollider": {})");
  EXPECT_FALSE(Shown());
  EXPECT_EQ(sign->transform().position(), (Vec3{0, 3, 0}));
  EXPECT_EQ(sign->Get<rt::Text>()->text(), "Yes");
  EXPECT_EQ(sign->Get<rt::Canvas>()->_Order, 1);

  Probe &ann = Hero("ann"), &bob = Hero("bob");
  EXPECT_TRUE(Shown());
  ann.transform().SetPosition(kOutside);
  EXPECT_TRUE(Shown());
  banner.SetActive(false);
  EXPECT_FALSE(Shown());
  banner.SetActive(true);
  EXPECT_TRUE(sign->activeSelf());
  Step();
  bob.transform().SetPosition(kOutside);
  EXPECT_FALSE(Shown());

  rt::Destroy(&banner);
  Step(2);
  EXPECT_FALSE(sign);
}

TEST_F(BannerTest, HidesWhenLastHeroInsideVanishes) {
  Probe &ann = Hero("ann"), &bob = Hero("bob");
  EXPECT_TRUE(Shown());
  // Neither hero walks out of the trigger here: one is destroyed, the other switched off, and both
  // must stop counting.
  rt::Destroy(&ann.object());
  EXPECT_TRUE(Shown());
  bob.object().SetActive(false);
  EXPECT_FALSE(Shown());
}

}  // namespace stage_test
