#include "characters/creatures/boss_fight.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "hud_test.h"
#include "kit/referee.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/group.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/scroll_view.h"
#include "shell/saves/saves.h"
#include "stage/margin_note.h"
#include "ui/framework/ui.h"
#include "ui/hud/items/ui_inventory.h"
#include "ui/hud/players/player.h"
#include "ui/hud/shop/shop_window.h"

namespace hud_test {

using enum ControlType;
using HudOnline = HudTest;

TEST_F(HudOnline, PartnerPanelsShowHealthUntilPartnerLeaves) {
  auto players = PlayOnline(Yard(), 3);
  players[0]->hero().SetHealth(11);
  players[1]->hero().SetHealth(22);
  Wait(1);
  EXPECT_EQ(players[2]->Read("Partner1/_HealthBar") + players[2]->Read("Partner2/_HealthBar"), "1122");
  EXPECT_TRUE(players[0]->Read("Partner1/_HealthBar") == "22" && !players[0]->Sees("Partner3"));
  ExpectToFit("party");

  players[0]->Tap(Map);
  EXPECT_TRUE(top() == "_Map" && !paused());
  EXPECT_TRUE(players[0]->Sees("Heroes/Player3") && !players[0]->Sees("Heroes/Player4"));
  Close(players[1]->machine());
  for (int left : {0, 2}) Until("the partner's panel to disappear", [&] { return !players[left]->Sees("Partner2"); });
  EXPECT_EQ(hud()._Players[1]->hero->instanceID(), players[2]->heroID());
  EXPECT_TRUE(players[0]->Sees("Heroes/Player3") && !players[0]->Sees("Heroes/Player2"));
}

TEST_F(HudOnline, NoteDoesNotCoverPortraitsOfFourPlayers) {
  auto players = PlayOnline(Place(R"("rows": ["#####", "#.n.#", "#.@.#", "#...#", "#####"],
      "legend": {"n": {"id": "note", "template": "Objects/lesson", "text": "lesson_keg", "key": "Action"}})"),
                            4);
  players[0]->Until("the note", [] { return MarginNote::shown(); });
  Frames(2);
  auto box = [](rt::SceneObject* part) { return part->Get<rt::Rect>()->screenArea(); };
  const rt::Area note = box(MarginNote::shown()->_Card.get());
  for (const auto& player : hud()._Players)
    EXPECT_TRUE(note.Intersection(box(&player->object())).empty()) << player->object().name();
}

TEST_F(HudOnline, NoteShowsOnlyToWhoStandsAtIt) {
  auto players = PlayOnline(Place(R"("rows": ["##############", "#n,,,,,,,,,,m#", "#,,,,,@,,,,,,#", "##############"],
      "legend": {"n": {"id": "near", "template": "Objects/lesson", "text": "lesson_keg", "key": "Action"},
                 "m": {"id": "far", "template": "Objects/lesson", "text": "lesson_dig", "key": "Dig"}})"),
                            2);
  auto text = [](Player* player) { return player->Sees("Card") ? player->Read("Card") : ""; };
  players[0]->WalkTo("near", 1.5f);
  const std::string note = text(players[0]);
  EXPECT_NE(note, "");
  EXPECT_EQ(text(players[1]), "");
  players[1]->WalkTo("far", 1.5f);
  EXPECT_EQ(text(players[0]), note) << "his friend reads another one";
  EXPECT_NE(text(players[1]), note);
}

TEST_F(HudOnline, NoteStaysWhileFriendFightsBossFarAway) {
  auto players = PlayOnline(Place(R"("rows": ["####################", "#n,,,,,,,,,,,,,,,,,#", "#,,@,,,,,,,,,,,,,b,#",
                                              "#,,,,,,,,,,,,,,,,,,#", "####################"],
      "legend": {"n": {"template": "Objects/lesson", "text": "lesson_keg", "reach": 9},
                 "b": {"id": "boss", "item": "enemy_toll_keeper"}})"),
                            2);
  Player &fighter = *players[0], &reader = *players[1];
  fighter.WalkTo("boss", 6);
  game::TQEvents::SendA2A_Hit(fighter.heroID(), {.target = "boss", .damageType = game::DamageType::Hit, .damage = 10});
  reader.Until("his friend's fight", [] { return gameobject::BossFight::currentBoss(); });
  Wait(0.5f);
  EXPECT_TRUE(reader.Sees("Card"));
}

