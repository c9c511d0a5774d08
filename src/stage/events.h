#pragma once

#include "runtime/scene/actions.h"

namespace rpg {

// Two lists of calls that run together, so that a placed object can add to its template's without repeating them.
struct Events {
  RT_STRUCT(Events)
  rt::Actions _Prefab, _Instance;

  void Invoke() const {
    _Prefab.Invoke();
    _Instance.Invoke();
  }
};

}  // namespace rpg
