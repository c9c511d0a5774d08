#pragma once

#include <span>

#include "runtime/audio/audio_clip.h"

namespace rt {

// A sound as it is to be heard now.
struct Voice {
  std::uint64_t id;  // the same in every frame of one sound; never 0
  AudioClip* clip;
  double start;    // on the unscaled clock
  float position;  // seconds into the clip; counts only where the voice is new
  bool loop;
  float gain;
  float pitch;  // a factor; 1: unchanged
  Vec3 place;   // relative to the listener; only its direction counts. Zero: not positional
  int priority;
};

// The sound library, which is used nowhere else. The signal path:
//
//   voices -> the library's mix -> master gain -> limiter -> sound card, or Record
class AudioDevice {
 public:
  static constexpr std::size_t kMaxVoices = 48;

  static std::unique_ptr<AudioDevice> Open(bool intoMemory);  // null without a sound card; logs nothing
  ~AudioDevice();

  // Plays these voices from now on, and stops all others. At most kMaxVoices.
  void Play(std::span<const Voice> voices);
  std::vector<float> Record(float seconds);

 private:
  AudioDevice();
  struct Data;
  std::unique_ptr<Data> m_data;
};

}  // namespace rt
