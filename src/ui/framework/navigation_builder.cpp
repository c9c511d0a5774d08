#include "ui/framework/navigation_builder.h"

#include "runtime/scene/scene_object.h"
#include "ui/framework/window.h"

namespace rpg::ui {

using rt::Links;

NavigationBuilder& NavigationBuilder::SetNavigationMode(NavigationMode mode, int param) {
  m_navigationMode = mode;
  m_navigationParam = param;
  return *this;
}

NavigationBuilder& NavigationBuilder::SetIncludeNotActive(bool include) {
  m_includeNotActive = include;
  return *this;
}

NavigationBuilder& NavigationBuilder::BuildNavigation(bool recursive) {
  return FindElements(recursive).CreateNavigation(m_navigationMode, m_navigationParam);
}

NavigationBuilder& NavigationBuilder::BuildNavigation(NavigationMode mode, int param) {
  return FindElements(false).CreateNavigation(mode, param);
}

void NavigationBuilder::BuildNavigation(const rt::Ref<rt::SceneObject>& root, NavigationMode mode, bool selectFirst) {
  NavigationBuilder builder(root);
  builder.SetNavigationMode(mode).BuildNavigation(true);
  if (selectFirst) builder.SelectFirst();
}

NavigationBuilder& NavigationBuilder::FindElements(bool recursive) {
  m_elements.clear();
  if (m_gameObject) Collect(*m_gameObject, recursive);
  return *this;
}

void NavigationBuilder::Collect(const rt::SceneObject& parent, bool recursive) {
  for (rt::Transform* place : parent.transform().children()) {
    const rt::SceneObject& child = place->object();
    if (!(child.activeSelf() || m_includeNotActive) || child.isDestroyed() || child.Get<Window>()) continue;
    auto* control = child.Get<rt::Control>();
    if (control && control->enabled() && control->interactable() && control->_Links.mode != Links::Mode::None)
      m_elements.emplace_back(control);
    if (recursive) Collect(child, true);
  }
}

NavigationBuilder& NavigationBuilder::CreateNavigation(NavigationMode mode, int param) {
  using enum NavigationMode;
  if (mode == Manual) return *this;
  std::erase(m_elements, nullptr);
  const int count = int(m_elements.size()), row = mode == Matrix ? param : 1;
  auto at = [&](int i) { return i >= 0 && i < count ? m_elements[std::size_t(i)] : Control(); };
  for (int i = 0; i < count; ++i) {
    Links& links = at(i)->_Links = {.mode = Links::Mode::Explicit};
    if (mode == Horizontal || mode == Matrix) links.left = at(i - 1), links.right = at(i + 1);
    if (mode == Vertical || mode == Matrix) links.up = at(i - row), links.down = at(i + row);
  }
  return *this;
}

NavigationBuilder& NavigationBuilder::SelectFirst() {
  auto first = std::ranges::find_if(m_elements, [](const Control& one) { return one && one->interactable(); });
  if (first != m_elements.end()) UI::Select(*first);
  return *this;
}

void NavigationBuilder::SetUp(const Control& control, const Control& neighbour) {
  if (control) control->_Links.up = neighbour;
}

void NavigationBuilder::SetDown(const Control& control, const Control& neighbour) {
  if (control) control->_Links.down = neighbour;
}

void NavigationBuilder::SetLeft(const Control& control, const Control& neighbour) {
  if (control) control->_Links.left = neighbour;
}

void NavigationBuilder::SetRight(const Control& control, const Control& neighbour) {
  if (control) control->_Links.right = neighbour;
}

void NavigationBuilder::FixNavigationOnDelete(const Control& control) {
  if (!control) return;
  const Links links = control->_Links;
  SetDown(links.up, links.down);
  SetUp(links.down, links.up);
  SetRight(links.left, links.right);
  SetLeft(links.right, links.left);
}

void NavigationBuilder::Deactivate(const rt::Ref<rt::SceneObject>& root) {
  if (!root) return;
  for (rt::Control* control : root->GetAllInChildren<rt::Control>(false)) FixNavigationOnDelete(control);
  root->SetActive(false);
}

void NavigationBuilder::Deactivate(const Control& control) {
  if (!control) return;
  control->object().SetActive(false);
  FixNavigationOnDelete(control);
}

}  // namespace rpg::ui
