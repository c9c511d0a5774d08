#include "ui/hud/notices/achievement_unlocked.h"

#include "data/localization.h"
#include "engine/resource_helper.h"
#include "runtime/render/texture.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"

RT_DESCRIBE(rpg::ui::AchievementUnlocked) {
  RT_EDITOR(_Icon, _Title);
  RT_CALL(Finish);
}

namespace rpg::ui {

void AchievementUnlocked::Init(std::string_view id) {
  if (id.empty()) return;
  _Icon->_Texture = nullptr;
  _Icon->_Sprite = vald::engine::ResourceHelper::Load<rt::Sprite>("Icons/Achievements/" + std::string(id) + "_on");
  if (_Title) _Title->SetText(Localization::GetUIText(id));
}

void AchievementUnlocked::Finish() {
  rt::Destroy(&object());
}

}  // namespace rpg::ui
