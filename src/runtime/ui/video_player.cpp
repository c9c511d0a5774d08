#include "runtime/ui/video_player.h"

namespace rt {

RT_DESCRIBE(rt::VideoPlayer) {
  RT_CALL(Prepare);
}

void VideoPlayer::OnUpdate() {
  if (std::exchange(m_preparing, false)) onPrepareCompleted();
}

}  // namespace rt
