#include "characters/hero/hero.h"
#include "data/localization.h"
#include "foundation/record_json.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "hud_test.h"
#include "input/game_input.h"
#include "input/im_controller.h"
#include "kit/sdl_layer.h"
#include "runtime/input/devices.h"
#include "runtime/render/camera.h"
#include "runtime/render/texture.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "shell/game_starts.h"
#include "stage/margin_note.h"
#include "ui/hud/items/ui_item.h"

namespace hud_test {

using enum ControlType;
using Couch = HudTest;

TEST_F(Couch, FriendTakesOverDialogueOfPlayerWhoIsAway) {
  auto players = PlayOnCouch(Yard("chat:\n  talk npc_smith\n    npc: One.\n    npc: Two.\n    npc: Three.\n"
                                  "  talk npc_smith\n    npc: One.\n    npc: Two.\n    npc: Three.\n"),
                             2);
  auto press = [&](int player) {
    players[std::size_t(player)]->Tap(Submit);
    Wait(1);
    return players[0]->Read("Turn") + ": " + players[0]->Read("_NPCDialog/_Text");
  };
  for (bool isUnplugged : {false, true}) {
    players[1]->Use("npc_smith");
    Wait(50);
    EXPECT_EQ(press(0), "Player 2: One.");
    Wait(20);
    EXPECT_EQ(press(1), "Player 2: Two.") << "he was only reading";
    if (isUnplugged) players[1]->gamepad().Unplug();
    else Wait(61);
    if (!isUnplugged) {
      EXPECT_EQ(press(0), "Player 1: Two.") << "this press only takes over";
    }
    EXPECT_EQ(press(0), "Player 1: Three.");
    press(0);
    EXPECT_TRUE(App::onUI() == OnUIType::None && !paused() && !players[0]->Sees("Turn/Sign"));
  }
}

TEST_F(Couch, FriendAnswersWindowThatOpensForPlayerWhoIsAway) {
  auto players = PlayOnCouch(Yard(), 2);
  TQEvents::SendS2S_ExitLocation(players[0]->heroID(), {"level_map"});
  Wait(61);
  for (std::string_view window : {"_ExitWindow", ""}) {
    players[1]->Tap(Cancel);
    Wait(1);
    EXPECT_EQ(top(), window) << "the first press only takes over, the second answers";
  }
  Wait(61);
  players[0]->Tap(Block);
  for (Player* player : players) Kill(*player), Wait(5);
  EXPECT_EQ(top(), "_DeathWindow");
  players[0]->Tap(Submit);
  UntilShown();
  EXPECT_TRUE(players[0]->hero().alive());
}

TEST_F(Couch, FriendsPressOnlyClosesBackpackOrStallOfPlayerWhoIsAway) {
  auto players = PlayOnCouch(Yard(), 3);
  Player &first = *players[0], &away = *players[1], &last = *players[2];
  for (std::string_view itemID : {"item_sc", "item_apple"}) Give(away, itemID, 50);
  away.hero().AddExperience(away.hero().GetNextLevelExperience());
  away.Approach("stall");
  auto openBackpack = [&] { away.Tap(Inventory); };
  auto openSkills = [&] {
    away.Tap(Inventory);
    Wait(61);
    away.Tap(TabRight);  // works at once: he is back
  };
  auto openStall = [&] { away.Use("stall"); };
  auto mash = [&] {
    for (int press = 0; press < 8; ++press) last.Tap(Submit), Wait(0.3f);
  };
  auto buyButton = [] { return UiDriver::Find("item_apple/Buy")->Get<rt::Rect>()->screenArea().middle(); };
  auto click = [&] { machine().mouse().Click(buyButton()); };  // shorter than a frame, as on a touchpad
  auto touch = [&] {
    const kit::TouchScreen screen;
    const rt::Vec2 place = buyButton();
    screen.Press(0, place), Frames(2), screen.Release(0, place);
  };
  struct {
    const char* window;
    std::function<void()> open, press;
    bool isUnplugged = false;
  } const cases[] = {{"_Inventory", openBackpack, mash},
                     {"_Inventory", openBackpack, [&] { first.Tap(Cancel); }},  // also the key of the pause window
                     {"_Skills", openSkills, mash},
                     {"_ShopWindow", openStall, click},
                     {"_ShopWindow", openStall, touch},
                     {"_ShopWindow", openStall, mash},
                     {"_ShopWindow", openStall, mash, true}};
  for (auto& [window, open, press, isUnplugged] : cases) {
    open();
    if (isUnplugged) away.gamepad().Unplug();
    Wait(61);
    EXPECT_EQ(top(), window);
    const std::string before = vald::ToJSON(away.hero());
    const rt::Vec3 place = first.position();
    press();
    Wait(1);
    EXPECT_EQ(top(), "") << window;
    EXPECT_EQ(vald::ToJSON(away.hero()), before) << window;
    EXPECT_EQ(first.position(), place) << "the click doesn't move his hero";
  }
}

TEST_F(Couch, FriendWhoHasClosedWindowOfAbsentPlayerCanClickOnAtOnce) {
  auto players = PlayOnCouch(Yard(), 2);
  players[1]->Tap(Inventory);
  Wait(61);
  const rt::Vec3 place = players[0]->position();
  for (int click = 0; click < 8; ++click) players[0]->Click(place + rt::kRight * 2), Wait(0.2f);
  EXPECT_GT(rt::Distance(players[0]->position(), place), 1);
}

TEST_F(Couch, PlayerGoesOnWithAnotherGamepad) {
  auto players = PlayOnCouch(Yard(), 3);
  kit::Gamepad &second = players[1]->gamepad(), &third = players[2]->gamepad(), spare({.name = "Spare"});
  // Whose backpack opens when the gamepad's button for it is pressed.
  auto press = [&](kit::Gamepad& pad) {
    Wait(0.3f);
    pad.Press(SDL_CONTROLLER_BUTTON_BACK);
    Wait(0.1f);
    pad.Release(SDL_CONTROLLER_BUTTON_BACK);
    Wait(0.3f);
    const std::string owner = top().empty() ? "nobody's" : players[0]->Read("Turn");
    pad.Tap(SDL_CONTROLLER_BUTTON_B);
    Wait(0.3f);
    return owner;
  };
  EXPECT_EQ(press(spare), "nobody's");
  second.Unplug();
  third.Unplug();
  Wait(0.3f);
  for (const char* panel : {"Couch2/_Name", "Couch3/_Name"})
    EXPECT_EQ(players[0]->Read(panel), "Press a button on a gamepad");
  EXPECT_FALSE(players[0]->Sees("Couch1/_Name")) << "he has the keyboard";
  ExpectToFit("lost_gamepads");

  EXPECT_EQ(press(spare), "nobody's") << "the press that joins does nothing else";
  EXPECT_FALSE(players[0]->Sees("Couch2/_Name"));
  EXPECT_EQ(press(spare), "Player 2");
  second.Plug();
  EXPECT_EQ(press(second), "nobody's") << "the second player has another, so the third one takes it";
  EXPECT_EQ(press(second), "Player 3");
  EXPECT_EQ(press(spare), "Player 2");
  third.Plug();
  for (kit::Gamepad* his : {&third, &second, &third})
    EXPECT_EQ(press(*his), "Player 3") << "his own has come back, and both work";
  spare.Unplug();
  EXPECT_EQ(press(second), "nobody's") << "the third player doesn't need it any more";
  EXPECT_EQ(press(second), "Player 2");
  EXPECT_EQ(press(third), "Player 3");
}

TEST_F(Couch, HeroStopsWhenHisGamepadIsUnplugged) {
  auto players = PlayOnCouch(Place(R"("rows": ["##################", "#@...............#", "##################"])"), 2);
  players[1]->Steer({1, 0});
  Wait(0.5f);
  players[1]->gamepad().Unplug();
  const rt::Vec3 place = players[1]->position();
  Wait(1);
  EXPECT_LT(rt::Distance(players[1]->position(), place), 0.5f);
}

TEST_F(Couch, PressThatWakesGamepadDoesNotGiveItToAnother) {
  auto players = PlayOnCouch(Yard(), 2, Hands::Gamepad);
  for (Player* player : players) player->gamepad().Unplug();
  Wait(0.3f);
  players[1]->gamepad().Plug();
  players[1]->gamepad().Tap(SDL_CONTROLLER_BUTTON_BACK);
  Wait(0.3f);
  EXPECT_EQ(players[0]->Read("Turn"), "Player 2");
}

TEST_F(Couch, WindowShowsWhichPlayerOpenedIt) {
  auto players = PlayOnCouch(Yard(), 2);
  players[1]->Tap(Inventory);
  Wait(0.3f);
  EXPECT_EQ(players[0]->Read("Turn"), "Player 2");
  TQEvents::SendS2S_BackpackFull(players[1]->heroID());
  Wait(0.5f);
  const rt::Area sign = UiDriver::Find("Turn/Sign")->Get<rt::Rect>()->screenArea();
  const rt::Area notice = UiDriver::Find("_Notification/Banner")->Get<rt::Rect>()->screenArea();
  EXPECT_TRUE(sign.Intersection(notice).empty() && !sign.empty() && !notice.empty()) << "both can be read";
  ExpectToFit("whose");
  Wait(4);
  ClientEvents::SendEvent("answer", Localization::GetUIText("notif_no_scratch"));
  Wait(0.3f);
  ExpectToFit("whose_and_a_long_notice");
  players[1]->gamepad().Unplug();
  Wait(0.5f);
  EXPECT_EQ(players[0]->Read("Turn"), "Player 2") << "what is bought now, 2 pays";
  players[0]->Tap(Cancel);
  Wait(0.5f);
  EXPECT_EQ(top(), "") << "but 1 can close it";
  players[1]->gamepad().Plug();
  players[1]->Tap(Inventory);
  players[1]->gamepad().Unplug();
  Wait(0.5f);
  players[1]->gamepad().Plug();
  Wait(0.5f);
  players[1]->Tap(Cancel);
  EXPECT_EQ(top(), "") << "its gamepad only slept";

  Wait(6);  // or there would be nothing to lose
  players[1]->Tap(Inventory);
  EXPECT_FALSE(hud().MayClose()) << "whoever closes the game is asked over it";
  for (const char* answer : {"_LeaveWindow/No", "_PauseWindow/Continue"}) players[0]->Press(answer), Frames(3);
  players[1]->Tap(Cancel);
  EXPECT_EQ(top(), "") << "and then 2 has its own again";
  Wait(2);
  TQEvents::SendS2S_ExitLocation(players[1]->heroID(), {"level_map"});
  Wait(0.5f);
  EXPECT_EQ(players[0]->Read("Decides"), "Player 2 decides for all");
  ExpectToFit("decides");
}

TEST_F(Couch, QuestCanBePaidWithSecondPlayersItems) {
  auto players = PlayOnCouch(Yard(R"(
wood:
  quest npc_smith
    task "Gather wood": has item_wood 3
  talk npc_smith
    ask: Is that my firewood?
      answer if has item_wood 3: All of it.
        pay item_wood 3
      leave: Not yet.
)"),
                             2);
  Give(*players[1], "item_wood", 3);
  Wait(0.5f);
  players[1]->Talk("npc_smith");
  EXPECT_EQ(players[1]->Has("item_wood"), 0);
}

TEST_F(Couch, QuestPointerMovesToSurvivorWhenOtherHeroDies) {
  const std::string bare = Place(R"("rows": ["#####", "#@,,#", "#####"])", {}, "level_bare");
  auto players = PlayOnCouch(Yard(), 2);
  players[1]->Run({1, 0}, 1.5f);
  TQEvents::SendM2A_TaskSetPointer("exit");
  Wait(1);
  auto gap = [&] {  // from the living hero to the pointer, on the screen
    rt::Transform& pointer = UiDriver::Find("Pointer")->transform();
    const rt::Vec3 pixel = hud().heroCamera()->WorldToScreen(players[1]->position() + rt::kUp);
    const rt::Vec3 tip = pointer.localPosition();
    return (rt::Vec2{tip.x, tip.y} - *pointer.parent()->Get<rt::Rect>()->FromScreen({pixel.x, pixel.y})).Length();
  };
  const float before = gap();
  Kill(*players[0]);
  EXPECT_GT(std::abs(gap() - before), 40);
  EXPECT_EQ(players[0]->Read("Couch1/_DeadObject"), "Waits for a brazier");

  App::LoadLevel(bare);
  UntilShown();
  Kill(*players[0]);
  EXPECT_EQ(players[0]->Read("Couch1/_DeadObject"), "Waits for the way out");
  for (auto [place, words] :
       {std::pair{"level_citadel_keep", "Waits for dawn"}, {"level_survival_graveyard", "Waits out this wave"}}) {
    App::LoadLevel(place);
    UntilShown();
    Kill(*players[0]);
    EXPECT_EQ(players[0]->Read("Couch1/_DeadObject"), words);
  }
}

TEST_F(Couch, EachPlayerKeepsHisHeroWhenArenaIsRetried) {
  auto players = PlayOnCouch(Yard({}, "level_survival_trial"), 2);
  const std::string first = players[0]->heroID(), second = players[1]->heroID();
  hud().HeroDied_RestartLevel();
  EXPECT_EQ(game().localHeroCount(), 2);
  EXPECT_TRUE(game().GetLocalHeroIndex(first) == 0 && game().GetLocalHeroIndex(second) == 1);
}

TEST_F(Couch, NoteShowsKeysOfPlayerWhoReadsIt) {
  auto players = PlayOnCouch(Place(R"("rows": ["##############", "#,,,,,,,,,,,,#", "#,,,,,,,,,,,,#", "#,,,,,,,,,,,,#",
                                               "#,,,,,,,,,,,,#", "#@@,,,,,,,,n,#", "##############"],
      "legend": {"n": {"id": "note", "template": "Objects/lesson", "text": "lesson_keg", "key": "Action"}})"),
                             2);
  players[1]->WalkTo("note", 1.5f);
  EXPECT_EQ(players[0]->Read("Card/Keys"), "") << "a picture";
  EXPECT_TRUE(players[0]->Sees("Card/Keys/Key1/Icon") && !players[0]->Sees("Card/Others"));
  players[0]->WalkTo("note", 2.5f);
  EXPECT_EQ(players[0]->Read("Card/Keys"), "Space");
  EXPECT_TRUE(players[0]->Sees("Card/Others/Key1/Icon")) << "both read it";
  players[1]->gamepad().Unplug();
  Frames(3);
  EXPECT_FALSE(players[0]->Sees("Card/Others/Key1/Icon") || players[0]->Sees("Card/Others/Key1/Key"))
      << "nothing to press";
  players[1]->gamepad().Plug();
  players[1]->Run({0, 1}, 1.2f);
  EXPECT_FALSE(players[0]->Sees("Card/Others"));
  ASSERT_TRUE(MarginNote::shown());
  rt::Group* card = MarginNote::shown()->_Card->Get<rt::Group>();
  EXPECT_EQ(card->_Alpha, 1);
  rt::Rect& paper = card->rect();
  auto isBehindIt = [&] {
    const rt::Vec3 pixel = hud().heroCamera()->WorldToScreen(players[1]->position() + rt::kUp * 0.7f);
    return paper.area().Contains(paper.FromScreen({pixel.x, pixel.y}).value_or(rt::Vec2{-1e6f, 0}));
  };
  players[1]->Steer({-1, 0});
  players[1]->Until("the hero to be behind the note", isBehindIt, 5);
  players[1]->Rest();
  Wait(0.5f);
  EXPECT_LT(card->_Alpha, 0.5f);
}

TEST_F(Couch, NoteShowsButtonsOfEachKindOfGamepad) {
  if (kit::isLayeredSDL()) GTEST_SKIP() << "its virtual gamepads have no family";
  auto players = PlayOnCouch(Place(R"("rows": ["##########", "#,,,,,,,,#", "#@@,,,,,,#", "#,,,,,,n,#", "##########"],
      "legend": {"n": {"id": "note", "template": "Objects/lesson", "text": "lesson_keg", "key": "Action"}})"),
                             4, Hands::Gamepad);
  players[3]->gamepad().Unplug();
  kit::Gamepad shapes({.name = "Shapes", .vendor = 0x054c, .product = 0x09cc});
  shapes.Tap(SDL_CONTROLLER_BUTTON_A);
  for (int i = 0; i < 3; ++i) players[i]->WalkTo("note", 2);
  EXPECT_TRUE(players[0]->Sees("Card/Keys/Key1/Icon") && !players[0]->Sees("Card/Others"));
  players[0]->gamepad().Unplug();
  Frames(3);
  EXPECT_TRUE(players[0]->Sees("Card/Keys/Key1/Icon")) << "two others still read it";
  players[0]->gamepad().Plug();
  shapes.LeftStick({1, 0});
  Until(
      "the fourth player to read it", [&] { return players[0]->Sees("Card/Others/Key1/Icon"); }, 5);
  shapes.LeftStick({});
  const rt::Image* icon = UiDriver::Find("Card/Others/Key1/Icon")->Get<rt::Image>();
  EXPECT_EQ(icon->_Sprite->texture->path(), "ControllerMaps/Icons/cross");
  EXPECT_FALSE(players[0]->Sees("Card/Third"));
  ExpectToFit("note");
}

TEST_F(Couch, FullBackpackNoticeNamesItsPlayer) {
  auto players = PlayOnCouch(Yard(), 2);
  TQEvents::SendS2S_BackpackFull(players[1]->heroID());
  Wait(0.5f);
  EXPECT_EQ(players[0]->Read("Banner"), "Player 2's backpack is full.");
}

TEST_F(Couch, ListenerCanUseThingsRightAfterDialogue) {
  auto players = PlayOnCouch(Yard("chat:\n  mutter npc_smith: Fine weather.\n"), 2);
  players[1]->Approach("lever");
  players[0]->Use("npc_smith");
  players[0]->Press("_ButtonNext");
  Wait(0.1f);
  EXPECT_FALSE(paused());
  players[1]->Tap(Action);
  Wait(1);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_Interacted, "lever"), 1);
}

TEST_F(Couch, DialogueHidesPanelsItWouldOverlap) {
  auto players = PlayOnCouch(Yard("chat:\n  talk npc_smith\n    npc: Fine weather.\n"), 3);
  players[0]->Use("npc_smith");
  Wait(0.5f);
  EXPECT_TRUE(players[0]->Sees("Couch1") && !players[0]->Sees("Couch3"));
  players[0]->Listen();
  Wait(1);
  EXPECT_TRUE(players[0]->Sees("Couch3"));
}

TEST_F(Couch, SecondPlayerCanPlayWithMouse) {
  const std::string yard = Yard();
  Player& mouse = Launch(Hands::Mouse);
  Player& first = AddPlayer(machine(), Hands::Gamepad, 1);
  IInputActions* pad = GameInput::counchPlayerInputs()[0];
  pad->AddJoystic(GameInput::IMController::Create(rt::Devices::current().gamepads.connected().at(0)));
  App::StartCouch(0, {{0, pad}, {1, GameInput::counchPlayerKNMInput()}}, {}, yard);
  UntilShown();
  const std::string other = game().firstHeroID();
  mouse.Click(mouse.PlaceOf(other) + rt::kUp * 0.4f);
  mouse.Until(
      "a friendly kick", [&] { return machine().Heard(TQEventType::A2A_Social, other) > 0; }, 5);
  Wait(1);
  mouse.Tap(Inventory);
  Wait(0.5f);
  EXPECT_FALSE(UiDriver::Find("_WeaponSlot")->GetInChildren<ui::UIItem>()->draggable()) << "the last weapon stays";

  App::LoadMap();
  UntilShown();
  EXPECT_EQ(ui::UI::input(), pad) << "player 1 leads the way";
  first.gamepad().Unplug();
  Wait(0.2f);
  EXPECT_EQ(ui::UI::input(), GameInput::counchPlayerKNMInput());
  first.gamepad().Plug();
  Wait(0.2f);
  EXPECT_EQ(ui::UI::input(), pad);
}

TEST_F(Couch, HeroCanWalkPastDeadHeroInNarrowCorridor) {
  auto players = PlayOnCouch(Place(R"("rows": ["########", "#@@,,,,#", "########"])"), 2);
  const rt::Vec3 middle{7, 0, 3};
  players[0]->WalkTo(middle, 0.2f);
  Kill(*players[0]);
  players[1]->Until("a grave", [&] { return !players[1]->Nearest("hp_grave1").empty(); });
  players[1]->WalkTo(middle + rt::kRight * 5);
  players[1]->Attack(players[1]->Nearest("hp_grave1"));
}

TEST_F(Couch, ClickOnAnotherPlayersQuickSlotDoesNothing) {
  auto players = PlayOnCouch(Yard(), 2);
  for (Player* player : players) {
    player->usesPotions = false;
    Give(*player, "item_apple", 2);
    player->hero().SetQuickPanelItem(0, "item_apple");
    player->hero().SetHealth(10);
  }
  Frames(3);
  for (const char* slot : {"Couch1/QuickItem0", "Couch2/QuickItem0"}) {
    machine().ui().Press(slot);  // whose refusal is what we want
    Wait(1);
  }
  EXPECT_EQ(players[0]->Has("item_apple"), 1);
  EXPECT_EQ(players[1]->Has("item_apple"), 2);

  gameitem::Hero& hero = players[1]->hero();
  const auto skill = hero.GetSkill(gameitem::Hero::SkillType::RoundAttack);
  while (hero.level() < skill->heroLevel()) hero.AddExperience(hero.GetNextLevelExperience());
  ASSERT_TRUE(hero.UpgradeSkill(skill->skillType()) && hero.SetQuickSkill(skill->skillType(), 0));
  players[1]->Tap(Skill1);
  players[1]->Until("the skill to cool down", [&] { return skill->onCooldown(); });
  players[1]->Until(
      "the cooldown to end", [&] { return !skill->onCooldown(); }, 60);
  machine().ui().Press("Couch2/QuickSkill0");
  Wait(0.5f);
  EXPECT_FALSE(skill->onCooldown());
}

TEST_F(Couch, PromptShowsButtonOfPlayerBesideObject) {
  auto players = PlayOnCouch(Place(R"("rows": ["#########", "#@@,,,c,#", "#########"],
                                      "legend": {"c": {"id": "chest", "item": "inter_chest"}})"),
                             2);
  players[0]->Approach("chest");
  EXPECT_EQ(players[0]->Read("ActionSign"), "Space");
  players[0]->Run({-1, 0}, 0.7f);
  players[1]->Approach("chest");
  EXPECT_EQ(players[1]->Read("ActionSign"), "") << "a picture";
}

TEST_F(Couch, PanelFadesWhileHeroIsBehindIt) {
  std::string rows = "\"rows\": [\"########################\"", row = ", \"#,,,,,,,,,,,,,,,,,,,,,,#\"";
  for (int i = 0; i < 12; ++i) rows += i == 6 ? ", \"#,,,,,,,,,,@,,,,,,,,,,,#\"" : row;
  auto players = PlayOnCouch(Place(rows + ", \"########################\"]"), 2);
  auto alpha = [](std::string_view panel) { return UiDriver::Find(panel)->Get<rt::Group>()->_Alpha; };
  Wait(1);
  EXPECT_EQ(alpha("Couch1"), 1);
  players[1]->Run({1, -1}, 3);
  players[0]->Run({-1, 1}, 4);
  Wait(1);
  machine().Picture("corner");
  EXPECT_LT(alpha("Couch1"), 0.5f);
  EXPECT_EQ(alpha("Couch2"), 1);
}

TEST_F(Couch, NoteComesBackWhenAnotherPlayerHasReadHis) {
  auto players = PlayOnCouch(Place(R"("rows": ["##############", "#n,,,,,,,,,,m#", "#,,,,,@,,,,,,#", "##############"],
      "legend": {"n": {"id": "near", "template": "Objects/lesson", "text": "lesson_keg", "key": "Action"},
                 "m": {"id": "far", "template": "Objects/lesson", "text": "lesson_dig", "key": "Dig"}})"),
                             2);
  players[0]->WalkTo("near", 1.5f);
  const std::string note = players[0]->Read("Card");
  players[1]->WalkTo("far", 1.5f);
  EXPECT_NE(players[0]->Read("Card"), note);
  players[1]->Run({-1, 0}, 1);
  EXPECT_TRUE(players[0]->Sees("Card") && players[0]->Read("Card") == note);

  players[1]->WalkTo("far", 1.5f);
  EXPECT_NE(players[0]->Read("Card"), note);
  game::TQEvents::SendM2A_Activate("far", false);  // as a script hides a note that has done its work
  Frames(3);
  EXPECT_TRUE(players[0]->Sees("Card") && players[0]->Read("Card") == note);
}

}  // namespace hud_test