TEST_F(HudOnline, PartnerPanelFadesWhileItCoversNpcWithNewDialogue) {
  auto players = PlayOnline(Yard("chat:\n  talk npc_smith !\n    npc: One.\n"), 4);
  auto faintest = [] {
    float alpha = 1;
    for (const char* panel : {"Partner1", "Partner2", "Partner3"})
      alpha = std::min(alpha, UiDriver::Find(panel)->Get<rt::Group>()->_Alpha);
    return alpha;
  };
  players[0]->Steer({1, -1});
  players[0]->Until(
      "the smith to be behind a panel", [&] { return faintest() < 0.5f; }, 5);
  players[0]->Rest();
  players[1]->Talk("npc_smith");
  Wait(0.5f);
  EXPECT_EQ(faintest(), 1);
}

TEST_F(HudOnline, OnlyHostCanRestartLostSiege) {
  auto players = PlayOnline(Yard({}, game::Game::villageLocationID), 2);
  for (Player* player : players) {
    player->Tap(Inventory);
    player->Do([] { ClientEvents::SendEvent("show_gfcitadel_death_window"); });
    Frames(3);
    const bool isHost = player == players[0];
    const std::string window = player->Read("_DeathWindowGFCitadel");
    EXPECT_EQ(window.find("up to your host") == window.npos, isHost) << window;
    player->Do([&] {
      auto* restart = UiDriver::Find("_DeathWindowGFCitadel/_RestartButton")->Get<rt::Control>();
      EXPECT_TRUE(restart->canBeUsed() == isHost && (ui::UI::selected() == restart) == isHost);
      EXPECT_FALSE(hud()._Inventory->open());
    });
    Wait(2);  // earlier presses were meant for the fight
    player->Tap(Cancel);
  }
  EXPECT_FALSE(players[0]->Sees("_PauseWindow/Exit"));
  players[1]->Press("_PauseWindow/Exit");
  players[1]->Until("the main menu", &App::isInMainMenu);
}

TEST_F(HudOnline, LateGuestGetsCurrentTasksAndQuestPointer) {
  Player& host = *PlayOnline(Yard(R"(
errand:
  quest
    task "Ask the smith": used npc_smith
  point npc_smith
  quest
    task "Wait": var waited = true
chat:
  say npc_smith: Wait.
)"),
                             1)[0];
  App::SaveGame();
  host.Talk("npc_smith");
  Player& guest = Join();
  Until("the guest to join", [&] { return guest.isPlaying(); });
  guest.Do([&] {
    ASSERT_EQ(hud().tasks().all().size(), 1u);
    EXPECT_EQ(hud().tasks().all()[0].taskID(), "errand.5");
    EXPECT_EQ(hud().tasks().pointerObjectID, "npc_smith");
  });
}

TEST_F(HudOnline, GuestSeesTaskCompletedAndHandedIn) {
  auto players = PlayOnline(Yard(R"(
errand:
  talk npc_smith
    npc: Wait.
  quest npc_smith
    task "Wait": var waited = true
  talk npc_smith
    npc: Thank you.
)"),
                            2);
  Player &host = *players[0], &guest = *players[1];
  host.Talk("npc_smith");
  Wait(0.5f);
  auto tasks = [&] { return guest.Do([&] { return hud().tasks().all(); }); };
  ASSERT_EQ(tasks().size(), 1u);
  EXPECT_FALSE(guest.Do([&] { return tasks()[0].complete(); }));
  game::TQEvents::SendM2M_SetQuestVariable({"waited", "true"});
  Wait(1);
  ASSERT_EQ(tasks().size(), 1u);
  EXPECT_TRUE(guest.Do([&] { return tasks()[0].complete(); }));
  host.Talk("npc_smith");
  EXPECT_TRUE(tasks().empty());
}

