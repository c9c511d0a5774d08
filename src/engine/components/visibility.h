#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace vald::engine {

// On the object of a renderer: signals when the first camera sees it, and when the last one no longer does.
class VisibleActions : public rt::Component {
  RT_CLASS(VisibleActions, rt::Component)
 public:
  rt::Signal<bool> onVisibleChanged;

  void OnBecameVisible() override { onVisibleChanged(true); }
  void OnBecameInvisible() override { onVisibleChanged(false); }
};

// Tests every entry with a function of its owner, and notifies those whose visibility has changed: for rows that scroll
// into view. Entries start as invisible. Callbacks may add and remove entries.
class VisibilityUpdater {
 public:
  using IsVisible = std::function<bool(rt::Transform&)>;
  using OnVisibleChanged = std::function<void(bool)>;

  void Init(IsVisible isVisible) { m_isVisible = std::move(isVisible); }
  void Add(const rt::Ref<rt::Transform>& t, OnVisibleChanged onVisibleChanged);
  void Remove(const rt::Ref<rt::Transform>& t);  // removes all entries of this transform
  void Clear() { m_data.clear(); }
  void Update();

 private:
  struct Data {
    rt::Ref<rt::Transform> t;  // null: removed or destroyed, and erased at the next update
    OnVisibleChanged action;
    bool visible = false;
  };
  std::vector<Data> m_data;
  IsVisible m_isVisible;
};

}  // namespace vald::engine
