#pragma once

#include "foundation/game_time.h"
#include "runtime/scene/world.h"
#include "shell/app.h"

// Every change of scene goes through the same states, behind a loading screen and with the time stopped:
//
//   Load... -> LoadCleanUpScene: loads the empty scene, and clears all that services remember of the old one
//           -> LoadScene -> MainMenu, Game (game_state.h), Map, NonGameScene ...
namespace App {

struct SceneParams {
  // In seconds
  static constexpr float MIN_LOADING_DURATION = 2, MIN_CHAPTER_LOADING_DURATION = 10, MIN_TIME_AFTER_CLEANUP = 2;
  // In seconds: after that a guest enters without the master, and can leave
  static constexpr double MAX_WAIT_FOR_MASTER = 60;

  std::string sceneName;
  State state{};  // the state that takes over when the scene is loaded
  double startLoadingTime = vald::GameTime::realTime();
  float minLoadingTime = MIN_LOADING_DURATION;
  bool isArrival = false;  // the party comes from elsewhere; set when the location is loaded

  double timeLeft() const { return startLoadingTime + minLoadingTime - vald::GameTime::realTime(); }
  bool hasWaitedForMaster() const { return vald::GameTime::realTime() > startLoadingTime + MAX_WAIT_FOR_MASTER; }
  bool minLoadingDurationElapsed() const { return timeLeft() < 0; }
  bool minCleanupLoadingDurationElapsed() const { return timeLeft() < MIN_TIME_AFTER_CLEANUP; }
};

// --- Asking for a change (scene_requests.cpp); the rest of them are in shell/app.h

void LoadCleanUpScene(SceneParams param);
void LoadCurrentLocation();  // loads the location that the game model is in; a new game begins with the intro
void ClearSceneGameObjects();

// Call it if a scene can't be loaded. Sends the party to the camp; if that fails, too, goes to the main menu and
// notifies the player.
void FallBack(std::string_view why);
void OnSceneReached();  // call it when a scene is shown: from now on, FallBack tries the camp again

void CreateLoading(std::string_view kind);  // replaces one of another kind
void DestroyLoading();
void LeaveEndlessLoading();  // call it in each frame: a guest who sees only loading screens goes to the main menu
// Online: shows the names of the players who aren't ready, once this player has been ready for a while.
void ShowWhoIsMissing(const SceneParams& sp);

// --- The states (scene_flow.cpp)

struct LoadCleanUpSceneParams {
  static constexpr int MIN_CLEANUP_FRAME_COUNT = 20;

  SceneParams param;
  int startFrame = 0;
};

void BindStates();
void RunOrFallBack(const SceneParams& sp, const std::function<void()>& step);  // calls FallBack if `step` throws

// The first enabled component of this class in the scene. Throws if there is none.
template <class T>
T& FindInScene() {
  std::vector<T*> all = rt::World::current().All<T>();
  std::erase_if(all, [](const T* found) { return !found->enabled(); });  // a disabled one would never become ready
  if (all.empty()) throw std::runtime_error("it has no " + T::StaticType().name);
  return *all.front();
}

}  // namespace App
