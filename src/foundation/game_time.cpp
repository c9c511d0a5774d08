/*
 * Sums the frames into two clocks for each peer, one scaled and one not. Update must run once a
 * frame, since each call adds the current frame's step again; the getters just read what it
 * stored.
 */
#include "foundation/game_time.h"

#include "runtime/core/clock.h"
#include "runtime/core/peer.h"

namespace vald {

namespace {

struct Clocks {
  double gameTime = 0, realTime = 0;
  float gameDeltaTime = 0, realDeltaTime = 0;
};
rt::PerPeer<Clocks> s_clocks;

}  // namespace

double GameTime::gameTime() {
  return s_clocks->gameTime;
}

float GameTime::gameDeltaTime() {
  return s_clocks->gameDeltaTime;
}

double GameTime::realTime() {
  return s_clocks->realTime;
}

float GameTime::realDeltaTime() {
  return s_clocks->realDeltaTime;
}

void GameTime::Update(bool) {
  const rt::Clock& frame = rt::Clock::current();
  Clocks& clocks = *s_clocks;
  // Uses the limited step, as physics does: after a long frame the whole game slows down alike.
  clocks.gameDeltaTime = frame.step();
  clocks.gameTime += clocks.gameDeltaTime;
  clocks.realDeltaTime = frame.unscaledDelta;
  // Adds the stored float delta, so the total grows by just what realDeltaTime reports this frame.
  clocks.realTime += clocks.realDeltaTime;
}

void WaitTimer::Reset(double time) {
  m_waitForTime = GameTime::gameTime() + time;
  m_fired = false;
}

WaitTimer::operator bool() {
  if (m_fired || waiting()) return false;
  m_fired = true;
  return true;
}

}  // namespace vald