TEST_F(HudOnline, OnlySpeakerAdvancesSharedDialogue) {
  auto players = PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n    npc: Two.\n    npc: Three.\n"), 2);
  Player &listener = *players[0], &talker = *players[1];
  talker.Use("npc_smith");
  Wait(0.5f);
  EXPECT_TRUE(paused() && listener.Read("_NPCDialog/_Text") == "One.");
  EXPECT_FALSE(UiDriver::Find("_ButtonNext")->Get<rt::Control>()->canBeUsed());
  listener.machine().mouse().Click(UiDriver::Find("_NPCDialog/_Text")->Get<rt::Rect>()->screenArea().middle());
  Wait(0.5f);
  EXPECT_EQ(listener.Read("_NPCDialog/_Text"), "One.");
  talker.Press("_ButtonNext");
  Wait(0.5f);
  EXPECT_EQ(listener.Read("_NPCDialog/_Text"), "Two.");

  listener.Tap(Cancel);
  EXPECT_EQ(top(), "_DialogExitWindow");
  listener.Tap(Cancel);
  EXPECT_TRUE(top().empty() && paused());
  listener.Tap(Cancel);
  listener.Press("_DialogExitWindow/End");
  for (Player* player : players) player->Until("the dialogue to end", [] { return !paused(); });
  talker.Use("npc_smith");
  Wait(0.5f);
  EXPECT_EQ(listener.Read("_NPCDialog/_Text"), "One.");

  listener.Tap(Cancel);
  Close(talker.machine());
  Until("the dialogue to end", [] { return !paused(); });
  Frames(3);
  EXPECT_TRUE(!listener.Sees("_NPCDialog") && top().empty() && App::onUI() == OnUIType::None);
}

TEST_F(HudOnline, GuestsNeedNotWaitForAbsentHost) {
  auto players =
      PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n    npc: Two.\n", game::Game::villageLocationID), 2);
  Player &host = *players[0], &guest = *players[1];
  host.Use("npc_smith");
  Wait(50);
  host.machine().mouse().Move({100, 100});  // he is still there
  Wait(50);
  EXPECT_EQ(guest.Read("_NPCDialog/_Text"), "One.");
  EXPECT_EQ(guest.Read("PartyLine/_Banner/Label"), "Ann is talking.");
  guest.Until(
      "the end of the host's dialogue", [] { return !paused(); }, 15);
  guest.Talk("npc_smith");

  for (Player* player : players) player->Do([] { ClientEvents::SendEvent("show_gfcitadel_death_window"); });
  Wait(50);
  EXPECT_TRUE(guest.Sees("_DeathWindowGFCitadel/_RestartButton"));
  guest.Until(
      "another siege", [&] { return !guest.isPlaying(); }, 15);
  UntilShown();
}

// Otherwise a dishonest host could keep a guest in the game, with a dialogue that never ends and a place without
// ground.
TEST_F(HudOnline, DeadPlayerCanLeaveDuringOthersDialogue) {
  auto players = PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n"), 2);
  Player &listener = *players[0], &talker = *players[1];
  talker.Use("npc_smith");
  Wait(0.5f);
  listener.Tap(Cancel);
  listener.Do([&] { game::TQEvents::SendA2A_Die(listener.heroID(), {}); });
  Wait(0.5f);
  EXPECT_FALSE(listener.hero().alive());
  EXPECT_EQ(top(), "_DialogExitWindow");
}

class OnlineDialogue : public HudTest, public testing::WithParamInterface<int> {};

