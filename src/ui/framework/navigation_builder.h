#pragma once

#include "runtime/ui/controls/control.h"

namespace rpg::ui {

// Links the controls below an object to each other, in the order of the tree. Those of a window inside it stay out.
//   NavigationBuilder::Create(slots).SetNavigationMode(Matrix, 7).BuildNavigation(true).SelectFirst();
class NavigationBuilder {
 public:
  enum class NavigationMode {
    Horizontal,
    Vertical,
    Matrix,  // its parameter is the number of columns; the end of a row leads on to the next
    Manual,  // the links stay as they are
  };
  RT_NESTED_ENUM(NavigationMode, Horizontal, Vertical, Matrix, Manual)
  using Control = rt::Ref<rt::Control>;

  explicit NavigationBuilder(rt::Ref<rt::SceneObject> root = {}) : m_gameObject(std::move(root)) {}
  static NavigationBuilder Create(rt::Ref<rt::SceneObject> root) { return NavigationBuilder(std::move(root)); }

  NavigationBuilder& SetNavigationMode(NavigationMode mode, int param = 0);
  NavigationBuilder& SetIncludeNotActive(bool include);

  NavigationBuilder& BuildNavigation(bool recursive);
  NavigationBuilder& BuildNavigation(NavigationMode mode, int param);  // the direct children; the stored mode stays
  static void BuildNavigation(const rt::Ref<rt::SceneObject>& root, NavigationMode mode, bool selectFirst);
  NavigationBuilder& FindElements(bool recursive);  // those that are enabled and interactable, and take links
  NavigationBuilder& CreateNavigation(NavigationMode mode, int param);

  NavigationBuilder& SelectFirst();
  std::vector<Control> selectables() const { return m_elements; }

  // One link. The control's mode stays: an automatic one still finds its other neighbours itself.
  static void SetUp(const Control& control, const Control& neighbour);
  static void SetDown(const Control& control, const Control& neighbour);
  static void SetLeft(const Control& control, const Control& neighbour);
  static void SetRight(const Control& control, const Control& neighbour);

  static void FixNavigationOnDelete(const Control& control);  // links its neighbours past it
  // These hide the object, and link past what was on it.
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
