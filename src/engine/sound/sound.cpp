#include "engine/sound/sound.h"

#include <cmath>

#include "engine/effects/auto_effect.h"
#include "engine/sound/auto_sound.h"
#include "foundation/log.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rpg {

namespace {

struct SoundState {
  rt::Ref<rt::AudioMixer> mixer;
  rt::Ref<rt::AudioGroup> soundsGroup, musicGroup;
  Sound::Templates templates;
  rt::Ref<rt::AudioListener> listener;
  rt::Ref<rt::AudioSource> defaulAudioSource, source2D, fanfare;
  float fightSeconds = 0;  // until the fight counts as over
};
rt::PerPeer<SoundState> s_sound;

rt::SceneObject& MakePersistent(rt::SceneObject& object) {
  rt::World::current().KeepAlive(object);
  return object;
}

AutoSound* NewSound(Sound3DRange range) {
  const Sound::Templates& all = s_sound->templates;
  auto& original = range == Sound3DRange::Near ? all.near3D : range == Sound3DRange::Far ? all.far3D : all.default3D;
  const AutoSound* sound = original ? original->Get<AutoSound>() : nullptr;
  return sound ? rt::World::current().Copy(*sound) : nullptr;
}

// Creates a source that is equally loud everywhere, and outlasts changes of scene.
rt::AudioSource* NewSource2D(std::string name) {
  auto& source = MakePersistent(rt::World::current().Create(std::move(name))).Add<rt::AudioSource>();
  source._PlayOnActivation = false;
  source._Group = Sound::soundsGroup();
  return &source;
}

bool IsFanfareHeard() {
  return s_sound->fanfare && s_sound->fanfare->isPlaying() && Sound::soundVolume() > 0;
}

}  // namespace

void Sound::Init(rt::AudioMixer* mixer, Templates templates) {
  rt::World& world = rt::World::current();
  s_sound->mixer = mixer;
  s_sound->templates = std::move(templates);
  s_sound->soundsGroup = mixer ? mixer->FindGroup("Master/Sound") : nullptr;
  s_sound->musicGroup = mixer ? mixer->FindGroup("Master/Music") : nullptr;
  if (!s_sound->soundsGroup || !s_sound->musicGroup)
    vald::LOG::Error("the mixer needs the groups Master/Sound and Master/Music");
  AutoEffect::SetAudioMixerGroup(soundsGroup());
  UpdateDucking(false, 10);

  s_sound->listener = &MakePersistent(world.Create("@sound_listener")).Add<rt::AudioListener>();

  if (AutoSound* model = NewSound(Sound3DRange::Default)) {
    MakePersistent(model->object()).SetName("@Sound.Default3DAudioSource");
    s_sound->defaulAudioSource = model->Get<rt::AudioSource>();
    s_sound->defaulAudioSource->_PlayOnActivation = false;
    world.DestroyImmediate(model);
  } else {
    vald::LOG::Error("there is no template with an AutoSound for sounds in the world");
  }

  s_sound->source2D = NewSource2D("@Sound.2D");
  s_sound->fanfare = NewSource2D("@Sound.Fanfare");
}

rt::AudioGroup* Sound::soundsGroup() {
  return s_sound->soundsGroup.get();
}

rt::AudioGroup* Sound::musicGroup() {
  return s_sound->musicGroup.get();
}

float Sound::GetVolume(std::string_view paramName) {
  return FromDb(s_sound->mixer ? s_sound->mixer->GetFloat(paramName).value_or(0) : 0);
}

void Sound::SetVolume(std::string_view paramName, float volume) {
  if (s_sound->mixer)
    // Clamped, since a save may hold any number.
    s_sound->mixer->SetFloat(paramName, ToDb(volume > 0 ? std::min(volume, 1.0f) : 0));
}

float Sound::ToDb(float v) {
  return float(80 * std::log10(0.1 + 0.9 * v));
}

float Sound::FromDb(float db) {
  return float((std::pow(10.0, db / 80.0) - 0.1) / 0.9);
}

void Sound::UpdateDucking(bool inDialogue, float dt) {
  // Decibels a second. Fades down at once, and back up so slowly that nobody notices. But after a fanfare the music was
  // silent, so it comes back faster.
  constexpr float kFadeDownSpeed = 60, kFadeUpSpeed = 2, kFadeInSpeed = 10;
  auto approach = [dt](rt::AudioGroup* group, float goal) {
    if (!group) return;
    float& volume = group->duckingDecibels;
    volume = std::clamp(goal, volume - kFadeDownSpeed * dt, volume + (volume < -9 ? kFadeInSpeed : kFadeUpSpeed) * dt);
  };
  approach(soundsGroup(), inDialogue ? -9 : -6);
  approach(musicGroup(), IsFanfareHeard() ? -40 : s_sound->fightSeconds > 0 ? -6 : 0);
  s_sound->fightSeconds = std::max(0.0f, s_sound->fightSeconds - dt);
}

void Sound::OnHitLanded(rt::Vec3 place) {
  constexpr float kMaxFightDistance = 20,
                  kFightSecondsAfterHit = 4;  // units to the listener, and seconds after the last hit
  if (s_sound->listener && Distance(place, s_sound->listener->transform().position()) < kMaxFightDistance)
    s_sound->fightSeconds = kFightSecondsAfterHit;
}

void Sound::SetListenerPos(rt::Vec3 pos, rt::Quat rot) {
  if (s_sound->listener) s_sound->listener->transform().SetPlace(pos, rot);
}

AutoSound* Sound::PlaySoundAtPoint(rt::AudioClip* clip, rt::Vec3 position, float delay, bool loop, Sound3DRange range,
                                   bool keepAlive) {
  AutoSound* sound = clip ? NewSound(range) : nullptr;
  if (sound) sound->Init(clip, position, delay, 1, loop, soundsGroup(), keepAlive);
  return sound;
}

void Sound::PlaySoundAtPoint(rt::AudioClip* clip, rt::Vec3 position, Sound3DRange range) {
  PlaySoundAtPoint(clip, position, 0, false, range, false);
}

void Sound::PlaySoundAtPoint(rt::AudioClip* clip, rt::Vec3 position, bool loop) {
  PlaySoundAtPoint(clip, position, 0, loop, Sound3DRange::Default, false);
}

void Sound::Play2DSound(rt::AudioClip* clip) {
  if (clip && clip->score()) PlayFanfare(clip, 0.5f);  // seconds in which the music fades out
  else if (s_sound->source2D) s_sound->source2D->PlayOneShot(clip);
}

void Sound::PlayFanfare(rt::AudioClip* clip, float delay) {
  if (!s_sound->fanfare) return;
  s_sound->fanfare->_Clip = clip;
  s_sound->fanfare->PlayDelayed(delay);
}

rt::AudioSource* Sound::CreateDefaulAudioSource() {
  return s_sound->defaulAudioSource ? rt::World::current().Copy(*s_sound->defaulAudioSource) : nullptr;
}

}  // namespace rpg
