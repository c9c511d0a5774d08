#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace rt {

// The game has no films, so this plays nothing. It only tells those who wait for one that it is ready: in its first
// update, and in the one after each Prepare.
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
