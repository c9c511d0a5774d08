#include "runtime/audio/audio.h"

#include "runtime/audio/audio_device.h"
#include "runtime/audio/audio_source.h"
#include "runtime/audio/orchestra.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rt {

struct Audio::State {
  std::unique_ptr<AudioDevice> device;
  std::vector<Voice> voices;

  State() { World::current().RegisterStep(World::Stage::Draw, &Audio::MixFrame); }
};

Audio::State& Audio::state() {
  static PerPeer<State> s;
  return *s;
}

bool Audio::Open(Output output) {
  Close();
  state().device = AudioDevice::Open(output == Output::Memory);
  if (!state().device) LogWarning("Nothing will be heard: no sound card");
  else if (output == Output::SoundCard) Orchestra::LoadAhead();
  return state().device != nullptr;
}

void Audio::Close() {
  state().device.reset();
}

std::vector<float> Audio::Record(float seconds) {
  return state().device ? state().device->Record(seconds) : std::vector<float>();
}

// Makes equal sounds that begin together as loud, all in all, as the loudest of them. Otherwise the coins from a chest
// would drown everything else. Leaves out loops: when one ended, the others would get louder.
static void ShareLoudness(std::span<Voice> voices) {
  constexpr double kTogether = 0.03;  // seconds
  std::vector<float> shares;
  for (const Voice& voice : voices) {
    float loudest = 0, sum = 0;
    for (const Voice& other : voices) {
      if (other.clip != voice.clip || other.loop || std::abs(other.start - voice.start) > kTogether) continue;
      loudest = std::max(loudest, other.gain);
      sum += other.gain;
    }
    shares.push_back(voice.loop ? 1 : loudest / sum);
  }
  for (std::size_t i = 0; i < voices.size(); ++i) voices[i].gain *= shares[i];
}

void Audio::MixFrame() {
  auto& [device, voices] = state();
  if (!device) return;
  AudioListener* listener = AudioListener::current();
  Vec3 listenerPosition = listener ? listener->transform().position() : Vec3{};
  Quat toListener = listener ? listener->transform().rotation().Inverse() : Quat{};

  voices.clear();
  for (AudioSource* source : World::current().All<AudioSource>()) {
    auto add = [&](const AudioSource::Sound& sound) {
      if (!sound.isPlaying() || sound.elapsed() < 0 || !source->isRunning()) return;
      Vec3 place = source->_Positional ? toListener * (source->transform().position() - listenerPosition) : Vec3{};
      float gain = source->GainAt(place.Length());
      // Seconds: a sound that began between two frames, or wasn't ready yet, is played from its start. That is a little
      // late, but keeps its attack.
      constexpr double kJustBegun = 0.1;
      float position = sound.elapsed() < kJustBegun ? 0 : sound.position();
      float pitch = 1;
      if (source->_Positional && !sound.loop && sound.clip->varies()) {
        // The start decides, so that equal sounds of one frame stay equal, and ShareLoudness works. The game's random
        // numbers would make the game depend on what is heard.
        const std::size_t random = std::hash<double>{}(sound.start);
        pitch += 0.04f * (float(random % 1024) / 512 - 1);
        gain *= 1 + 0.15f * (float(random / 1024 % 1024) / 512 - 1);
      }
      if (gain > 0)
        voices.push_back(
            {sound.id, sound.clip.get(), sound.start, position, sound.loop, gain, pitch, place, source->_Priority});
    };
    add(source->m_sound);
    std::ranges::for_each(source->m_oneShots, add);
  }
  std::ranges::sort(voices, {}, [](const Voice& voice) { return std::tuple(voice.priority, -voice.gain, voice.id); });
  const std::span heard = std::span(voices).first(std::min(voices.size(), AudioDevice::kMaxVoices));
  ShareLoudness(heard);
  device->Play(heard);
}

}  // namespace rt