TEST_P(OnlineDialogue, ListenerWhoLeavesGameKeepsHisItems) {
  auto players = PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n"), 2);
  Player &listener = *players[GetParam()], &talker = *players[1 - GetParam()];
  listener.Do([&] { Give(listener, "item_wood", 9); });
  Wait(6);
  talker.Use("npc_smith");
  Wait(0.5f);
  listener.Tap(Cancel);
  listener.Press("_DialogExitWindow/Leave");
  listener.Until("the main menu", &App::isInMainMenu);
  EXPECT_EQ(listener.Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_wood"); }), 9);
}

// The state of a player's shop, which a friend's dialogue must not change.
struct Trade {
  std::string window, goods, selected;
  float scrolled = 0;
  bool operator==(const Trade&) const = default;
  friend void PrintTo(const Trade& trade, std::ostream* out) {
    *out << trade.window << ", " << trade.selected << " of " << trade.goods << " at " << trade.scrolled;
  }
};

TEST_P(OnlineDialogue, DialogueLeavesOtherPlayersShopOpen) {
  auto players = PlayOnline(Yard("chat:\n  mutter npc_smith: Fine weather.\n"), 2, Hands::Gamepad);
  Player &trader = *players[GetParam()], &talker = *players[1 - GetParam()];
  for (const char* item : {"item_skin", "item_cloth", "item_apple", "item_bomb", "item_torch", "item_potion_heal",
                           "item_potion_poison", "item_potion_speed", "item_metal", "item_leather"})
    trader.Do([&] { Give(trader, item, 3); });
  auto trade = [&] {
    return trader.Do([] {
      const rt::SceneObject* selected = ui::UI::selectedGameObject();
      return Trade{top(), UiDriver::Read("_ShopWindow/Goods"),
                   selected ? selected->transform().parent()->parent()->name() + selected->name() : "",
                   hud()._ShopWindow->_SellScrollRect->position().y};
    });
  };
  auto talk = [&] {
    talker.Use("npc_smith");
    Wait(0.5f);
    EXPECT_TRUE(paused() && trader.Sees("_NPCDialog"));
  };
  trader.Use("stall");
  Wait(0.5f);
  trader.Tap(TabRight);
  for (int row = 0; row < 8; ++row) trader.Tap(Down);
  Wait(0.5f);
  const Trade before = trade();
  EXPECT_TRUE(before.window == "_ShopWindow" && before.scrolled < 1 && !before.selected.empty());

  talk();
  if (GetParam() == 0) ExpectToFit("under_a_trade");
  talker.Listen();
  talk();
  EXPECT_EQ(trade(), before);
  talker.Listen();
  EXPECT_EQ(trade(), before);
  EXPECT_FALSE(paused());

  talk();
  trader.Tap(SellAll);
  Wait(0.5f);
  EXPECT_GT(trader.Has("item_sc"), 0) << "the trade goes on";
  trader.Tap(Cancel);
  EXPECT_EQ(trade().window, "");
  trader.Tap(Cancel);
  EXPECT_EQ(trade().window, "_DialogExitWindow");
  trader.Tap(Cancel);
  talker.Listen();
  Wait(0.5f);
  EXPECT_TRUE(trade().window.empty() && !paused() && trader.Do(&App::onUI) == OnUIType::None);

  trader.Tap(Inventory);
  talk();
  EXPECT_EQ(trade().window, "_Inventory");
  trader.Do([&] { TQEvents::SendA2A_Die(trader.heroID(), {}); });
  Wait(0.5f);
  talker.Listen();
  EXPECT_EQ(trade().window, "") << "the fallen carry nothing";
}

TEST_P(OnlineDialogue, TradesMadeDuringPartnersDialogueAreSaved) {
  auto players = PlayOnline(Yard("chat:\n  mutter npc_smith: Fine weather.\n", "level_camp"), 2, Hands::Gamepad);
  Player &trader = *players[GetParam()], &talker = *players[1 - GetParam()];
  trader.Do([&] { Give(trader, "item_skin", 3); });
  trader.Use("stall");
  talker.Use("npc_smith");
  trader.Until("an empty banner", [&] { return paused() && !trader.Sees("_Notification/Banner"); });
  trader.Do([&] { TQEvents::SendS2S_BackpackFull(trader.heroID()); });
  Wait(0.5f);
  EXPECT_TRUE(trader.Sees("_Notification/Banner"));
  if (GetParam() == 0) ExpectToFit("answer_under_a_talk");

  trader.Tap(TabRight);
  trader.Tap(SellAll);
  Wait(0.5f);
  trader.Tap(Cancel);
  talker.Listen();
  Wait(0.5f);
  EXPECT_GT(trader.Has("item_sc"), 0);
  EXPECT_EQ(trader.Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_sc"); }), trader.Has("item_sc"))
      << "a crash would undo it";
}

TEST_P(OnlineDialogue, StartingDialogueClosesPlayersShopWindow) {
  auto players = PlayOnline(Yard("chat:\n  mutter npc_smith: Fine weather.\n"), 2, Hands::Gamepad);
  Player &trader = *players[GetParam()], &talker = *players[1 - GetParam()];
  trader.Use("stall");
  talker.Use("npc_smith");
  Wait(0.5f);
  talker.Tap(Submit);
  trader.Until("the dialogue to end", [] { return !paused(); });
  trader.Do([&] { TQEvents::SendA2M_Interact(trader.heroID(), "npc_smith"); });  // pressed before he opened the window
  Wait(0.5f);
  EXPECT_TRUE(paused() && trader.Do([] { return top(); }).empty());
  trader.Listen();
  Wait(0.5f);
  EXPECT_FALSE(paused());
}

TEST_F(HudOnline, ItemDragContinuesDuringPartnersDialogue) {
  auto players = PlayOnline(Yard("chat:\n  mutter npc_smith: Fine weather.\n"), 2, Hands::Mouse);
  Player &sorter = *players[0], &talker = *players[1];
  Give(sorter, "item_wood", 3);
  auto place = [&] {
    const auto& slots = sorter.hero().backpack().slots();
    return int(
        std::ranges::find_if(slots, [](auto& slot) { return !slot.empty() && slot.item()->itemID() == "item_wood"; }) -
        slots.begin());
  };
  auto moveTo = [&](int slot) {
    machine().mouse().Move(
        UiDriver::Find(fmt::format("_Inventory/Slot{}", slot))->Get<rt::Rect>()->screenArea().middle());
    Frames(2);
  };
  sorter.Tap(Inventory);
  Wait(0.6f);
  moveTo(place());
  machine().mouse().Press();
  Frames(2);
  moveTo(6);
  talker.Use("npc_smith");
  Wait(0.5f);
  EXPECT_TRUE(paused());
  talker.Listen();
  moveTo(7);
  machine().mouse().Release();
  Frames(3);
  EXPECT_EQ(place(), 7);
}
INSTANTIATE_TEST_SUITE_P(, OnlineDialogue, testing::Values(0, 1), [](auto& it) { return it.param ? "Guest" : "Host"; });

// RANDOM_SECONDS=600 for a long run.
TEST_F(HudOnline, OnlyDialogueOrLostConnectionPausesGame) {
  std::string yard = Yard("chat:\n  say npc_smith: Fine weather.\n");
  auto players = PlayOnline(yard, 2);
  for (Player* player : players)
    player->PressAtRandom(++seed, {Action, Action, Action, Cancel, Submit, Inventory, Character, Journal, Quests, Map,
                                   SocialMenu, SocialMenu2, TabLeft, TabRight, UIAction2, MoveToChestBackpack});
  kit::Referee referee;
  afterFrame = [&] { referee.Look(players); };
  const char* seconds = std::getenv("RANDOM_SECONDS");
  std::set<std::string> seen;
  auto together = [&] {
    return std::ranges::all_of(players, [&](Player* each) { return each->isPlaying() && each->locationID() == yard; });
  };
  for (int frame = 0; frame < (seconds ? std::atoi(seconds) : 15) / kFrame && together(); ++frame, Frames())
    for (Player* player : players)
      player->Do([&] {
        seen.insert(top());
        bool talk = hud().state() == HUD::State::Dialog, lost = player->Sees("_DisconnectedWindow/Veil");
        ASSERT_EQ(paused(), talk || lost) << "in frame " << frame << "\n" << UiDriver::Dump();
        ASSERT_TRUE(talk || lost || top().empty() || ui::UI::input()) << "nobody can close " << top();
      });
  EXPECT_GE(seen.size(), 5u);
}

TEST_F(HudOnline, PartyLeavesLocationOnlyWhenAllPlayersAgree) {
  auto players = PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n    npc: Two.\n"), 2);
  players[1]->Use("exit");
  Wait(1);  // to read it: a press at once is an echo
  players[1]->Press("_ButtonExit");
  players[0]->Use("exit");
  EXPECT_TRUE(players[0]->Sees("Player2/_ExitSign") && !players[0]->Sees("Player1/_ExitSign"));
  ExpectToFit("exit");
  players[1]->Tap(Cancel);
  Wait(0.5f);
  players[0]->Press("_ButtonExit");
  Wait(1);
  EXPECT_TRUE(players[0]->isPlaying() && !players[0]->Sees("Player2/_ExitSign"));

  players[1]->Use("npc_smith");
  Wait(0.5f);
  EXPECT_TRUE(top() == "_ExitWindow" && ui::UI::input()) << "a friend's talk takes back no word";
  ExpectToFit("exit_under_a_talk");
  players[1]->Listen();
  players[1]->Use("exit");
  players[1]->Press("_ButtonExit");
  Until(
      "both players to arrive",
      [&] { return players[1]->isPlaying() && players[1]->locationID() == "level_elsewhere"; }, 60);
}

}  // namespace hud_test
