#pragma once

#include "kit/kit.h"
#include "shell/app.h"

namespace kit {

// A test of the whole game, started as the program starts it, and as often as the test likes on one data folder.
class ApplicationTest : public testing::Test {
 protected:
  // Ends the game that is running, and goes as far as the main menu. `before` runs on the new peer, before all else.
  void Launch(const std::function<void()>& before = {});
  void Boot(const std::function<void()>& before = {});  // only runs the start-up: no frame of the game
  void End();

  static void Step(int frames = 1, float seconds = 0.1f);
  static void RunUntil(const std::function<bool()>& done);  // throws after a minute of game time
  static void RunUntilShown();  // until the change of scene is over, and its loading screen has gone
  static const std::string& scene();

  CapturedLog log;
  TemporaryFolder folder;

 private:
  std::optional<rt::Peer> m_peer;
  std::optional<rt::Peer::Scope> m_scope;
};

}  // namespace kit
