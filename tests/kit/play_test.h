#pragma once

#include <list>

#include "kit/player.h"
#include "runtime/net/memory_network.h"
#include "shell/app.h"
#include "shell/game_starts.h"

namespace kit {

class MemoryRoom;

// A test in which scripted players play the real game. Any error line that it hasn't taken fails it.
//
//   TEST_F(Chest, StaysOpen) {
//     Player& player = Play(Place(R"("rows": ["#####", "#@.c#", "#####"],
//                                    "legend": {"c": {"id": "chest", "item": "inter_chest"}})"));
//     player.Use("chest");
//     LeaveAndReturn();
//     EXPECT_TRUE(App::game()->location()->GetBehavior<Interactable>("chest")->interacted());
//   }
//
// The test runs as the peer of the first machine, and reads the others through Machine::Do or Player::Do.
class PlayTest : public testing::Test {
 public:
  static constexpr std::string_view kPlace = "level_trial";
  static constexpr float kFrame = 1 / 30.0f;

  // --- time passes on all machines together
  void Frames(int count = 1);
  void Wait(float seconds);
  // Throws when the seconds are over, and takes a picture of the first machine.
  void Until(std::string_view what, const std::function<bool()>& done, float seconds = 30);
  void UntilShown();  // until the change of scene is over on every machine, and its loading screen has gone

  bool unevenFrames = false;  // frames take 1/30 to 1/12 s, as on a slow machine, and in the same sequence in every run

 protected:
  PlayTest();
  ~PlayTest() override;

  // --- content that only this test knows; before the game starts
  // A location from the members of a plan, without the braces, and a script. Unless it names a theme it has the signs
  // of "Themes/outdoors", but no scatter. Gives its id.
  std::string Place(std::string_view plan, std::string_view script = {}, std::string_view id = kPlace);
  void AddFile(std::string file, std::string bytes);
  void Prepare(std::function<void()> step);  // runs `step` on every machine, at every start, before all else

  // --- beginning behind the menus, in slot 0, and as far as the heroes can be played. No location: the slot's own.
  Player& Play(std::string_view locationID, Hands hands = Hands::Keyboard);
  // By default the first player has keyboard and mouse; the others have gamepads.
  std::vector<Player*> PlayOnCouch(std::string_view locationID, int players, Hands first = Hands::Keyboard);
  // Players of the first machine, for a couch game that the test itself starts.
  std::vector<App::CouchPlayer> TakeSeats(int most = 4);
  // Each player has a machine of his own; the first one is the master.
  std::vector<Player*> PlayOnline(std::string_view locationID, int players, Hands hands = Hands::Keyboard);
  // Adds a player to the running online game; returns while he still loads.
  Player& Join(Hands hands = Hands::Keyboard);
  void Rejoin(Player& player);  // the same for a player who has left, with the hero of his slot 0

  // --- beginning as a person does: in the main menu
  Player& Launch(Hands hands = Hands::Keyboard);                    // starts one more machine
  Player& AddPlayer(Machine& machine, Hands hands, int heroIndex);  // adds a couch player to a machine
  void Plug(Machine& machine);  // connects the machine to the network, so that its lobby finds a relay
  // Closes the game without a save of its own and starts it again, up to the main menu. Its players stay.
  void Restart(Machine& machine);
  void Close(Machine& machine);  // not for the first machine

  void LeaveAndReturn();  // through another location, as through a door; the master leads

  Machine& machine(int index = 0) { return *std::next(m_machines.begin(), index); }
  rt::net::MemoryNetwork& network();  // the network between the machines; its time passes with theirs
  // The connection of an online player's machine: delay, jitter and loss.
  rt::net::MemoryNetwork::Line& line(int index) { return *m_lines.at(std::size_t(index)); }
  // Returns the error lines so far, which then don't fail the test.
  std::vector<std::string> TakeErrors();

  std::function<void()> afterFrame;  // called after each frame of all machines
  CapturedLog log;
  std::uint32_t seed = 1;  // the random seed of the first machine; the others get the next numbers

 private:
  void Boot(Machine& machine);
  float Frame();  // returns the frame's length in seconds
  void Frame(float seconds);
  void UntilLoaded(const std::function<bool()>& done);
  void EnterRoom(Machine& machine);

  std::size_t m_frame = 0;
  std::vector<std::function<void()>> m_preparations;
  std::vector<std::string> m_places;
  std::unique_ptr<MemoryRoom> m_room;
  std::vector<std::shared_ptr<rt::net::MemoryNetwork::Line>> m_lines;
  std::list<Machine> m_machines;
  std::optional<rt::Peer::Scope> m_scope;
  std::list<Player> m_players;
};

}  // namespace kit
