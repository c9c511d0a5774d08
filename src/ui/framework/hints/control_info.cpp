#include "ui/framework/hints/control_info.h"

#include "engine/showing.h"
#include "runtime/scene/scene_object.h"
#include "ui/framework/hints/control_hint.h"

RT_DESCRIBE(rpg::ui::ControlInfo) {
  RT_EDITOR(_Type);
}

RT_DESCRIBE(rpg::ui::ControlInfoPanel) {}

namespace rpg::ui {

void ControlInfo::UpdateInfo() {
  ControlHint::UpdateAllHints(&object(), true);
}

// Runs once: on creation, or at the first use if the panel was hidden until then.
void ControlInfoPanel::Collect() {
  if (!m_infos.empty()) return;
  for (ControlInfo* info : object().GetAllInChildren<ControlInfo>()) {
    m_infos.emplace_back(info);
    info->UpdateInfo();
    info->object().SetActive(false);
  }
}

void ControlInfoPanel::UpdateInfos(const std::vector<ControlInfo::ControlType>& types) {
  Collect();
  for (const auto& info : std::exchange(m_currentInfos, {})) Show(info, false);
  for (ControlInfo::ControlType type : types) {
    auto found = std::ranges::find_if(m_infos, [&](const auto& info) { return info && info->_Type == type; });
    if (found == m_infos.end()) continue;
    (*found)->object().SetActive(true);
    (*found)->UpdateInfo();
    m_currentInfos.push_back(*found);
  }
  object().SetActive(!m_currentInfos.empty());
}

}  // namespace rpg::ui
