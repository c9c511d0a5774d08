#pragma once

#include "foundation/collections.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rpg {

// An object pool, for the rows and slots of windows. Free objects are kept inactive under "@Pools/<name>", and are
// destroyed with that scene; all are destroyed with the pool.
template <std::derived_from<rt::Component> T>
class ObjectsPool {
 public:
  using CreatePoolObject = std::function<T*()>;

  ObjectsPool(std::string poolName, int initialPoolSize, CreatePoolObject createDelegate)
      : m_createDelegate(std::move(createDelegate)) {
    static rt::PerPeer<rt::Ref<rt::Transform>> poolsRoot;
    rt::World& world = rt::World::current();
    if (!*poolsRoot) *poolsRoot = &world.Create("@Pools").transform();
    m_root = &world.Create(std::move(poolName), poolsRoot->get()).transform();
    for (int i = 0; i < initialPoolSize; ++i) m_pool.push_back(CreateObject());
    m_used.reserve(m_pool.size());
  }
  ObjectsPool(const ObjectsPool&) = delete;
  ObjectsPool& operator=(const ObjectsPool&) = delete;
  ~ObjectsPool() {
    for (auto* list : {&m_pool, &m_used})
      for (rt::Ref<T>& each : *list)
        if (each) rt::Destroy(&each->object());
  }

  // Returns a free object, or a new one. It is still inactive and under the pool: the caller places and shows it.
  T& GetObject() {
    while (!m_pool.empty() && !m_pool.back()) m_pool.pop_back();
    if (m_pool.empty()) m_pool.push_back(CreateObject());
    m_used.push_back(std::move(m_pool.back()));
    m_pool.pop_back();
    return *m_used.back();
  }

  // Ignores objects that it hasn't handed out.
  void RecycleObject(const rt::Ref<T>& obj) {
    if (obj) RecycleByIndex(int(std::ranges::find(m_used, obj) - m_used.begin()));
  }
  void RecycleAll() {
    for (std::size_t count = m_used.size(); count > 0; --count) RecycleByIndex(0);
  }

 private:
  rt::Ref<T> CreateObject() {
    rt::Ref<T> made = m_createDelegate();
    Return(*made);
    return made;
  }

  void RecycleByIndex(int index) {
    if (index >= std::ssize(m_used)) return;
    rt::Ref<T> used = m_used[index];
    vald::utils::Array::UnstableRemoveAt(m_used, index);  // first, since its callbacks may recycle the same object
    if (!used) return;
    T& component = *used;
    Return(component);
    component.transform().SetLocalScale(rt::kOne);
    m_pool.push_back(used);
  }

  void Return(T& component) {
    component.object().SetActive(false);
    component.transform().SetParent(m_root.get());
  }

  std::vector<rt::Ref<T>> m_pool, m_used;
  CreatePoolObject m_createDelegate;
  rt::Ref<rt::Transform> m_root;
};

}  // namespace rpg
