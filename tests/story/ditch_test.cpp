#include <set>

#include "data/game_param_manager.h"
#include "data/localization.h"
#include "game/drop_manager.h"
#include "game/events/items.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "runtime/scene/resources.h"
#include "services/social/social.h"
#include "shell/saves/saves.h"
#include "visit.h"

namespace story {
namespace {

// `interrupt` is called once, after so many of the lessons.
void LearnInTheDitch(Party& party, int lessons = -1, const std::function<void()>& interrupt = {}) {
  Player& player = party.leader();
  auto learned = [&] {
    if (lessons-- == 0) interrupt();
  };
  party.Wait(4);
  learned();
  if (!player.hero().weapon()) player.PickUp("shovel");
  learned();
  for (const char* crate : {"crate_north", "crate_south"}) player.Attack(crate);
  party.Gather();
  learned();
  if (player.Alive("shield")) player.PickUp("shield");
  learned();
  player.Attack("spitter");
  party.Gather();
  learned();
  if (player.Alive("torch")) player.PickUp("torch");
  party.WorstMoment();  // with the only torch in the backpack
  if (!App::game()->location()->GetBehavior<rpg::location::Interactable>("brazier")->interacted())
    player.Use("brazier");
  learned();
  party.Dig("treasure");
}

void Walk(Party& party) {
  LearnInTheDitch(party);
  EXPECT_TRUE(party.IsOpen(kCamp.place));
  EXPECT_TRUE(App::social()->IsAchievementComplete("digTreasure"));
  party.GoThrough("exit");
}

}  // namespace

const Visit kDitch{"level_tutorial_v2", {}, Walk};

using Ditch = Party;
VISIT_TESTS(Ditch, kDitch)

TEST_F(Ditch, TeachesControlsAndStopsUnarmedHero) {
  Player& player = Arrive(kDitch);
  const rt::Vec3 bed = player.position();
  player.Run({1, 0}, 1);
  EXPECT_LT(Distance(player.position(), bed), 0.1f) << "it lies there for a moment";
  Wait(4);
  EXPECT_EQ(player.Read("Card/Keys"), "W A S D");
  for (bool open : {true, false}) {  // before there is anything else on the screen
    player.Tap(ControlType::Pause);
    EXPECT_EQ(player.Sees("_PauseWindow/Continue"), open);
    Wait(0.3f);
  }

  player.WalkTo(player.PlaceOf("crate_south") - rt::kRight * 1.5f);
  EXPECT_EQ(player.Read("Card/Keys"), "Space");
  for (float north : {-1, 0, 1}) player.Run({1, north}, 1);
  EXPECT_LT(player.position().x, player.PlaceOf("crate_south").x);
  EXPECT_FALSE(IsOpen(kCamp.place));

  LearnInTheDitch(*this);
  EXPECT_TRUE(player.hero().shield() && IsOpen(kCamp.place));
  EXPECT_EQ(player.hero().level(), 2);
}

TEST_F(Ditch, ClickLeadsPastCrateThatIsLeft) {
  for (const char* smashed : {"crate_north", "crate_south"}) {
    Player& player = Arrive(kDitch);
    Wait(4);
    player.PickUp("shovel");
    const rt::Vec3 beyond = player.PlaceOf(smashed) + rt::kRight * 4;
    player.Attack(smashed);
    Wait(1);
    player.Click(beyond);
    Wait(3);
    EXPECT_LT(Distance(player.position(), beyond), 0.5f) << smashed;
  }
}

TEST_F(Ditch, ShowsGamepadButtonsToGamepadPlayer) {
  Player& player = Play(kDitch.place, Hands::Gamepad);
  Wait(4);
  machine().Picture("walk");
  EXPECT_TRUE(player.Sees("Card/Keys/Key1/Icon"));
  EXPECT_EQ(player.Read("Card/Keys"), "");
}

TEST_F(Ditch, ShowsKeysEvenIfFriendHasGamepad) {
  Player& first = *PlayOnCouch(kDitch.place, 2).front();
  Wait(1);
  EXPECT_EQ(first.Read("Card/Keys"), "W A S D");
  EXPECT_FALSE(first.Alive("shovel") || first.Alive("shield"));
}

TEST_F(Ditch, HoldsNoBombAndNoEmptyCrate) {
  Player& player = Arrive(kDitch);
  LearnInTheDitch(*this);
  for (const char* kind : {"hp_barrel", "hp_grave"})
    while (!player.Nearest(kind).empty()) player.Attack(player.Nearest(kind));
  player.Attack("wolf");

  rpg::game::DropManager drops;
  drops.Init(rpg::GameParamManager::GetDropItems(), rpg::GameParamManager::GetDrops());
  std::set<std::string_view> opened;
  for (const rpg::game::IEvent& e : machine().EventsSince(0)) {
    if (!rpg::ev::M2M_Drop::Is(e)) continue;
    opened.insert(e.receiver());
    for (int game = 0; game < 200; ++game) {
      const auto items = drops.Drop(rpg::ev::M2M_Drop(e)->dropID);
      EXPECT_FALSE(items.Get("item_bomb")) << e.receiver();
      const bool isEmpty = std::ranges::none_of(items, [](const auto& item) { return item.second > 0; });
      EXPECT_FALSE(isEmpty && e.receiver().starts_with("crate")) << e.receiver();
    }
  }
  EXPECT_GE(opened.size(), 10u) << "crates, barrel, graves, treasure, spitter and wolf";
}

TEST_F(Ditch, TipOnWayToCampExplainsBombs) {
  players = {&Play(kDitch.place)};
  LearnInTheDitch(*this);
  GoThrough("exit");
  leader().Travel(kCamp.place);
  const std::string& tip = rpg::Localization::GetUIText(fmt::format("tip_{}", App::game()->lastTipNumber));
  EXPECT_NE(tip.find("bomb"), std::string::npos) << tip;
}

TEST_F(Ditch, WarnsHeroWhoWadesIntoMud) {
  Player& player = Play(kDitch.place);
  Wait(4);
  for (rt::Vec3 shore : {rt::Vec3{7.8f, 0, 18.5f}, rt::Vec3{7.6f, 0, 10}}) {
    player.WalkTo(shore);
    player.Run({1, 0}, 0.5f);
    EXPECT_EQ(player.Read("Card/Words"), rpg::Localization::GetUIText("lesson_mud"));
  }
}

TEST_F(Ditch, TasksAndPickedItemsPlaySounds) {
  Player& player = Play(kDitch.place);
  auto hear = [&](std::string_view clip) { player.Until(clip, [&] { return Plays(clip); }); };
  hear("Sounds/UI/notice");
  Wait(3);
  player.PickUp("shovel");
  hear("Sounds/Items/take");
  hear("Sounds/UI/task_done");
  EXPECT_FALSE(Plays("Sounds/UI/notice")) << "one sound for one banner";
}

struct Interruption {
  int lessons;  // that the hero has learned before
  bool bringsFriend;
};

// The lessons' last reward takes the hero to level 2, so each of them has to end.
class InterruptedDitch : public Party, public testing::WithParamInterface<Interruption> {
 protected:
  // Earlier versions asked everybody who played alone for shovel and shield, even if he had them.
  InterruptedDitch() {
    Prepare([this] {
      if (!asksAsBefore) return;
      const std::string file = "Locations/level_tutorial_v2.script";
      std::string script;
      rt::Resources::Read(file, script);
      for (std::string_view question : {"if not picked shovel", "if not picked shield"})
        script.replace(script.find(question), question.size(), "if mode Single");
      rt::Resources::AddFile(file, script);
    });
  }

