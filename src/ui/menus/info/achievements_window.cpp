#include "ui/menus/info/achievements_window.h"

#include "data/localization.h"
#include "engine/resource_helper.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::Achievement) {
  RT_EDITOR(_Icon, _Locked, _Unlocked, _Progress);
}

RT_DESCRIBE_NESTED(rpg::ui::Achievement, Setup) {
  RT_EDITOR(_Name, _Description);
}

RT_DESCRIBE(rpg::ui::AchievementsWindow) {
  RT_EDITOR(_AchievementIDs, _GloamfenAchievementIDs, _AchievementsParent, _AchievementTemplate);
}

namespace rpg::ui {

void Achievement::Setup::Set(const std::string& id) const {
  _Name->SetText(Localization::GetUIText(id));
  _Description->SetText(Localization::GetUIText(id + "_desc"));
  for (const auto& label : {_Name, _Description}) label->object().SetActive(true);
}

void Achievement::Setup::Clear() const {
  for (const auto& label : {_Name, _Description}) {
    label->SetText({});
    label->object().SetActive(false);
  }
}

void Achievement::UpdateAchievement(const std::string& id, bool unlocked, float progress) {
  if (id.empty()) return;
  if (id != m_id || unlocked != m_unlocked) {
    m_id = id;
    m_unlocked = unlocked;
    _Icon->_Sprite =
        vald::engine::ResourceHelper::Load<rt::Sprite>("Icons/Achievements/" + id + (unlocked ? "_on" : "_off"));
    (unlocked ? _Unlocked : _Locked).Set(id);
    (unlocked ? _Locked : _Unlocked).Clear();
  }
  SetProgress(unlocked ? 100 : progress);
}

void Achievement::SetProgress(float progress) {
  _Progress->SetRange(0, 100);
  _Progress->SetValue(progress);
}

void AchievementsWindow::OnOpenWindow() {
  if (!App::social()) return;
  for (const auto* ids : {&_AchievementIDs, &_GloamfenAchievementIDs})
    for (const std::string& id : *ids) {
      const auto* record = App::social()->social().GetAchivement(id);
      if (!record) continue;
      rt::Ref<Achievement>& row = m_achievemens[id];
      if (!row) {
        row = rt::World::current().Copy(*_AchievementTemplate, _AchievementsParent.get());
        row->object().SetName(id);
        Localization::LocalizeUI(&row->object());
      }
      row->UpdateAchievement(id, record->achieved(), float(record->percentCompleted));
    }
  if (_AchievementsParent->childCount() > 0) UI::Select(&_AchievementsParent->child(0).object());
}

}  // namespace rpg::ui
