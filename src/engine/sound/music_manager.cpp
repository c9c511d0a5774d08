#include "engine/sound/music_manager.h"

#include <deque>

#include "engine/resource_helper.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/peer.h"

namespace rpg {

using Music = MusicManager::Music;

void Music::FadeIn(float duration) {
  if (state == State::FadeIn || state == State::Playing) return;
  if (state == State::None) {
    audioSource->_Volume = 0;
    audioSource->Play();
  }
  fadeDuration = duration;
  fadeTime = audioSource->_Volume * duration;
  state = State::FadeIn;
}

void Music::FadeOut(float duration) {
  if (state == State::FadeOut || state == State::None) return;
  fadeDuration = duration;
  fadeTime = (1 - audioSource->_Volume) * duration;
  state = State::FadeOut;
}

void Music::AdvanceFade(float dt) {
  if (state != State::FadeIn && state != State::FadeOut) return;
  fadeTime += dt;
  const float progress = fadeDuration > 0 ? std::clamp(fadeTime / fadeDuration, 0.0f, 1.0f) : 1;
  audioSource->_Volume = state == State::FadeIn ? progress : 1 - progress;
  if (progress == 1) state = state == State::FadeIn ? State::Playing : State::None;
}

namespace {

struct Manager {
  rt::Ref<rt::AudioGroup> audioGroup;
  std::deque<Music> playingMusics;  // oldest first; references stay valid when the callback adds a track
  std::deque<rt::Ref<rt::AudioSource>> musicPool;
  std::function<void()> atEnd;
  float atEndTime = 0;
};
rt::PerPeer<Manager> s_manager;

Music GetCreateMusic() {
  if (!s_manager->musicPool.empty()) {
    Music music{s_manager->musicPool.front()};
    s_manager->musicPool.pop_front();
    return music;
  }
  rt::World& world = rt::World::current();
  rt::SceneObject& object = world.Create(fmt::format("@music{}", s_manager->playingMusics.size()));
  world.KeepAlive(object);
  auto& source = object.Add<rt::AudioSource>();
  source._Group = s_manager->audioGroup;
  source._PlayOnActivation = false;
  source._Priority = 0;
  return {&source};
}

void Advance(Music& music, float dt) {
  if (music.state != Music::State::Playing) return music.AdvanceFade(dt);
  rt::AudioSource& source = *music.audioSource;
  bool ending = !source._Loop && source._Clip && source._Clip->length() - source.playPosition() <= s_manager->atEndTime;
  if (ending && !std::exchange(music.atEndCalled, true))
    if (auto atEnd = s_manager->atEnd) atEnd();  // a copy, since the callback may set another one
  if (!source.isPlaying()) music.state = Music::State::None;
}

}  // namespace

void MusicManager::Init(rt::AudioGroup* audioGroup) {
  s_manager->audioGroup = audioGroup;
}

void MusicManager::Update(float dt) {
  auto& musics = s_manager->playingMusics;
  for (auto i = std::ssize(musics) - 1; i >= 0; --i) {
    Music& music = musics[i];
    Advance(music, dt);
    if (music.state != Music::State::None) continue;
    music.audioSource->Stop();
    music.audioSource->_Clip = nullptr;
    s_manager->musicPool.push_back(music.audioSource);
    musics.erase(musics.begin() + i);
  }
}

void MusicManager::PlayMusic(rt::AudioClip* clip, float fadeIn, float fadeOut, bool looped) {
  if (!clip) return;
  Music music = GetCreateMusic();
  music.audioSource->_Clip = clip;
  music.audioSource->_Loop = looped;
  music.FadeIn(fadeIn);
  FadeOutPlayingMusic(fadeOut);
  s_manager->playingMusics.push_back(std::move(music));
}

void MusicManager::PlayMusic(std::string_view clipPath, float fadeIn, float fadeOut, bool looped) {
  PlayMusic(vald::engine::ResourceHelper::Load<rt::AudioClip>(clipPath), fadeIn, fadeOut, looped);
}

void MusicManager::FadeOutPlayingMusic(float fadeOut) {
  for (Music& music : s_manager->playingMusics) music.FadeOut(fadeOut);
}

rt::AudioClip* MusicManager::GetLastStartedPlayingClip() {
  return s_manager->playingMusics.empty() ? nullptr : s_manager->playingMusics.back().audioSource->_Clip.get();
}

void MusicManager::SetAtEndCallback(std::function<void()> callback, float time) {
  s_manager->atEnd = std::move(callback);
  s_manager->atEndTime = time;
}

}  // namespace rpg
