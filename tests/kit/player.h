#pragma once

#include "input/control_type.h"
#include "kit/machine.h"

class AutoEffect;
namespace rpg {
class IController;
}
namespace rpg::gameitem {
class Hero;
}

namespace rpg::location {
class LocationObject;
}

namespace kit {

class PlayTest;

// What a player plays with. With Mouse, he clicks to walk, fight and use, and uses the keys for everything else. With
// MouseAlone, he has only the mouse's other buttons and what can be pressed on the screen.
enum class Hands { Keyboard, Mouse, Gamepad, MouseAlone };
// For INSTANTIATE_TEST_SUITE_P
inline std::string NameOfHands(const testing::TestParamInfo<Hands>& row) {
  constexpr const char* kNames[] = {"Keyboard", "Mouse", "Gamepad", "MouseAlone"};
  return kNames[int(row.param)];
}

// The scripted player. It may read anything, but acts only as a person can: through the events of its devices, with the
// bindings that the game comes with. Tests get theirs from PlayTest (play_test.h).
//
// Its eyes are a person's, too: it fights nobody who is out of the picture, sees a blow coming only after 0.3 s, and
// overlooks some.
//
// Time passes in its verbs, for everybody. One that doesn't come to its end throws: where the player stands, what it
// wanted, what the screen shows, the last events, and where to find a picture.
class Player {
 public:
  using Condition = std::function<bool()>;  // is evaluated on this player's peer

  Player(PlayTest& test, Machine& machine, Hands hands, int heroIndex);

  // --- its habits
  bool fightsOnTheWay = true;  // attacks creatures that come near while it walks
  bool usesPotions = true;     // when it is hurt, uses a healing item from the quick panel
  bool blocks = false;         // raises the shield while a creature beside it attacks
  bool usesSkill = false;      // uses its first skill, whenever that is ready, on the creature that it attacks
  unsigned overlooks = 4;      // misses one of so many attacks of creatures
  bool alert = false;          // notices every attack, and at once: for tests that aren't about the fight
  bool tapsTwice = false;      // now and then presses twice where once would do
  std::string avoided;         // the loid of a creature from whose attacks it runs away
  // Doesn't run away from an attack, but only steps out of the ring that marks it, and goes on fighting.
  bool sidesteps = false;
  bool hasWornStick = std::getenv("WORN_STICKS");  // see machine.h
  bool stands = false;                             // never steps out of an attack, whatever the other habits say
  std::function<void()> afterFight;                // called after each fight that it has won
  std::vector<std::string> spared;                 // item ids of creatures that it attacks only when told to
  bool cutOff = false;                             // its connection is broken, so it needn't see what the others see

  // --- reading
  Machine& machine() const { return m_machine; }
  decltype(auto) Do(auto action) const { return m_machine.Do(action); }
  bool isPlaying() const;  // its hero stands in a location that has been shown
  std::string locationID() const;
  std::string heroID() const;
  rpg::gameitem::Hero& hero() const;  // its hero in the game model
  rt::Vec3 position() const;
  rt::Vec3 PlaceOf(std::string_view loid) const;  // throws when the location has no such object
  // The loid of the nearest living object whose item id begins like this; empty if there is none.
  std::string Nearest(std::string_view itemID) const;
  int Has(std::string_view itemID) const;  // how many of this item the hero carries, or the party has as a quest item
  std::string Read(std::string_view path) const;  // the texts of a part of the screen; see UiDriver for paths
  bool Sees(std::string_view path) const;
  bool Alive(std::string_view loid) const;        // whether it is in the scene, active and not dead
  bool IsAttacking(std::string_view loid) const;  // whether this player has seen the creature start or make an attack
  float handsOff() const;                         // seconds since the player last pressed anything
  std::string LastPresses() const;                // the latest presses, each with the seconds since then
  bool CanReach(rt::Vec3 point, float within) const;      // whether there is a path without a long detour
  std::optional<rt::Vec2> PixelOf(rt::Vec3 point) const;  // nullopt outside the picture
  bool steers() const;                                    // whether the player holds a direction
  bool hasGamepad() const { return m_gamepad != nullptr; }

  // --- its fingers
  void Hold(rpg::ControlType control);
  void Release(rpg::ControlType control);
  void Tap(rpg::ControlType control);  // takes two frames
  void Steer(rt::Vec2 direction);  // x to the east, y to the north; holds the direction until it is called with zero
  void Click(rt::Vec3 point);      // clicks on a point of the scene
  Gamepad& gamepad() { return *m_gamepad; }
  void SwapDevices(Player& other);  // the two swap their devices and heroes, in the middle of whatever they do

  // --- waiting
  void Wait(float seconds);
  void Until(std::string_view what, const Condition& done, float seconds = 30);
  [[noreturn]] void GiveUp(std::string_view what) const;

