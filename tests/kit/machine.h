#pragma once

#include <deque>

#include "game/events/event.h"
#include "kit/kit.h"
#include "kit/ui_driver.h"

namespace kit {

// A computer with the whole game on it, started as the program starts it: a peer, a data folder that outlasts a
// restart, a keyboard and a mouse. Tests get theirs from PlayTest (play_test.h).
//
// Environment variables change how any test is played:
//   PICTURES=folder    draws, off the screen; Picture() writes there
//   PICTURES_EVERY=3   also writes a picture every three seconds of the game
//   SOUNDS=folder      records what the game plays, as <suite>.<test>.wav
//   FRAME_RATE=240     frames a second, in place of 30
//   WORN_STICKS=1      the players' gamepads have worn sticks (Player::WornStick)
class Machine {
 public:
  // `prepare` runs on the new peer at every start, before all else; `frame` runs one frame of all machines.
  Machine(std::string name, std::function<void()> prepare, std::function<void()> frame);
  ~Machine();

  void Start();  // ends the running game first, as if its window had been closed
  void End();
  void Kill();         // ends the game without notifying it, as in a crash
  void MoveToACopy();  // goes on with a copy of the data folder; the original stays as it is
  bool isRunning() const { return m_peer.has_value(); }
  void Frame(float seconds);
  int framesPerStep = 1;  // frames that it runs while players act once, 30 times a second: 8 for a screen of 240 Hz

  rt::Peer& peer() { return *m_peer; }
  // Runs something as this machine's peer.
  decltype(auto) Do(auto action) {
    rt::Peer::Scope scope(peer());
    return action();
  }

  Keyboard& keyboard() { return m_devices->keyboard; }
  Mouse& mouse() { return m_devices->mouse; }
  UiDriver& ui() { return m_devices->ui; }
  const std::string& name() const { return m_name; }
  const std::string& folder() const { return m_folder->path(); }
  double SavesInKB() const;

  // --- the events of its game, as the bus has delivered them since the scene was ready
  std::size_t eventCount() const { return m_eventCount; }
  auto EventsSince(std::size_t count) const {
    return std::ranges::subrange(m_events.end() - std::ptrdiff_t(std::min(m_eventCount - count, m_events.size())),
                                 m_events.end());
  }
  // The number of events of this type; with `receiver`, only those addressed to it; with `since`, only those after that
  // eventCount().
  int Heard(rpg::game::TQEventType type, std::string_view receiver = {}, std::size_t since = 0) const;
  // The last events, a line for each; with `thing`, only those that mention it.
  std::string LastEvents(std::size_t count, std::string_view thing = {}) const;

  void Picture(std::string_view name);    // writes "<PICTURES>/<test>_<name>.png"; does nothing without that setting
  std::string PictureOfFailure();         // always writes a picture, and returns its path
  bool drawsFailures = true;              // a picture takes seconds on a busy machine
  void OpenScreen();                      // for tests that read what is drawn
  void SetScreen(int width, int height);  // the size of the picture

 private:
  struct Devices {
    explicit Devices(std::function<void()> frame) : ui(std::move(frame)) {}
    Keyboard keyboard;
    Mouse mouse;
    UiDriver ui;
  };
  class Listener;
  class SoundFile;

  void Listen();
  std::string WritePicture(const std::string& folder, std::string_view name);

  std::string m_name;
  std::function<void()> m_prepare, m_frame;
  std::unique_ptr<TemporaryFolder> m_folder = std::make_unique<TemporaryFolder>();
  std::optional<rt::Peer> m_peer;
  std::optional<Devices> m_devices;
  std::shared_ptr<SoundFile> m_sounds;     // only with SOUNDS
  std::shared_ptr<Listener> m_listener;    // while a location or the map runs
  std::deque<rpg::game::IEvent> m_events;  // the newest ones
  std::size_t m_eventCount = 0;
  float m_sincePicture = 0;
  int m_pictures = 0;
};

double MemoryInMB();  // memory of the whole process

}  // namespace kit
