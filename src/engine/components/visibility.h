#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace vald::engine {

// Beside a renderer: tells when the first camera sees it, and when the last has lost it.
class VisibleActions : public rt::Component {
  RT_CLASS(VisibleActions, rt::Component)
 public:
  rt::Signal<bool> onVisibleChanged;

  void OnBecameVisible() override { onVisibleChanged(true); }
  void OnBecameInvisible() override { onVisibleChanged(false); }
};

// Asks a test of its owner about every entry, and tells those whose answer has changed: rows that scroll into view.
// Entries start as invisible. Callbacks may add and remove entries.
class VisibilityUpdater {
 public:
  using IsVisible = std::function<bool(rt::Transform&)>;
  using OnVisibleChanged = std::function<void(bool)>;

  void Init(IsVisible isVisible) { m_isVisible = std::move(isVisible); }
  void Add(const rt::Ref<rt::Transform>& t, OnVisibleChanged onVisibleChanged);
  void Remove(const rt::Ref<rt::Transform>& t);  // all its entries
  void Clear() { m_data.clear(); }
  void Update();

 private:
  struct Data {
    rt::Ref<rt::Transform> t;  // none: removed or ended, and dropped at the next update
    OnVisibleChanged action;
    bool visible = false;
  };
  std::vector<Data> m_data;
  IsVisible m_isVisible;
};

}  // namespace vald::engine
