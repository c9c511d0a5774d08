#include "runtime/scene/actions.h"

#include "runtime/core/log.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::Action) {
  type.field("target", &Action::target).field("method", &Action::method).field("argument", &Action::argument);
}

RT_DESCRIBE(rt::Actions) {
  type.field("list", &Actions::list);
}

namespace rt {

void Actions::Invoke() const {
  auto calls = list;  // a copy: a call may change the list
  for (const Action& action : calls) {
    Object* target = action.target.get();
    if (!target) continue;
    CatchAndLog(action.method, [&] {
      auto* object = dynamic_cast<SceneObject*>(target);
      bool known =
          object ? object->Send(action.method, action.argument) : rt::Invoke(*target, action.method, action.argument);
      if (!known) LogError("{} has no operation {} for this argument", target->type().name, action.method);
    });
  }
}

}  // namespace rt
