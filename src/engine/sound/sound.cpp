#include "engine/sound/sound.h"

#include <cmath>

#include "engine/effects/auto_effect.h"
#include "engine/sound/auto_sound.h"
#include "foundation/log.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rpg {

namespace {

struct State {
  rt::Ref<rt::AudioMixer> mixer;
  rt::Ref<rt::AudioGroup> soundsGroup, musicGroup;
  Sound::Templates templates;
  rt::Ref<rt::AudioListener> listener;
  rt::Ref<rt::AudioSource> defaulAudioSource, source2D;
  float fightSeconds = 0;  // that the fight still counts as one
};
rt::PerPeer<State> s;

rt::SceneObject& Persistent(rt::SceneObject& object) {
  rt::World::current().KeepAlive(object);
  return object;
}

AutoSound* NewSound(Sound3DRange range) {
  const Sound::Templates& all = s->templates;
  auto& original = range == Sound3DRange::Near ? all.near3D : range == Sound3DRange::Far ? all.far3D : all.default3D;
  const AutoSound* sound = original ? original->Get<AutoSound>() : nullptr;
  return sound ? rt::World::current().Copy(*sound) : nullptr;
}

}  // namespace

void Sound::Init(rt::AudioMixer* mixer, Templates templates) {
  rt::World& world = rt::World::current();
  s->mixer = mixer;
  s->templates = std::move(templates);
  s->soundsGroup = mixer ? mixer->FindGroup("Master/Sound") : nullptr;
  s->musicGroup = mixer ? mixer->FindGroup("Master/Music") : nullptr;
  if (!s->soundsGroup || !s->musicGroup) vald::LOG::Error("the mixer needs the groups Master/Sound and Master/Music");
  AutoEffect::SetAudioMixerGroup(soundsGroup());
  Balance(false, 10);

  s->listener = &Persistent(world.Create("@sound_listener")).Add<rt::AudioListener>();

  if (AutoSound* model = NewSound(Sound3DRange::Default)) {
    Persistent(model->object()).SetName("@Sound.Default3DAudioSource");
    s->defaulAudioSource = model->Get<rt::AudioSource>();
    s->defaulAudioSource->_PlayOnCreate = false;
    world.DestroyImmediate(model);
  } else {
    vald::LOG::Error("there is no template with an AutoSound for sounds in the world");
  }

  s->source2D = &Persistent(world.Create("@Sound.2D")).Add<rt::AudioSource>();
  s->source2D->_PlayOnCreate = false;
  s->source2D->_Group = s->soundsGroup;
}

rt::AudioGroup* Sound::soundsGroup() {
  return s->soundsGroup.get();
}

rt::AudioGroup* Sound::musicGroup() {
  return s->musicGroup.get();
}

float Sound::GetVolume(std::string_view paramName) {
  return FromDb(s->mixer ? s->mixer->GetFloat(paramName).value_or(0) : 0);
}

void Sound::SetVolume(std::string_view paramName, float volume) {
  if (s->mixer) s->mixer->SetFloat(paramName, ToDb(volume > 0 ? std::min(volume, 1.0f) : 0));  // a save may hold any
}

float Sound::ToDb(float v) {
  return float(80 * std::log10(0.1 + 0.9 * v));
}

float Sound::FromDb(float db) {
  return float((std::pow(10.0, db / 80.0) - 0.1) / 0.9);
}

void Sound::Balance(bool inTalk, float dt) {
  constexpr float kDown = 30, kUp = 2;  // dB a second: who steps back does it at once, and returns unnoticed
  auto approach = [dt](rt::AudioGroup* group, float goal) {
    if (group) group->balance = std::clamp(goal, group->balance - kDown * dt, group->balance + kUp * dt);
  };
  approach(soundsGroup(), inTalk ? -9 : -6);
  approach(musicGroup(), s->fightSeconds > 0 ? -6 : 0);
  s->fightSeconds = std::max(0.0f, s->fightSeconds - dt);
}

void Sound::OnBlow(rt::Vec3 place) {
  constexpr float kNear = 20, kPause = 4;  // seconds between two blows of one fight
  if (s->listener && Distance(place, s->listener->transform().position()) < kNear) s->fightSeconds = kPause;
}

void Sound::SetListenerPos(rt::Vec3 pos, rt::Quat rot) {
  if (s->listener) s->listener->transform().SetPlace(pos, rot);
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
  if (s->source2D) s->source2D->PlayOneShot(clip);
}

rt::AudioSource* Sound::CreateDefaulAudioSource() {
  return s->defaulAudioSource ? rt::World::current().Copy(*s->defaulAudioSource) : nullptr;
}

}  // namespace rpg
