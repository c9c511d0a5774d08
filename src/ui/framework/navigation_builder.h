#pragma once

#include "runtime/ui/controls/control.h"

namespace rpg::ui {

// Links the controls below an object to each other, in the order of the scene tree. Skips windows inside that object.
//   NavigationBuilder::Create(slots).SetNavigationMode(Matrix, 7).BuildNavigation(true).SelectFirst();
class NavigationBuilder {
 public:
  enum class NavigationMode {
    Horizontal,
    Vertical,
    Matrix,  // the parameter is the number of columns; from the end of a row, right leads to the next row
    Manual,  // doesn't change the links
  };
  RT_NESTED_ENUM(NavigationMode, Horizontal, Vertical, Matrix, Manual)
  using Control = rt::Ref<rt::Control>;

  explicit NavigationBuilder(rt::Ref<rt::SceneObject> root = {}) : m_gameObject(std::move(root)) {}
  static NavigationBuilder Create(rt::Ref<rt::SceneObject> root) { return NavigationBuilder(std::move(root)); }

  NavigationBuilder& SetNavigationMode(NavigationMode mode, int param = 0);
  NavigationBuilder& SetIncludeNotActive(bool include);

  NavigationBuilder& BuildNavigation(bool recursive);
  // Only direct children; doesn't change the stored mode.
  NavigationBuilder& BuildNavigation(NavigationMode mode, int param);
  static void BuildNavigation(const rt::Ref<rt::SceneObject>& root, NavigationMode mode, bool selectFirst);
  // Collects the controls that are enabled, interactable, and have a link mode other than None.
  NavigationBuilder& FindElements(bool recursive);
  NavigationBuilder& CreateNavigation(NavigationMode mode, int param);

  NavigationBuilder& SelectFirst();
  std::vector<Control> selectables() const { return m_elements; }

  // Sets one link. The control's link mode doesn't change: an automatic one still finds its other neighbours itself.
  static void SetUp(const Control& control, const Control& neighbour);
  static void SetDown(const Control& control, const Control& neighbour);
  static void SetLeft(const Control& control, const Control& neighbour);
  static void SetRight(const Control& control, const Control& neighbour);

  // Links the neighbours of a control to each other, before it is deleted.
  static void FixNavigationOnDelete(const Control& control);
  // These hide the object, and link the neighbours of its controls to each other.
  static void Deactivate(const rt::Ref<rt::SceneObject>& root);
  static void Deactivate(const Control& control);

 private:
  void Collect(const rt::SceneObject& parent, bool recursive);

  rt::Ref<rt::SceneObject> m_gameObject;
  std::vector<Control> m_elements;
  NavigationMode m_navigationMode = NavigationMode::Vertical;
  int m_navigationParam = 0;
  bool m_includeNotActive = false;
};

}  // namespace rpg::ui
