#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// An entry of the panel: something that the player can do, with its key hints below it.
class ControlInfo : public rt::Component {
  RT_CLASS(ControlInfo, rt::Component)
 public:
  // clang-format off
  enum class ControlType {
    Apply, Close, Use, Drop, Equip, Unequip, Info, MoveToChestBackpack, Buy, Upgrade, Sell, SellAll, SelectLocation,
    ScrollMap, ChangeCharacter, Pause, ApplyToClose, Sort,
    QuickSlots = 100, QuickSkills, ChangeTab,
  };
  // clang-format on
  RT_NESTED_ENUM(ControlType, Apply, Close, Use, Drop, Equip, Unequip, Info, MoveToChestBackpack, Buy, Upgrade, Sell,
                 SellAll, SelectLocation, ScrollMap, ChangeCharacter, Pause, ApplyToClose, Sort, QuickSlots,
                 QuickSkills, ChangeTab)

  ControlType _Type = ControlType::Apply;

  void UpdateInfo();
};

// A screen's bar of key hints. It shows the entries that the open window lists, and hides when there are none.
class ControlInfoPanel : public rt::Component {
  RT_CLASS(ControlInfoPanel, rt::Component)
 public:
  void UpdateInfos(const std::vector<ControlInfo::ControlType>& types);  // skips types for which the panel has no entry

  void OnCreate() override { Collect(); }

 private:
  void Collect();

  std::vector<rt::Ref<ControlInfo>> m_infos, m_currentInfos;
};

}  // namespace rpg::ui
