/*
 * Tasks with which a behavior tree works through lists of scene objects: one picks an element by a
 * mode, one runs its child for each element, and one asks whether a living object is left. They
 * take the list from a shared variable, and the first two hand the chosen object on through
 * another, where other tasks can read it. An element may have been destroyed since it was listed,
 * so being in the list doesn't mean being alive.
 */
#include "ai/generic/list_tasks.h"

#include "foundation/log.h"
#include "foundation/random.h"

using namespace rt::tree;

namespace vald::behaviortree::tasks {

namespace engine::helpers {

RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::SelectFromGameObjectList) {
  RT_EDITOR(_Mode, _GameObjects, _CurrentIndex, _SelectedGameObject, _SelectedIndex, _ReturnSelfIfFail);
}

int SelectFromGameObjectList::SelectIndex(int currentIndex, Mode mode, const Objects& gameObjects) {
  const int count = int(gameObjects.size());
  if (count == 0) return -1;
  // Must come after the test for an empty list, as std::clamp needs a lower bound that isn't above
  // the upper one.
  const int current = std::clamp(currentIndex, 0, count - 1);
  switch (mode) {
    case Mode::Next: return (current + 1) % count;
    // Adding `count` keeps the sum from going negative, where % would give a negative index: with
    // 4 elements, 0 becomes (0 + 3) % 4 = 3.
    case Mode::Previous: return (current + count - 1) % count;
    case Mode::ByIndex: return current;
    case Mode::Random: {
      // Starts at the current index so that the loop draws at least once; a list of one skips it
      // and returns its only index.
      int drawn = current;
      while (count > 1 && drawn == current) drawn = math::Random::Default.Next(count);
      return drawn;
    }
  }
  return -1;
}

Status SelectFromGameObjectList::OnUpdate() {
  int index = SelectIndex(*_CurrentIndex, Mode(*_Mode), *_GameObjects);
  rt::SceneObject* selected = index >= 0 ? (*_GameObjects)[index].get() : nullptr;
  // Null for an empty list, an unknown mode, or a chosen element that was destroyed. On failure
  // both results keep their former values.
  if (!selected) {
    if (!*_ReturnSelfIfFail) return Status::Failure;
    LOG::Warning("SelectFromGameObjectList: unable to select object, returning self. object=" + object().name());
    selected = &object();
    index = 0;
  }
  _SelectedGameObject = selected;
  _SelectedIndex = index;
  return Status::Success;
}

// Runs its child once for each element, whether the child succeeds or fails. Skips elements that are added meanwhile.
class ForEach_GameObject : public Decorator {
  RT_CLASS(ForEach_GameObject, Decorator)
 public:
  SharedObjects _GameObjects;
  SharedObject _CurrentGameObject;

  void OnStart() override {
    m_count = _GameObjects->size();
    m_index = 0;
  }

 private:
  bool MayRun() override {
    // The smaller size ends the loop in time if the list shrinks: started with 5 and cut to 3, it
    // stops at index 3. Grown to 8, it still stops at 5.
    if (m_index >= std::min(m_count, _GameObjects->size())) return false;
    _CurrentGameObject = (*_GameObjects)[m_index];
    return true;
  }
  void OnChildEnded(Status) override { ++m_index; }

  std::size_t m_count = 0, m_index = 0;
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::ForEach_GameObject) {
  RT_EDITOR(_GameObjects, _CurrentGameObject);
}

}  // namespace engine::helpers

namespace sharedvariable {

// Destroyed objects don't count.
class IsGameObjectListNotEmpty : public Conditional {
  RT_CLASS(IsGameObjectListNotEmpty, Conditional)
 public:
  SharedObjects _GameObjects;

  // The pointer from get() serves as the test, so an empty list and one of only destroyed objects
  // both fail.
  Status OnUpdate() override { return SuccessIf(std::ranges::any_of(*_GameObjects, &rt::Ref<rt::SceneObject>::get)); }
};
RT_DESCRIBE(vald::behaviortree::tasks::sharedvariable::IsGameObjectListNotEmpty) {
  RT_EDITOR(_GameObjects);
}

}  // namespace sharedvariable
}  // namespace vald::behaviortree::tasks
