#pragma once

#include "runtime/tree/task.h"

// Tasks for lists of scene objects.
namespace vald::behaviortree::tasks::engine::helpers {

class SelectFromGameObjectList : public rt::tree::Calculation {
  RT_CLASS(SelectFromGameObjectList, rt::tree::Calculation)
 public:
  enum class Mode { Next, Previous, Random, ByIndex };
  RT_NESTED_ENUM(Mode, Next, Previous, Random, ByIndex)

  rt::tree::SharedInt _Mode;
  rt::tree::SharedObjects _GameObjects;
  rt::tree::SharedInt _CurrentIndex;  // input only; the result is _SelectedIndex
  rt::tree::SharedObject _SelectedGameObject;
  rt::tree::SharedInt _SelectedIndex;
  rt::tree::SharedBool _ReturnSelfIfFail;

  // Clamps `currentIndex` to the list first. Next and Previous wrap around; Random picks a different index if there is
  // one. Returns -1 for an empty list or an unknown mode.
  static int SelectIndex(int currentIndex, Mode mode, const rt::tree::Objects& gameObjects);

  rt::tree::Status OnUpdate() override;
};

}  // namespace vald::behaviortree::tasks::engine::helpers
