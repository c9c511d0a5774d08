#pragma once

#include <map>
#include <string>
#include <vector>

#include "ui/framework/window.h"

namespace rt {
class Image;
class Slider;
class Text;
}  // namespace rt

namespace rpg::ui {

// A row of the list, UI/Menus/Achievement.
class Achievement : public rt::Component {
  RT_CLASS(Achievement, rt::Component)
 public:
  struct Setup {
    RT_STRUCT(Setup)
    rt::Ref<rt::Text> _Name, _Description;

    void Set(const std::string& id) const;
    void Clear() const;
  };

  rt::Ref<rt::Image> _Icon;
  Setup _Locked, _Unlocked;
  rt::Ref<rt::Slider> _Progress;

  const std::string& id() const { return m_id; }
  void UpdateAchievement(const std::string& id, bool unlocked, float progress);  // in percent
  void SetProgress(float progress);

 private:
  std::string m_id;
  bool m_unlocked = false;
};

// UI/Achievements, for platforms without a games service that shows them.
class AchievementsWindow : public Window {
  RT_CLASS(AchievementsWindow, Window)
 public:
  std::vector<std::string> _AchievementIDs, _GloamfenAchievementIDs;
  rt::Ref<rt::Transform> _AchievementsParent;
  rt::Ref<Achievement> _AchievementTemplate;

 private:
  void OnOpenWindow() override;

  std::map<std::string, rt::Ref<Achievement>> m_achievemens;
};

}  // namespace rpg::ui
