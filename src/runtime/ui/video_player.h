#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace rt {

// A stand-in: the game has no videos, so this plays nothing. It only tells code that waits for one that it is ready: in
// its first update, and in the one after each Prepare.
class VideoPlayer : public Component {
  RT_CLASS(VideoPlayer, Component)
 public:
  Signal<> onPrepareCompleted;

  void Prepare() { m_preparing = true; }
  void OnUpdate() override;

 private:
  bool m_preparing = true;
};

}  // namespace rt
