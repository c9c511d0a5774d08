#pragma once

#include "ui/framework/navigation_builder.h"

namespace rpg::ui {

// Each time it is enabled, links the children of its object to each other and selects the first.
class UINavigation : public rt::Component {
  RT_CLASS(UINavigation, rt::Component)
 public:
  NavigationBuilder::NavigationMode _NavigationMode = NavigationBuilder::NavigationMode::Horizontal;

  void BuildNavigation();
  void OnEnable() override { BuildNavigation(); }
};

// Each time it is enabled, selects its object.
class UINavigationFocus : public rt::Component {
  RT_CLASS(UINavigationFocus, rt::Component)
 public:
  void Focus();
  void OnEnable() override { Focus(); }
};

}  // namespace rpg::ui
