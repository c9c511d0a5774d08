#pragma once

#include "foundation/game_time.h"
#include "runtime/scene/world.h"
#include "shell/app.h"

// Every change of scene takes one road, behind a loading screen and with the time stopped:
//
//   Load... -> LoadCleanUpScene: the empty scene, and all that the services keep of the old one is forgotten
//           -> LoadScene -> MainMenu, Game (game_state.h), Map, NonGameScene ...
namespace App {

struct SceneParams {
  static constexpr float MIN_LOADING_DURATION = 2, MIN_CHAPTER_LOADING_DURATION = 10, MIN_TIME_AFTER_CLEANUP = 2;
  static constexpr double MAX_WAIT_FOR_MASTER = 60;  // then a guest sees the place all the same, and can leave it

  std::string sceneName;
  State state{};  // that takes over when the scene is there
  double startLoadingTime = vald::GameTime::realTime();
  float minLoadingTime = MIN_LOADING_DURATION;
  bool arrives = false;  // the party was elsewhere before; set when the location is loaded

  double timeLeft() const { return startLoadingTime + minLoadingTime - vald::GameTime::realTime(); }
  bool hasWaitedForMaster() const { return vald::GameTime::realTime() > startLoadingTime + MAX_WAIT_FOR_MASTER; }
  bool minLoadingDurationElapsed() const { return timeLeft() < 0; }
  bool minCleanupLoadingDurationElapsed() const { return timeLeft() < MIN_TIME_AFTER_CLEANUP; }
};

// --- Asking for a change (scene_requests.cpp); the rest of them are in shell/app.h

void LoadCleanUpScene(SceneParams param);
void LoadCurrentLocation();  // where the game model is; a new game begins with the intro
void ClearSceneGameObjects();

// For a scene that can't be had: to the camp, and when that fails too, to the main menu, with a word to the player.
void FallBack(std::string_view why);
void OnSceneReached();  // it shows, and the camp gets another chance

void CreateLoading(std::string_view kind);  // in place of one of another kind
void DestroyLoading();
bool loadingShown();
void TellWhoIsMissing(const SceneParams& sp);  // online, to who has been ready for a while

// --- The states (scene_flow.cpp)

struct LoadCleanUpSceneParams {
  static constexpr int MIN_CLEANUP_FRAME_COUNT = 20;

  SceneParams param;
  int startFrame = 0;
};

void BindStates();
void OrFallBack(const SceneParams& sp, const std::function<void()>& step);  // when the step throws

// The first of its class. Throws when there is none.
template <class T>
T& InScene() {
  std::vector<T*> all = rt::World::current().All<T>();
  std::erase_if(all, [](const T* found) { return !found->enabled(); });  // it would be waited for without end
  if (all.empty()) throw std::runtime_error("it has no " + T::StaticType().name);
  return *all.front();
}

}  // namespace App
