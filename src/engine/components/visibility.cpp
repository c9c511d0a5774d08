#include "engine/components/visibility.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(vald::engine::VisibleActions) {}

namespace vald::engine {

void VisibilityUpdater::Add(const rt::Ref<rt::Transform>& t, OnVisibleChanged onVisibleChanged) {
  if (t && onVisibleChanged) m_data.push_back({t, std::move(onVisibleChanged)});
}

void VisibilityUpdater::Remove(const rt::Ref<rt::Transform>& t) {
  for (Data& data : m_data)
    if (data.t == t) data.t = nullptr;
}

void VisibilityUpdater::Update() {
  std::erase_if(m_data, [](const Data& data) { return !data.t; });
  for (std::size_t i = 0; i < m_data.size(); ++i) {
    Data& data = m_data[i];
    if (!data.t || m_isVisible(*data.t) == data.visible) continue;
    data.visible = !data.visible;
    OnVisibleChanged action = data.action;  // a copy: the callback may move or erase the entry
    action(data.visible);
  }
}

}  // namespace vald::engine
