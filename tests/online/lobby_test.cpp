// The way through the real lobby.

#include <regex>

#include "foundation/record_json.h"
#include "kit/window_check.h"
#include "net/listed_game.h"
#include "online_test.h"
#include "runtime/scene/world.h"
#include "runtime/ui/text.h"
#include "shell/build_settings.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/menus/main_menu.h"

namespace online_test {

class Lobby : public OnlineTest {
 protected:
  Player& Arrive(Hands hands = Hands::Mouse, bool named = true) {
    Player& player = Launch(hands);
    Plug(player.machine());
    if (named) player.Do([this] { App::server().SetPlayerName(fmt::format("Guest {}", ++m_guests)); });
    EnterLobby(player);
    return player;
  }

  static void Look(Player& player, std::string_view name) {
    player.Wait(0.3f);
    player.machine().Picture(name);
  }

  // A room of somebody who has no game yet.
  static void OpenRoom(Player& owner, std::string_view name, std::string_view password = {}) {
    owner.Do([&] { App::server().CreateGame(name, password, {}, false, 7, false, {}, {}); });
    owner.Wait(0.3f);
  }

  static ui::MainMenu& menu() { return *rt::World::current().All<ui::MainMenu>().at(0); }
  static std::vector<std::string> Rooms() {
    std::vector<std::string> names;
    for (rt::Transform* entry : menu()._Coop._GameSlots->children())
      names.push_back(entry->object().GetInChildren<rt::Text>()->text());
    return names;
  }