  // --- in a location
  void Run(rt::Vec2 direction, float seconds);       // doesn't look where it runs
  void WalkTo(rt::Vec3 point, float within = 0.4f);  // along a path on the navigation mesh
  void WalkTo(std::string_view loid, float within = 1.2f);
  void Face(std::string_view loid);
  void Face(rt::Vec3 point);
  void PutDown(std::string_view loid);                     // puts what it carries in front of the object, or into it
  void Attack(std::string_view loid, float seconds = 90);  // until the creature is dead or gone
  void Fight(float radius = 12);  // until no creature is left within the radius that it can reach
  void Guard(std::string_view what, const Condition& done);  // stays where it is, and only does what its habits ask for
  void PickUp(std::string_view loid);
  // Picks up the drops that it can reach and has room for; without `wants`, all of them.
  void PickUpAll(float radius = 6, const std::function<bool(std::string_view itemID)>& wants = {});
  void Approach(std::string_view loid);  // until the object's prompt shows
  // Tries until it has an effect: the object is used or in the hero's hands, a dialogue has begun, a window is open or
  // the scene changes.
  void Use(std::string_view loid);
  // Goes through a dialogue to its end. Chooses these answers in turn, counted from 1; after the last one, always the
  // first answer.
  void Talk(std::string_view loid, std::vector<int> answers = {});
  void Listen(std::vector<int> answers = {});  // the same for a dialogue that is running already, if there is one
  // Leaves through an exit or a door, and answers the windows that it opens, until the next scene shows. Its online
  // followers agree to leave.
  void GoThrough(std::string_view loid);

  void LeaveGame();  // goes to the main menu, whatever the screen shows

  // --- on the world map; online, only the master can
  bool onMap() const;
  // Travels until that location shows. It passes treasures by, and fights its way through an encounter to the "exit".
  void Travel(std::string_view locationID);
  // True: the figure stands at the marker; false: a road event has stopped it.
  bool TravelUntilStopped(std::string_view locationID);
  void ChooseOnMap(std::string_view locationID);  // presses the location's marker once

  // --- on the screen. The mouse clicks; keyboard and gamepad move the selection there and submit.
  void Press(std::string_view path);
  void Select(std::string_view path);  // with a mouse, only points at the control

  // --- standing orders, kept while others act, until its own next verb
  void Follow(Player& leader);      // follows the leader's hero, and attacks what comes near
  void Follow(std::string heroID);  // the same, as far as its own machine knows where that hero is
  void PressAtRandom(std::uint32_t seed, std::vector<rpg::ControlType> controls = {});  // empty: all controls of a hero
  void ActAtRandom(std::uint32_t seed);  // goes to any objects and creatures, presses anything, rests, and so on
  void Rest();                           // releases all keys and buttons

 private:
  friend class PlayTest;
  void SitDown();
  void StandUp();
  void OnFrame();
  rt::Vec2 WornStick();
  void WatchForBlows();
  std::shared_ptr<rpg::IController> PresentGamepad(int number);

  // One frame's worth of a verb
  void StepTo(rt::Vec3 goal);
  void StepAgainst(std::string_view loid);
  bool Defend(float radius);  // false when nobody is there
  bool Dodge();               // false when no blow is coming
  bool LeaveTheLanes();
  void Flee(rt::Vec3 danger, float room);
  bool DrinkWhenHurt();  // true: it has pressed for a potion
  void Pulse(rpg::ControlType control);
  bool Due();  // whether it is time for the next press, at a few presses a second

  static bool IsStep(rpg::ControlType control);
  void LetGo();
  // Something near to use, to pick up or to attack; or empty.
  std::string AnyThing(std::mt19937& chance, float radius) const;
  void AgreeToLeave(std::string_view loid);
  void Strive(std::string_view what, const Condition& done, const std::function<void()>& step, float seconds);
  std::string NearestFoe(float radius) const;
  std::string NearestOf(const std::function<bool(const rpg::location::LocationObject&)>& wanted, float radius) const;
  bool Faces(rt::Vec2 direction) const;
  void ClickGround(rt::Vec3 goal);  // clicks beside the goal if something else there would take the click
  rt::Vec3 InSight(rt::Vec3 goal) const;
  bool TakesClicks(rt::Vec2 pixel) const;
  void Stroll(rt::Vec2 direction);
  rt::Control* Await(std::string_view path);
  void RestHands();
  void WithMouse(std::string_view path, testing::AssertionResult (UiDriver::*action)(std::string_view));
  void Touch(rpg::ControlType control, bool down);
  void TouchByMouse(rpg::ControlType control, bool down);
  bool clicks() const { return m_hands == Hands::Mouse || m_hands == Hands::MouseAlone; }

  PlayTest& m_test;
  Machine& m_machine;
  Hands m_hands;
  int m_heroIndex;       // index among the local heroes
  rt::Vec2 m_strolling;  // the direction in which it walks by clicks
  std::unique_ptr<Gamepad> m_gamepad;
  std::vector<rpg::ControlType> m_held;
  rt::Vec2 m_stick, m_stickBefore;  // now, and in the last frame
  std::function<void()> m_order;
  std::vector<Player*> m_onlineFollowers;
  double m_lastPress = -1;     // time of the last press of the key that also submits, or of a click on something
  bool m_wentByClick = false;  // whether it has clicked to walk since it was last steered
  int m_lastTouch = 0;         // frame of the last press
  std::deque<std::pair<int, std::string>> m_presses;  // the newest ones, with their frames

  struct Blow {
    float seen = 0;  // seconds for which it has seen the attack coming
    bool overlooked = false;
  };
  bool Expects(const Blow& blow) const;
  std::map<std::string, Blow> m_blows;  // the attacks that are coming, by the creature's loid
  // Attacks whose mark stays where they were made, such as leaps.
  std::vector<std::pair<rt::Ref<AutoEffect>, Blow>> m_marks;
  std::mt19937 m_attention;
  int m_frame = 0, m_lastPulse = 0, m_lastDrink = -1000;

  // For noticing that it doesn't get on
  rt::Vec3 m_lastPlace;
  int m_stalledFrames = 0, m_sidestepFrames = 0, m_vainFrames = 0;
  int m_sidesteps = 0;  // around m_obstacle
  rt::Vec3 m_obstacle;
  float m_sidestep = 1;
};

}  // namespace kit
