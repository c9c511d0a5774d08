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
  // One track. When a fade is reversed, it continues from the volume that it has reached.
  struct Music {
    enum class State { None, FadeIn, Playing, FadeOut };

    rt::Ref<rt::AudioSource> audioSource;
    State state = State::None;
    float fadeTime = 0, fadeDuration = 0;
    bool atEndCalled = false;

    void FadeIn(float duration);  // starts the track, if it is silent
    void FadeOut(float duration);
    void AdvanceFade(float dt);
  };

  static void Init(rt::AudioGroup* audioGroup);
  static void Update(float dt);  // at the end of every frame, with the unscaled step

  // PlayMusic does nothing without a clip.
  static void PlayMusic(rt::AudioClip* clip, float fadeIn, float fadeOut, bool looped);
  static void PlayMusic(std::string_view clipPath, float fadeIn, float fadeOut, bool looped);
  static void FadeOutPlayingMusic(float fadeOut);
  static rt::AudioClip* GetLastStartedPlayingClip();

  // `callback` is called once for each track that doesn't loop, when `time` seconds of it are left. It may start the
  // next track.
  static void SetAtEndCallback(std::function<void()> callback, float time);
};

}  // namespace rpg