 private:
  int m_guests = 0;
};

TEST_F(Lobby, PlayerCreatesPasswordRoomAndThreeJoin) {
  Player& ann = Arrive(Hands::Mouse, false);
  Look(ann, "empty");
  for (const char* button : {"_ButtonCreateCoopGame", "_CoopSelectSaveWindow/New", "Done", "Next"}) ann.Press(button);
  Type(ann, "CreateGame/_GameName", "Ann's errand");
  Type(ann, "CreateGame/_Password", "quill");
  Look(ann, "create");
  ann.Press("_ButtonCreateGame");
  Type(ann, "_InputField", "Ann");
  Look(ann, "name");
  ann.Press("EnterName/_ButtonSubmit");
  UntilPlaying(ann);
  EXPECT_EQ(App::settings().playerName, "Ann");

  Party party{&ann};
  for (Hands hands : {Hands::Mouse, Hands::Keyboard, Hands::Mouse}) {
    Player& guest = *party.emplace_back(&Arrive(hands));
    guest.Until("the room in the list", [&] { return guest.Sees("Room/_PasswordLocked"); });
    EXPECT_EQ(guest.Read("Room/_OwnerName") + " " + guest.Read("Room/_Players"),
              fmt::format("Ann {}/4", party.size() - 1));
    EXPECT_EQ("v" + guest.Read("Room/_GameVersion"), guest.Do([] { return menu()._GameVersion->text(); }));
    Look(guest, "list");
    for (std::string_view password : {"thorn", "quill"}) {
      guest.Press("_Coop/Room");
      Type(guest, "EnterPassword/_Password", password);
      Look(guest, "password");
      guest.Press("EnterPassword/_ButtonSubmit");
      if (password == "quill") break;
      Look(guest, "refused");
      EXPECT_EQ(guest.Read("_ErrorWindow/_Text"), "That is not the password.");
      guest.Press("_ErrorWindow/Ok");
    }
    guest.Press("_SelectHeroWindow/New");
    guest.Press("Done");
    UntilPlaying(guest);
  }
  ExpectAllAlike(party);
  EXPECT_EQ(party[3]->Do([] { return App::coop()->GetMasterPlayer()->name; }), "Ann");
  party[2]->Do(&App::LoadMainMenu);
  party[2]->Until("the main menu", &App::isInMainMenu);
  party[2]->Press("_ButtonCoop");
  party[2]->Until("the same lobby", [&] { return party[2]->Sees("Room/_PasswordLocked"); });
  Look(*party[3], "together");
}

TEST_F(Lobby, SelectionMovesOnWhenSelectedRoomCloses) {
  Player &ann = Arrive(Hands::Keyboard), &bob = Arrive(), &cy = Arrive();
  OpenRoom(bob, "Older");
  Until("one room in the list", [] { return Rooms().size() == 1; });
  OpenRoom(cy, "Mushrooms at sunrise");
  Until("two rooms in the list", [] { return Rooms().size() == 2; });
  EXPECT_EQ(Rooms().back(), "Older");
  EXPECT_EQ(kit::LayoutFaults(menu().object()), std::vector<std::string>());
  Look(ann, "two");

  rt::Transform& list = *menu()._Coop._GameSlots;
  ui::UI::DoSelect(&list.child(1).object());
  Frames(3);
  bob.Press("_ButtonSingle");
  Until("one room in the list again", [] { return Rooms().size() == 1; });
  EXPECT_EQ(ui::UI::selectedGameObject(), &list.child(0).object());

  // What changes in a room shows in its row, and takes the selection from nobody.
  rt::SceneObject* create = kit::UiDriver::Find("_ButtonCreateCoopGame");
  ui::UI::DoSelect(create);
  Player& dan = Arrive();
  dan.Until("the room in the list", [] { return !App::server().GetGameList().empty(); });
  dan.Do([] { App::server().JoinGame(App::server().GetGameList()[0]->gameID(), "", {}, {}); });
  ann.Until(
      "a second player", [&] { return ann.Read("Room/_Players") == "2/4"; }, 5);
  EXPECT_EQ(ui::UI::selectedGameObject(), create);
}

TEST_F(Lobby, PlayerWhoCancelsOrLosesHostReturnsToRoomList) {
  Player &ann = Arrive(), &bob = Arrive();
  OpenRoom(bob, "Silent");
  for (const char* button : {"_Coop/Room", "_SelectHeroWindow/New", "Done"}) ann.Press(button);
  Wait(1);
  EXPECT_TRUE(App::coop() && App::server().inGame());
  ann.Tap(ControlType::Cancel);
  Look(ann, "connecting");
  ann.Press("Connecting/Cancel");
  Wait(1);
  EXPECT_TRUE(!App::coop() && App::server().lanMode() && App::server().connected() && !menu().topWindow());
  EXPECT_EQ(Rooms(), std::vector<std::string>{"Silent"});

  for (const char* button : {"_Coop/Room", "_SelectHeroWindow/New", "Done"}) ann.Press(button);
  Wait(1);
  EXPECT_TRUE(App::coop() && App::server().inGame());
  bob.Press("_ButtonSingle");
  ann.Until("the message window", [&] { return ann.Sees("_ErrorWindow/Ok"); });
  EXPECT_TRUE(ann.Read("_ErrorWindow/_Text").starts_with("Your host has left"));
  EXPECT_TRUE(!App::coop() && App::server().connected() && Rooms().empty());
}

TEST_F(Lobby, GuestWhomHostNeverAdmitsSeesErrorMessage) {
  Player &ann = Arrive(), &bob = Arrive();
  OpenRoom(bob, "Unfriendly");
  for (const char* button : {"_Coop/Room", "_SelectHeroWindow/New", "Done"}) ann.Press(button);
  afterFrame = [&] {
    if (bob.Do([] { return App::server().relay().otherPlayerCount(); }) == 0) return;
    ByteStreamBuffer refusal(100);
    refusal.WriteByte(std::uint8_t(CoopEvents::HeroInUse));
    refusal.WriteObject({});
    bob.Do([&] { App::server().relay().RaiseEvent(1, refusal.data(), rt::net::Group::Others); });
  };
  ann.Until("the message window", [&] { return ann.Sees("_ErrorWindow/Ok"); });
  EXPECT_TRUE(ann.Read("_ErrorWindow/_Text").starts_with("Your host has left"));
  EXPECT_TRUE(!App::coop() && App::server().connected());
  TakeErrors();
}

TEST_F(Lobby, GuestIsToldWhenHostLeavesBeforeJoin) {
  Player &ann = Arrive(Hands::Mouse, false), &bob = Arrive();
  for (const char* password : {"quill", ""}) {
    OpenRoom(bob, "Brief", password);
    ann.Press("_Coop/Room");
    bob.Press("_ButtonSingle");
    ann.Until("the room to disappear from the list", [] { return App::server().GetGameList().empty(); });
    if (*password) {
      Type(ann, "EnterPassword/_Password", password);
      ann.Press("EnterPassword/_ButtonSubmit");
    } else {
      for (const char* button : {"_SelectHeroWindow/New", "Done"}) ann.Press(button);
      Type(ann, "_InputField", "Ann");
      ann.Press("EnterName/_ButtonSubmit");
    }
    ann.Wait(0.5f);
    EXPECT_TRUE(ann.Read("_ErrorWindow/_Text").starts_with("Your host has left")) << password;
    ann.Press("_ErrorWindow/Ok");
    ann.Wait(0.5f);
    EXPECT_FALSE(menu().topWindow()) << password;
    if (*password) EnterLobby(bob);
  }
}

TEST_F(Lobby, PlayerReturnsToSinglePlayerIfIdleOrDisconnected) {
  Player& ann = Arrive();
  auto pass = [&](int seconds) {
    while (seconds-- > 0) machine().Frame(1);
  };
  pass(100);
  OpenRoom(Arrive(), "Late");  // from now on there are two minutes more
  Until("the room in the list", [] { return Rooms().size() == 1; });
  pass(115);
  EXPECT_EQ(menu().gameMode(), game::GameMode::Coop);
  pass(10);
  EXPECT_TRUE(menu().gameMode() == game::GameMode::Single && App::server().offlineMode());
  EXPECT_EQ(ann.Read("_DisconnectedWindow/_Text"),
            "For two minutes you have neither joined nor opened a game, so you have left the lobby.");
  ann.Press("_DisconnectedWindow/Ok");

  ann.Press("_ButtonCoop");
  ann.Press("_ButtonCreateCoopGame");
  line(0).cut = true;
  Until("the message window", [] { return menu().topWindow() == menu()._DisconnectedWindow.get(); });
  Look(ann, "lost");
  EXPECT_EQ(ann.Read("_DisconnectedWindow/_Text"), "The connection to the server has been lost.");
  EXPECT_TRUE(menu().gameMode() == game::GameMode::Single && !ann.Sees("_CoopSelectSaveWindow/Veil"));

  // Where nobody answers, each press tries again, and the other service can be chosen.
  ann.Press("_DisconnectedWindow/Ok");
  for (int press = 0; press < 3; ++press) {
    ann.Press("_ButtonCoop");
    Until("the message about the failed connection",
          [] { return menu().topWindow() == menu()._DisconnectedWindow.get(); });
    EXPECT_EQ(ann.Read("_DisconnectedWindow/_Text"), "127.0.0.1 doesn't answer. Has your friend opened the lobby?");
    ann.Press("_DisconnectedWindow/Ok");
  }
  EXPECT_TRUE(ann.Sees("_NoInternet"));
  line(0).cut = false;
  BuildSettings::Set("relayApplicationID", "another");
  ann.Press("_ButtonCoop");
  Until("the message about the refused connection",
        [] { return menu().topWindow() == menu()._DisconnectedWindow.get(); });
  const std::string otherVersion = "The other end has another version of the game. Both need the same one.";
  EXPECT_EQ(ann.Read("_DisconnectedWindow/_Text"), otherVersion);
  EXPECT_EQ(ann.Read("_NoInternet"), otherVersion);
  EXPECT_TRUE(menu()._GameVersion->text().ends_with(fmt::format(".{}", rt::net::kProtocolVersion)))
      << "games that refuse each other show different versions";
  ann.Press("_DisconnectedWindow/Ok");
  ann.Press("Service/Online");
  Frames(2);
  EXPECT_TRUE(ann.Sees("_NoRelay"));
}

// People hand on their saves.
TEST_F(Lobby, TwoCopiesOfOneHeroCanPlayTogether) {
  Player& ann = Arrive();
  for (const char* button : {"_ButtonCreateCoopGame", "_CoopSelectSaveWindow/New", "Done", "Next"}) ann.Press(button);
  Type(ann, "CreateGame/_GameName", "Twins");
  ann.Press("_ButtonCreateGame");
  UntilPlaying(ann);
  const std::string save = vald::ToJSON(ann.hero());

  Player& bob = Launch(Hands::Mouse);
  bob.Do([&] {
    App::SaveHero(vald::FromJSON<gameitem::Hero>(save).get(), App::CreateSaveProvider(0).get(), false);
    App::LoadMainMenu();
  });
  Wait(2);
  Plug(bob.machine());
  bob.Do([] { App::server().SetPlayerName("Bob"); });
  EnterLobby(bob);
  bob.Until("the room in the list", [&] { return bob.Sees("_Coop/Room"); });
  bob.Press("_Coop/Room");
  bob.Press("_SelectHeroWindow/Slot0");
  UntilPlaying(bob);
  Look(bob, "twin");
  const std::string own = bob.heroID();
  EXPECT_NE(own, ann.heroID());
  bob.Do(&App::SaveCoop);
  bob.Do(&App::LoadMainMenu);
  Wait(1);
  EXPECT_EQ(bob.Do([] { return App::LoadHeroFromSave(0)->instanceID(); }), own);
}

TEST_F(Lobby, MenuRestoresHeroFromBeforeOnlineSession) {
  Party party = PlayOnline(Yard(), 2, Hands::Gamepad);
  Player &host = *party[0], &guest = *party[1];
  auto goHome = [&](Player& player) {
    player.Do([] {
      App::SaveGame();
      App::LoadMainMenu();
    });
    player.Until("the main menu", [&] { return player.Sees("_Single/New"); });
  };
  auto takeBack = [&](Player& player) {  // to the newest copy
    player.Press("TakeBack");
    Look(player, "times");
    player.Press("_SelectCopyWindow/Copy0");
    Look(player, "take_back");
    player.Press("_TakeBackWindow/Yes");
    player.Until("the main menu", [&] { return player.Sees("_Single/New") && !player.Sees("_TakeBackWindow/Yes"); });
    return player.Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_apple"); });
  };
  for (Player* player : party) Give(*player, "item_apple", 5);
  goHome(guest);
  Rejoin(guest);
  UntilPlaying(guest);
  guest.Do([&] { guest.hero().TakeFromBackpack(gameitem::Hero::BackpackType::Backpack, "item_apple", 2); });
  goHome(guest);
  EXPECT_EQ(takeBack(guest), 5);
  EXPECT_EQ(takeBack(guest), 3);

  goHome(host);
  EXPECT_EQ(takeBack(host), 0);
  EXPECT_EQ(takeBack(host), 5);
}

TEST_F(Lobby, ListsRegionsOrReportsMissingRelay) {
  Player& ann = Launch(Hands::Mouse);
  Plug(machine());
  ann.Press("_ButtonCoop");
  Look(ann, "no_relay");
  EXPECT_TRUE(ann.Sees("_NoRelay") && !ann.Sees("_ButtonCreateCoopGame") && !menu().topWindow());

  BuildSettings::Set("relay eu", "127.0.0.1");
  ann.Press("_ButtonCoop");
  ann.Until("the list of rooms", [&] { return ann.Sees("_ButtonCreateCoopGame"); });
  EXPECT_TRUE(std::regex_match(ann.Read("_DropdownCoopRegions"), std::regex(R"(EU \[(?!500)\d+ms\])")));
  ann.Press("_DropdownCoopRegions");
  Look(ann, "regions");
  EXPECT_TRUE(std::regex_match(ann.Read("_DropdownCoopRegions/Options"), std::regex(R"(Auto EU \[(?!500)\d+ms\])")));
}

}  // namespace online_test
