#pragma once

#include <algorithm>
#include <vector>

#include "runtime/scene/component.h"

namespace rt {

// Components in the order of their creation. Entries may be added and removed during ForEach.
class ComponentList {
 public:
  void Add(Component& component) {
    bool newest = m_entries.empty() || m_entries.back().order < component.m_creationOrder;
    auto at = newest ? m_entries.end() : FirstFrom(component.m_creationOrder);
    if (at == m_entries.end() || at->order != component.m_creationOrder)
      m_entries.insert(at, {component.m_creationOrder, &component});
    else if (!std::exchange(at->component, &component)) --m_gaps;
  }

  void Remove(const Component& component) {
    auto at = FirstFrom(component.m_creationOrder);
    if (at == m_entries.end() || at->component != &component) return;
    at->component = nullptr;
    if (++m_gaps * 2 <= m_entries.size()) return;
    std::erase_if(m_entries, [](const Entry& entry) { return !entry.component; });
    m_gaps = 0;
  }

  // Skips components that are created during the walk.
  template <class Visit>
  void ForEach(Visit visit) {
    if (m_entries.empty()) return;
    const std::uint32_t last = m_entries.back().order;
    for (std::size_t i = 0; i < m_entries.size() && m_entries[i].order <= last;) {
      auto [order, component] = m_entries[i];
      if (component) visit(*component);
      bool moved = i >= m_entries.size() || m_entries[i].order != order;
      i = moved ? std::size_t(FirstFrom(order + 1) - m_entries.begin()) : i + 1;
    }
  }

 private:
  struct Entry {
    std::uint32_t order;
    Component* component;  // null: a gap, so that removing moves nothing
  };
  std::vector<Entry>::iterator FirstFrom(std::uint32_t order) {
    return std::ranges::lower_bound(m_entries, order, {}, &Entry::order);
  }

  std::vector<Entry> m_entries;
  std::size_t m_gaps = 0;
};

}  // namespace rt
