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

// What a player plays with. Who has the mouse clicks to walk, fight and use, and takes the keys for all else; with the
// mouse alone there are its other buttons and what can be pressed on the screen.
enum class Hands { Keyboard, Mouse, Gamepad, MouseAlone };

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
  using Condition = std::function<bool()>;  // asked as this player's peer

  Player(PlayTest& test, Machine& machine, Hands hands, int heroIndex);

  // --- its habits
  bool fightsOnTheWay = true;        // whoever comes near while it walks
  bool drinks = true;                // when hurt, what heals and is in the quick panel
  bool blocks = false;               // while a creature beside it strikes
  bool casts = false;                // its first skill, at whoever it strikes, whenever that is ready
  unsigned overlooks = 4;            // one blow in so many
  bool alert = false;                // it sees every blow, and at once: for tests that aren't about the fight
  bool tapsTwice = false;            // now and then, when once would do
  std::string shunned;               // the loid of a creature from whose blows it runs
  bool sidesteps = false;            // instead of running: just out of the ring that marks a blow, and strikes on
  bool stands = false;               // it never steps out of a blow, whatever else it has been told
  std::function<void()> afterFight;  // what it does whenever it has won one
  std::vector<std::string> spared;   // item ids of creatures that it fights only when told to
  bool cutOff = false;               // its line has broken, so it need not see what the others see

  // --- reading
  Machine& machine() const { return m_machine; }
  decltype(auto) Do(auto action) const { return m_machine.Do(action); }
  bool playing() const;  // its hero stands in a location that has been shown
  std::string locationID() const;
  std::string heroID() const;
  rpg::gameitem::Hero& hero() const;  // in the model
  rt::Vec3 position() const;
  rt::Vec3 PlaceOf(std::string_view loid) const;       // gives up when the location has no such object
  std::string Nearest(std::string_view itemID) const;  // the loid of a living one whose item id begins so, or none
  int Has(std::string_view itemID) const;              // how many it carries; also a quest item of the party
  std::string Read(std::string_view path) const;       // the texts of a part of the screen; see UiDriver for paths
  bool Sees(std::string_view path) const;
  bool Alive(std::string_view loid) const;    // whether it is in the scene, active and not dead
  bool Strikes(std::string_view loid) const;  // whether this player has seen the creature start or make an attack
  float handsOff() const;                     // seconds since the player last pressed anything
  std::string LastPresses() const;            // the latest presses, each with the seconds since then
  bool CanReach(rt::Vec3 point, float within) const;      // without a long detour
  std::optional<rt::Vec2> PixelOf(rt::Vec3 point) const;  // nullopt outside the picture
  bool steers() const;                                    // whether the player holds a direction
  bool hasGamepad() const { return m_gamepad != nullptr; }

  // --- its fingers
  void Hold(rpg::ControlType control);
  void Release(rpg::ControlType control);
  void Tap(rpg::ControlType control);  // two frames pass
  void Steer(rt::Vec2 direction);      // x to the east, y to the north; until zero
  void Click(rt::Vec3 point);          // of the scene, with the mouse
  Gamepad& gamepad() { return *m_gamepad; }
  void ChangeSeats(Player& other);  // each goes on with the other's device and hero, whatever it is about to do

  // --- waiting
  void Wait(float seconds);
  void Until(std::string_view what, const Condition& done, float seconds = 30);
  [[noreturn]] void GiveUp(std::string_view what) const;

  // --- in a location
  void Run(rt::Vec2 direction, float seconds);       // blindly
  void WalkTo(rt::Vec3 point, float within = 0.4f);  // by the navigation mesh
  void WalkTo(std::string_view loid, float within = 1.2f);
  void Face(std::string_view loid);
  void Face(rt::Vec3 point);
  void PutDown(std::string_view loid);                       // what it carries, in front of that or into it
  void Attack(std::string_view loid, float seconds = 90);    // until it is dead or gone
  void Fight(float radius = 12);                             // until no creature that it can reach lives so near
  void Guard(std::string_view what, const Condition& done);  // stays, but for what its habits ask
  void PickUp(std::string_view loid);
  // That it can get at, and has room for. By default it wants everything.
  void PickUpAll(float radius = 6, const std::function<bool(std::string_view itemID)>& wants = {});
  void Approach(std::string_view loid);  // until its prompt shows
  // Until that has worked: it is used or in the hands, a talk has begun, a window is open or the scene changes.
  void Use(std::string_view loid);
  // To its end, with these answers in turn (from 1); the first when they run out.
  void Talk(std::string_view loid, std::vector<int> answers = {});
  void Listen(std::vector<int> answers = {});  // the same for a talk that is running, if one is
  // An exit or a door, past the windows it opens, until the next scene shows. Who follows it online agrees to leave.
  void GoThrough(std::string_view loid);

  void LeaveGame();  // whatever the screen shows, until the main menu

  // --- on the world map; online, only the master can
  bool onMap() const;
  // Until that location shows. It passes treasures by, and fights its way through an encounter to the "exit".
  void Travel(std::string_view locationID);
  bool TravelUntilStopped(std::string_view locationID);  // true: it stands at that marker; false: a road event
  void ChooseOnMap(std::string_view locationID);         // one press on its marker

  // --- on the screen. The mouse clicks; keyboard and gamepad move the selection there and submit.
  void Press(std::string_view path);
  void Select(std::string_view path);  // the mouse only points at it

  // --- standing orders, kept while others act, until its own next verb
  void Follow(Player& leader);      // and fight what comes near
  void Follow(std::string heroID);  // the same, as far as its own machine knows that hero
  void PressAtRandom(std::uint32_t seed, std::vector<rpg::ControlType> controls = {});  // none: those of the hero
  void Meddle(std::uint32_t seed);  // go to any thing or creature, press whatever comes to mind, rest, and so on
  void Rest();                      // lets go of everything

 private:
  friend class PlayTest;
  void SitDown();
  void StandUp();
  void OnFrame();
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
  bool Due();  // for the next of a few presses a second

  static bool IsStep(rpg::ControlType control);
  void LetGo();
  std::string AnyThing(std::mt19937& chance, float radius) const;  // to use, to pick up or to strike; or none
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
  int m_heroIndex;       // among the local ones
  rt::Vec2 m_strolling;  // by clicks
  std::unique_ptr<Gamepad> m_gamepad;
  std::vector<rpg::ControlType> m_held;
  rt::Vec2 m_stick;
  std::function<void()> m_order;
  std::vector<Player*> m_onlineFollowers;
  double m_lastPress = -1;                            // of the key that also submits, or of the mouse on something
  bool m_wentByClick = false;                         // since it was last steered
  int m_lastTouch = 0;                                // the frame
  std::deque<std::pair<int, std::string>> m_presses;  // the newest, with their frames

  struct Blow {
    float seen = 0;  // for so many seconds
    bool overlooked = false;
  };
  bool Expects(const Blow& blow) const;
  std::map<std::string, Blow> m_blows;                        // that are coming, by the creature's loid
  std::vector<std::pair<rt::Ref<AutoEffect>, Blow>> m_marks;  // of leaps and the like, which stay where they were made
  std::mt19937 m_attention;
  int m_frame = 0, m_lastPulse = 0, m_lastDrink = -1000;

  // Whether it gets on
  rt::Vec3 m_lastPlace;
  int m_stalledFrames = 0, m_sidestepFrames = 0, m_vainFrames = 0;
  float m_sidestep = 1;
};

}  // namespace kit
