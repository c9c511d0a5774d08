#pragma once

#include <functional>
#include <string_view>

namespace rt {
class AudioClip;
class AudioGroup;
}  // namespace rt

namespace rpg {

// Plays music across changes of scene: a new track fades in while all others fade out. Times are seconds.
class MusicManager {
 public:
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
