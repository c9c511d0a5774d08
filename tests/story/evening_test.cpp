// The first evening, from the first start to the Toll Keeper's end, with nothing but keys and buttons.

#include "shell/on_ui_type.h"
#include "story_test.h"

namespace {

using kit::Hands;
using rpg::ControlType;

class FirstEvening : public StoryTest {
 protected:
  FirstEvening() {
    if (const char* other = std::getenv("SEED")) seed = std::uint32_t(std::atoi(other));
  }

  Player& leader() { return *party.front(); }

  void PlayThrough() {
    UntilShown();
    leader().Press("Intro/_SkipButton");
    UntilShown();
    Arrived(kDitch);
    LearnInTheDitch(leader());

    GoTo(kCamp);
    MeetTheCamp(leader());

    GoTo(kWoods);
    EXPECT_NE(leader().Nearest("enemy_wolf"), "");
    LightTheBraziers(leader());
    if (App::isSingle()) FindTheSecretsOfTheWoods(leader());
    leader().GoThrough("stairs");
    Arrived(kArchive);
    FetchTheHammer(leader());

    GoTo(kCamp);
    EXPECT_FALSE(IsOpen(kTollYard));
    Trade("shop_huckster", [&] { SellTheFinds(); });
    leader().Talk("npc_smith");
    Trade("shop_smith", [&] { PressEach(leader(), {"weapon_sword/Buy"}); });
    Wear(leader(), "weapon_sword");

    GoTo(kTollYard);
    ReachTheYard(leader());
    FightWithKegs(leader());
    leader().GoThrough("exit");

    EXPECT_TRUE(App::game()->gameVariables()->IsLevelCompleted(kTollYard));
    EXPECT_EQ(leader().hero().weapon()->itemID(), "weapon_sword");
    EXPECT_NEAR(leader().hero().level(), 5, 1);
    Arrived("level_map");
  }

  bool quits = false;  // at every change of location

 private:
  void Arrived(std::string_view place) {
    if (quits && place != kDitch) {  // there is nothing to continue yet
      Restart(machine());
      leader().Press("_Single/Slot0");
      UntilShown();
    }
    ASSERT_EQ(leader().locationID(), place);
    for (Player* other : party)
      if (other != &leader()) other->Follow(leader());
  }

  void GoTo(std::string_view place) {
    leader().GoThrough("exit");
    Arrived("level_map");
    leader().Travel(place);
    Arrived(place);
  }

  void Trade(std::string_view stall, const std::function<void()>& deals) {
    leader().Use(stall);
    leader().Until("the wares", [] { return App::onUI() != rpg::OnUIType::None; });
    Frames(3);
    deals();
    leader().Tap(ControlType::Cancel);
    Frames(3);
  }

  // For coins, and for room in the backpack.
  void SellTheFinds() {
    leader().Tap(ControlType::TabRight);
    for (std::string find : {"item_silver", "item_cloth", "item_skin", "item_plant_reddope", "item_crystal_blue"})
      if (leader().Has(find) > 1) PressEach(leader(), {find + "/SellAll"});
      else if (leader().Has(find)) PressEach(leader(), {find + "/Sell", "Confirm"});
    leader().Tap(ControlType::TabLeft);
  }
};

TEST_F(FirstEvening, AloneWithTheKeyboard) {
  party = {&Launch()};
  PressEach(leader(), {"_Single/New", "Next", "Done"});
  PlayThrough();
}

TEST_F(FirstEvening, QuitAndContinuedAtEveryChangeOfLocation) {
  quits = true;
  party = {&Launch()};
  PressEach(leader(), {"_Single/New", "Next", "Done"});
  PlayThrough();
}

TEST_F(FirstEvening, WithTwoOnACouch) {
  party = {&Launch()};
  party.push_back(&AddPlayer(machine(), Hands::Gamepad, 1));
  PressEach(leader(), {"_ButtonCouch", "_Couch/New", "Next"});
  for (Player* player : party) {
    player->Tap(ControlType::Submit);
    Frames(2);
    PressEach(*player, {"_SelectHeroWindow/New", "Done"});
  }
  for (Player* player : party) player->Tap(ControlType::Submit);
  Until("the countdown's end", App::isCouch);
  PlayThrough();
}

}  // namespace
