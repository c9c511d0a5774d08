#pragma once

#include "ui/framework/navigation_builder.h"

namespace rpg::ui {

// Whenever it appears, it links the children of its object and selects the first.
class UINavigation : public rt::Component {
  RT_CLASS(UINavigation, rt::Component)
 public:
  NavigationBuilder::NavigationMode _NavigationMode = NavigationBuilder::NavigationMode::Horizontal;

  void BuildNavigation();
  void OnEnable() override { BuildNavigation(); }
};

// Whenever it appears, it selects its object.
class UINavigationFocus : public rt::Component {
  RT_CLASS(UINavigationFocus, rt::Component)
 public:
  void Focus();
  void OnEnable() override { Focus(); }
};

}  // namespace rpg::ui
