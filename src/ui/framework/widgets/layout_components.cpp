#include "ui/framework/widgets/layout_components.h"

#include "data/localization.h"
#include "input/touch/touch_providers.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/text.h"
#include "runtime/ui/video_player.h"

RT_DESCRIBE(rpg::ui::AutoLocalization) {}

RT_DESCRIBE(rpg::ui::VideoPlayerEvents) {
  RT_EDITOR(_OnPreparedCompleted);
}

RT_DESCRIBE(rpg::ui::GameTouchProvider) {
  RT_EDITOR(_LocalTouchProvider);
}

RT_DESCRIBE(rpg::ui::DebugTooltip) {
  RT_EDITOR(_Text);
}

RT_DESCRIBE(rpg::ui::DebugWindow) {}

namespace rpg::ui {

void AutoLocalization::OnCreate() {
  Localization::LocalizeUI(&object());
}

void VideoPlayerEvents::OnCreate() {
  if (auto* player = Get<rt::VideoPlayer>())
    player->onPrepareCompleted.Add(this, [this] { _OnPreparedCompleted.Invoke(); });
}

void DebugTooltip::SetText(std::string text) {
  if (_Text) _Text->SetText(std::move(text));
}

}  // namespace rpg::ui
