#pragma once

#include "runtime/core/log.h"
#include "runtime/core/object.h"

namespace rt {

// What code runs when a control reports, in the order of adding. A handler ends with its owner; it may add and remove
// handlers and destroy the control.
template <class... Args>
class Handlers {
 public:
  void Add(Object* owner, std::function<void(Args...)> handler) { m_all.emplace_back(owner, std::move(handler)); }
  void Remove(const Object* owner) {
    std::erase_if(m_all, [&](const Entry& entry) { return !entry.first || entry.first == owner; });
  }
  void Clear() { m_all.clear(); }

  void operator()(Args... arguments) const {
    for (const Entry& entry : std::vector(m_all))
      if (entry.first) Guarded("handler of a control", [&] { entry.second(arguments...); });
  }

 private:
  using Entry = std::pair<Ref<Object>, std::function<void(Args...)>>;
  std::vector<Entry> m_all;
};

}  // namespace rt
