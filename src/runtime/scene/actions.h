#pragma once

#include "runtime/core/type.h"

namespace rt {

// A call set in content: an operation from an object's class description, with a constant argument or none.
struct Action {
  RT_STRUCT(Action)
  Ref<Object> target;
  std::string method;
  Value argument;
};

// A list of calls set in templates and scenes, run in order: what a button, a trigger or an animation end does.
//   "_OnOpen": [{"target": "./Lamp", "method": "SetActive", "argument": true}]
class Actions {
  RT_STRUCT(Actions)
 public:
  std::vector<Action> list;

  bool empty() const { return list.empty(); }
  void Invoke() const;  // a call that fails is logged, and the next one runs
};

}  // namespace rt
