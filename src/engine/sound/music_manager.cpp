#include "engine/sound/music_manager.h"

#include <deque>

#include "engine/resource_helper.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/peer.h"

namespace rpg {

namespace {

struct Music {
  enum class State { None, FadeIn, Playing, FadeOut };

  rt::Ref<rt::AudioSource> audioSource;
  State state = State::FadeIn;
  float fadeTime = 0, fadeDuration = 0;
  bool atEndCalled = false;

  void FadeOut(float duration) {
    if (state == State::FadeOut) return;
    fadeDuration = duration;
    fadeTime = (1 - audioSource->_Volume) * duration;  // it goes on from where it is
    state = State::FadeOut;
  }

  // How far the fade is then: 0 to 1.
  float AdvanceFade(float dt) {
    fadeTime += dt;
    return fadeDuration > 0 ? std::clamp(fadeTime / fadeDuration, 0.0f, 1.0f) : 1;
  }
};

struct Manager {
  rt::Ref<rt::AudioGroup> audioGroup;
  std::deque<Music> playingMusics;  // from the oldest; they stay in place when the callback adds one
  std::deque<rt::Ref<rt::AudioSource>> musicPool;
  std::function<void()> atEnd;
  float atEndTime = 0;
};
rt::PerPeer<Manager> s;

Music GetCreateMusic() {
  if (!s->musicPool.empty()) {
    Music music{s->musicPool.front()};
    s->musicPool.pop_front();
    return music;
  }
  rt::World& world = rt::World::current();
  rt::SceneObject& object = world.Create(fmt::format("@music{}", s->playingMusics.size()));
  world.KeepAlive(object);
  auto& source = object.Add<rt::AudioSource>();
  source._Group = s->audioGroup;
  source._PlayOnCreate = false;
  source._Priority = 0;
  return {&source};
}

void Advance(Music& music, float dt) {
  using enum Music::State;
  rt::AudioSource& source = *music.audioSource;
  if (music.state == FadeIn) {
    source._Volume = music.AdvanceFade(dt);
    if (source._Volume == 1) music.state = Playing;
  } else if (music.state == FadeOut) {
    source._Volume = 1 - music.AdvanceFade(dt);
    if (source._Volume <= 0) music.state = None;
  } else {
    bool ending = !source._Loop && source._Clip && source._Clip->length() - source.playPosition() <= s->atEndTime;
    if (ending && !std::exchange(music.atEndCalled, true))
      if (auto atEnd = s->atEnd) atEnd();  // it may set another
    if (!source.playing()) music.state = None;
  }
}

}  // namespace

void MusicManager::Init(rt::AudioGroup* audioGroup) {
  s->audioGroup = audioGroup;
}

void MusicManager::Update(float dt) {
  auto& musics = s->playingMusics;
  for (auto i = std::ssize(musics) - 1; i >= 0; --i) {
    Music& music = musics[i];
    Advance(music, dt);
    if (music.state != Music::State::None) continue;
    music.audioSource->Stop();
    music.audioSource->_Clip = nullptr;
    s->musicPool.push_back(music.audioSource);
    musics.erase(musics.begin() + i);
  }
}

void MusicManager::PlayMusic(rt::AudioClip* clip, float fadeIn, float fadeOut, bool looped) {
  if (!clip) return;
  Music music = GetCreateMusic();
  music.fadeDuration = fadeIn;
  music.audioSource->_Clip = clip;
  music.audioSource->_Loop = looped;
  music.audioSource->_Volume = 0;
  music.audioSource->Play();
  FadeOutPlayingMusic(fadeOut);
  s->playingMusics.push_back(std::move(music));
}

void MusicManager::PlayMusic(std::string_view clipPath, float fadeIn, float fadeOut, bool looped) {
  PlayMusic(vald::engine::ResourceHelper::Load<rt::AudioClip>(clipPath), fadeIn, fadeOut, looped);
}

void MusicManager::FadeOutPlayingMusic(float fadeOut) {
  for (Music& music : s->playingMusics) music.FadeOut(fadeOut);
}

rt::AudioClip* MusicManager::GetLastStartedPlayingClip() {
  return s->playingMusics.empty() ? nullptr : s->playingMusics.back().audioSource->_Clip.get();
}

void MusicManager::SetAtEndCallback(std::function<void()> callback, float time) {
  s->atEnd = std::move(callback);
  s->atEndTime = time;
}

}  // namespace rpg