  void BringFriend() {
    App::SaveGame();
    App::LoadMainMenu();
    UntilShown();
    players.push_back(&AddPlayer(machine(), Hands::Gamepad, 1));
    App::StartCouch(0, TakeSeats(), {}, {});
    UntilShown();
    Regroup();
  }

  void UpdateGame(int slot) {
    Wait(4);
    App::SaveGame();
    asksAsBefore = false;
    Restart(machine());
    if (players.size() == 1) App::StartSingle(slot);
    else App::StartCouch(slot, TakeSeats(), {}, {});
    UntilShown();
    Regroup();
  }

  bool asksAsBefore = true;
};

TEST_F(InterruptedDitch, LeadsOnHeroWhoHasGearFromFriendsGame) {
  for (bool isStuck : {true, false}) {
    Arrive(kDitch, Company::Couch);
    App::LoadMainMenu();
    UntilShown();
    players.resize(1);
    App::StartSingle(1);
    UntilShown();
    leader().Press("Intro/_SkipButton");
    UntilShown();
    if (isStuck) UpdateGame(1);
    LearnInTheDitch(*this);
    EXPECT_EQ(leader().hero().level(), 2);
    App::LoadMainMenu();
    UntilShown();
    for (int slot : {0, 1}) App::DeleteSave(slot);
  }
}

TEST_F(Ditch, HeroWithoutShovelGetsOneInFriendsGame) {
  Player& host = *PlayOnline(kDitch.place, 1).front();
  Player& guest = Launch();
  guest.Do([] { App::StartSingle(0); });
  UntilShown();
  guest.LeaveGame();
  Rejoin(guest);
  guest.Until("to play along", [&] { return guest.isPlaying(); });
  EXPECT_TRUE(guest.hero().weapon());
  EXPECT_TRUE(host.Do([&] { return App::game()->GetHero(guest.heroID())->weapon(); })) << "the others see it, too";
}

TEST_F(Ditch, CouchHeroesWithoutShieldsGetThem) {
  Player& first = Play(kDitch.place);
  for (int slot : {0, 1}) {
    if (slot == 1) {
      App::StartSingle(slot);
      UntilShown();
      first.Press("Intro/_SkipButton");
      UntilShown();
    }
    Wait(4);
    first.PickUp("shovel");
    App::SaveGame();
    App::LoadMainMenu();
    UntilShown();
  }
  Player& second = AddPlayer(machine(), Hands::Gamepad, 1);
  App::StartCouch(0, TakeSeats());
  UntilShown();
  for (Player* player : {&first, &second}) {
    EXPECT_TRUE(player->hero().shield());
    EXPECT_EQ(player->Has("shield_01"), 1);
  }
}

TEST_F(InterruptedDitch, LeadsOnHeroWhoseShieldIsGone) {
  Arrive(kDitch);
  LearnInTheDitch(*this, 2, [this] {
    App::game()->location()->DeleteObject("shield");  // as earlier versions did for a game in company
    UpdateGame(0);
  });
  EXPECT_EQ(leader().hero().level(), 2);
}

TEST_P(InterruptedDitch, SaveOfEarlierVersionGoesOn) {
  Arrive(kDitch);
  LearnInTheDitch(*this, GetParam().lessons, [this] {
    if (GetParam().bringsFriend) BringFriend();
    UpdateGame(0);
  });
  EXPECT_EQ(leader().hero().level(), 2);
  EXPECT_TRUE(leader().hero().shield());
}
INSTANTIATE_TEST_SUITE_P(, InterruptedDitch, testing::ValuesIn([] {
                           std::vector<Interruption> all;
                           for (int lessons = 0; lessons < 6; ++lessons)
                             for (bool bringsFriend : {false, true}) all.push_back({lessons, bringsFriend});
                           return all;
                         }()),
                         [](const auto& row) {
                           return fmt::format("{}After{}Lessons", row.param.bringsFriend ? "InCompany" : "Alone",
                                              row.param.lessons);
                         });

}  // namespace story
