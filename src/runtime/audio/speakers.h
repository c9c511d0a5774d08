#pragma once

#include <span>

#include "runtime/audio/audio_clip.h"

namespace rt {

// A sound as it is to be heard now.
struct Voice {
  std::uint64_t id;  // the same in every frame of one sound; never 0
  AudioClip* clip;
  float position;  // seconds into the clip; counts only where the voice is new
  bool loop;
  float gain;
  Vec3 place;  // seen from the listener; gives the direction only. Zero: from nowhere
  int priority;
};

// The sound library, and nothing of it outside. All that is heard goes one way:
//
//   voices -> the library's mix -> gain for the whole -> limiter -> sound card, or Record
class Speakers {
 public:
  static constexpr std::size_t kChannels = 48;

  static std::unique_ptr<Speakers> Open(bool intoMemory);  // none, and not a word, without a sound card
  ~Speakers();

  // These sound from now on, and no others. At most kChannels.
  void Play(std::span<const Voice> voices);
  std::vector<float> Record(float seconds);

 private:
  Speakers();
  struct Data;
  std::unique_ptr<Data> m_data;
};

}  // namespace rt
