#pragma once

#include "runtime/scene/component.h"

namespace vald::engine {

// Runs the coroutines of code that has no component. They end with its object.
class CoroutinerInstance : public rt::Component {
  RT_CLASS(CoroutinerInstance, rt::Component)
 public:
  rt::RoutineHandle DestroyWhenComplete(rt::Routine routine);
};

// Runs coroutines for code that has no component. They outlive changes of scene. All of them run on one shared scene
// object, or each on one of its own.
class Coroutiner {
 public:
  static bool keepInstance();  // whether new coroutines run on the shared object; false at first
  static void SetKeepInstance(bool keep);

  // on the shared object or on one of its own: see keepInstance
  static rt::RoutineHandle StartCoroutine(rt::Routine routine);
  static rt::RoutineHandle StartCoroutineKeepInctance(rt::Routine routine);
  static rt::RoutineHandle StartCoroutineNewInctance(rt::Routine routine);
  static CoroutinerInstance& CreateInstance();

  static void RunInFrames(std::function<void()> action, int inFrames);    // 0: in the call; 1: at this frame's end
  static void RunInSeconds(std::function<void()> action, float seconds);  // scaled time
};

}  // namespace vald::engine
