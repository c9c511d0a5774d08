/*
 * Plays the shop, the chest, the backpack and the character windows with one finger, on a game set
 * up as for a phone. Touch and Swipe turn the names of screen parts into finger movements, and the
 * test checks the hero's goods after them. It is one long session: the slots used later depend on
 * what was bought, sold and stored earlier.
 */
#include "engine/platform.h"
#include "items/items_test.h"
#include "runtime/ui/rect.h"

namespace items_test {

class OnPhone : public ItemsTest {
 protected:
  OnPhone() {
    Prepare([] { vald::engine::Platform::Choose("android"); });
  }

  // A finger comes down on one part of the screen, and leaves it on another.
  void Swipe(std::string_view from, std::string_view to) {
    auto middle = [](std::string_view path) {
      rt::SceneObject* part = UiDriver::Find(path);
      if (!part) throw std::runtime_error(UiDriver::Read(path) + "\n" + UiDriver::Dump());
      return part->Get<rt::Rect>()->screenArea().middle();
    };
    // Both places are found before the finger comes down, so a missing part throws with a dump of
    // the screen and leaves no press half done.
    rt::Vec2 start = middle(from), end = middle(to);
    kit::TouchScreen screen;
    screen.Press(0, start), Frames();
    // Each movement gets a frame of its own, so the drag passes through a point halfway instead of
    // jumping. With equal ends the finger stays put, which makes a tap.
    screen.Move(0, (start + end) * 0.5f), Frames();
    screen.Move(0, end), Frames();
    screen.Release(0, end), Wait(0.3f);
  }
  void Touch(std::initializer_list<std::string_view> paths) {
    for (std::string_view path : paths) Swipe(path, path);
  }
};

TEST_F(OnPhone, ShopChestBackpackAndSkillsWorkByTouch) {
  Player& player = PlayWith({{"item_sc", 200}, {"item_wood", 10}, {"item_apple", 2}}, Hands::Keyboard);
  player.usesPotions = false;
  Open(player, "smith");
  Touch({"weapon_club/Buy", "_SellToggle", "item_apple/Sell"});
  ExpectToFit("shop");
  Touch({"Confirm", "_ShopWindow/Close"});
  EXPECT_TRUE(player.Has("weapon_club") == 1 && player.Has("item_apple") == 1 && !paused());

  Open(player, "storage");
  // Slot0 holds the coins, Slot1 the wood, Slot2 the apple and Slot3 the club. The wood is 6
  // because the club took 4 of 10.
  Swipe("Carried/Slot1", "Stored/Slot0");
  EXPECT_EQ(Stored(player), "wood*6");
  Touch({"_ChestWindow/Close"});

  const rt::Vec3 place = player.position();
  Touch({"OpenBackpack"});
  Swipe("Carried/Slot3", "_WeaponSlot");
  EXPECT_EQ(Wearing(player), "- - weapon_club");
  Touch({"Carried/Slot2", "Details/QuickItem3"});
  ExpectToFit("details");
  Touch({"Details/Dismiss"});

  player.hero().AddHeroPoints(1);
  const int health = player.hero().maxHealth();
  Touch({"_ToggleSkills", "Health/Spend"});
  EXPECT_EQ(player.hero().maxHealth(), health + 5);
  ExpectToFit("sheet");
  Touch({"_ToggleQuests", "_ToggleJournal", "_ToggleCharacters", "_CharactersWindow/Close"});
  Wait(0.5f);
  EXPECT_TRUE(!paused() && (player.position() - place).Length() < 0.1f) << "no touch has gone through to the level";

  player.hero().SetHealth(10);
  // Uses the quick slot filled above. Of two apples one was sold, so none is left.
  Touch({"Touch/QuickItem3"});
  EXPECT_EQ(player.Has("item_apple"), 0);
}

}  // namespace items_test
