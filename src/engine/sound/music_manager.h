#pragma once

#include <functional>
#include <string_view>

#include "runtime/core/object.h"

namespace rt {
class AudioClip;
class AudioGroup;
class AudioSource;
}  // namespace rt

namespace rpg {

// Plays music across changes of scene: a new track fades in while all others fade out. Times are seconds.
class MusicManager {
 public:
  // One track. A fade that turns round goes on from the volume that it has reached.
  struct Music {
    enum class State { None, FadeIn, Playing, FadeOut };

    rt::Ref<rt::AudioSource> audioSource;
    State state = State::None;
    float fadeTime = 0, fadeDuration = 0;
    bool atEndCalled = false;

    void FadeIn(float duration);  // starts it, if it is silent
    void FadeOut(float duration);
    void AdvanceFade(float dt);
  };

  static void Init(rt::AudioGroup* audioGroup);
  static void Update(float dt);  // at the end of every frame, with the real step

  // Nothing happens without a clip.
  static void PlayMusic(rt::AudioClip* clip, float fadeIn, float fadeOut, bool looped);
  static void PlayMusic(std::string_view clipPath, float fadeIn, float fadeOut, bool looped);
  static void FadeOutPlayingMusic(float fadeOut);
  static rt::AudioClip* GetLastStartedPlayingClip();

  // Called once for each track that doesn't loop, when so much of it is left. It may start the next.
  static void SetAtEndCallback(std::function<void()> callback, float time);
};

}  // namespace rpg
