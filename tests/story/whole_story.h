#pragma once

#include "game/events/all_events.h"
#include "levels/arenas/level_halloween.h"
#include "runtime/scene/world.h"
#include "services/social/social.h"
#include "shopping.h"

namespace story {

using SkillType = rpg::gameitem::Hero::SkillType;

// With more potions, no fight would be dangerous. Most players finish with 5 to 11. Those who eat their apples first
// have up to 17.
constexpr int kMostPotions = 20;

// From the first start, in one save, with nothing but keys and buttons.
class WholeStory : public Party {
 protected:
  void BeginAlone(Hands hands = Hands::Keyboard) {
    players = {&Launch(hands)};
    PressEach({"_Single/New", "Next", "Done"});
  }

  void BeginOnACouch() {
    players = {&Launch()};
    players.push_back(&AddPlayer(machine(), Hands::Gamepad, 1));
    PressEach({"_ButtonCouch", "_Couch/New", "Next"});
    SitDown([](int) { return std::vector<std::string>{"_SelectHeroWindow/New", "Done"}; });
  }

  void BeginOnline() {
    players = PlayOnline(kDitch.place, onlinePlayers);
    WatchTheGuests();
  }

  void PlayToTheTollYard() {
    UntilShown();
    if (!App::isCoop()) leader().Press("Intro/_SkipButton");
    UntilShown();
    Walk({&kDitch, &kCamp, &kWoods, &kArchive, &kCampWithTheHammer});
  }

  void PlayTheFirstChapter() {
    PlayToTheTollYard();
    Walk({&kTollYard});
    EXPECT_NEAR(leader().hero().level(), 5, 1);
  }

  void PlayToTheEnding() {
    PlayTheFirstChapter();
    Walk({&kInnYard, &kInnRoom, &kInnYardAgain});
    EXPECT_FALSE(leader().TravelUntilStopped(kGraveyard.place)) << "the Bailiff waits";
    leader().Until("the bridge to load", [&] { return leader().isPlaying(); });
    UntilShown();
    Walk({&kBridge, &kGraveyard, &kInnYardAgain, &kMill, &kInnYardAgain, &kMire, &kStilts, &kLabyrinth});
    EXPECT_GT(casts, 10);
  }

  void PlayGloamfen() {
    if (players.size() > 1) {
      PressEach({"_ButtonCouch", "_Couch/Slot0"});
      SitDown([](int player) { return std::vector{fmt::format("_SelectHeroWindow/Slot{}", player)}; });
    } else leader().Press("_Single/Slot0");
    UntilShown();
    EXPECT_EQ(Variable("kill_final_boss"), "true");
    EXPECT_NEAR(leader().hero().level(), 14, 1);
    Walk({&kStiltsAfterTheStory, &kReeds, &kVillage, &kCellar, &kVillageBesieged, &kStoneRing, &kSpring});
  }

  // With the fresh hero that an arena gives.
  void WinTheGraveyard() {
    Player& player = leader();
    player.spared = {}, player.avoided = {};
    PressEach({"_GraveyardEvent/_ButtonPlay", "Done"});
    player.Until("the arena to load", [&] { return player.isPlaying(); });
    const auto& level = *rt::World::current().All<rpg::Level_Halloween>().at(0);
    for (int wave = 1; wave <= 5; ++wave) {
      SpendPoints(player);
      player.Use("lever");
      while (level.completedWaveCount() < wave) {
        player.Fight(7);
        player.Guard("the next of them", [frames = 0]() mutable { return ++frames > 15; });
        if (Distance(player.position(), player.PlaceOf("lever")) > 6) player.WalkTo("lever", 3);
      }
      if (wave == 5) break;  // the window of the win comes first
      player.Use(fmt::format("chest{}", wave));
      player.PickUpAll();
      for (const char* prize : {"weapon_club", "weapon_sword", "weapon_axe", "shield_02", "hat_helmet"}) Wear(prize);
    }
    player.Until("the victory window", [&] { return player.Sees("_SurvivalWinWindow/Veil"); });
  }

  int casts = 0;

 private:
  // Each presses its way to a hero.
  void SitDown(const std::function<std::vector<std::string>(int player)>& choice) {
    for (int i = 0; Player * player : players) {
      Frames(3);
      player->Tap(ControlType::Submit);
      for (const std::string& path : choice(i++)) Frames(3), player->Press(path);
    }
    Frames(3);
    for (Player* player : players) player->Tap(ControlType::Submit);
    Until("the countdown to end", App::isCouch);
  }

  void Walk(std::initializer_list<const Visit*> visits) {
    for (const Visit* visit : visits) {
      SCOPED_TRACE(visit->place);
      if (leader().onMap()) leader().Travel(visit->place);
      if (leader().locationID() != visit->place) leader().GiveUp(fmt::format("to be in {}", visit->place));
      if (!std::ranges::count(kWithoutALull, visit)) SpendPoints(leader()), LearnTheWhirl();
      fmt::print("{:44} level {:2}, {:4} coins, {} potions\n", visit->place, leader().hero().level(),
                 leader().Has("item_sc"), leader().Has("item_potion_heal"));
      if (players.size() <= 2) {  // more find more
        EXPECT_LE(leader().Has("item_potion_heal"), kMostPotions);
      }
      Regroup();
      const std::size_t arrival = machine().eventCount();
      PlayThrough(*visit);
      casts += machine().Heard(rpg::game::TQEventType::S2S_HeroSkillUsed, {}, arrival);
    }
  }

  void SpendPoints(Player& player) {
    if (player.hero().unusedPoints() == 0) return;
    player.Tap(ControlType::Character);
    while (const int left = player.hero().unusedPoints()) PressEach({left % 2 ? "Health/Spend" : "Damage/Spend"});
    player.Tap(ControlType::Cancel);
    Frames(3);
  }

  // As soon as it can be paid for.
  void LearnTheWhirl() {
    Player& player = leader();
    if (player.usesSkill || !player.hero().CanUpgradeSkill(SkillType::RoundAttack)) return;
    player.Tap(ControlType::Character);
    PressEach({"RoundAttack/Info", "_UpgradeButton"});
    for (int windows = 0; windows < 2; ++windows) player.Tap(ControlType::Cancel), Frames(3);
    player.usesSkill = true;
  }

  static constexpr const Visit* kWithoutALull[] = {&kDitch, &kBridge};
};

}  // namespace story
