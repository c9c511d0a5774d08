#pragma once

#include <future>

#include "runtime/scene/resources.h"

namespace rt {

struct Score;

// A sound: a *.wav file, a *.score of music (score.h), or an asset that lists the tones that it is made of.
//
//   {"class": "rt.AudioClip", "tones": [{"wave": "Sine", "pitch": 220, "toPitch": 80, "length": 0.2},
//                                       {"wave": "Noise", "pitch": 2000, "start": 0.05, "length": 0.1}]}
//
// A sound can contain others, so that each material is described only once:
//
//   {"class": "rt.AudioClip", "parts": [{"clip": "Sounds/World/hit_wood"},
//                                       {"clip": "Sounds/World/hit_iron", "start": 0.1, "pitch": 1.5, "volume": 0.4}]}
//
// It lasts until its last tone ends, or for its own "length" where that is longer. In the world it has a slightly
// different pitch and loudness each time, as a real hit or cry has, unless it loops. Tunes say "varies": false.
class AudioClip : public Asset {
  RT_CLASS(AudioClip, Asset)
 public:
  struct Tone {
    RT_STRUCT(Tone)
    enum class Wave { Sine, Triangle, Square, Saw, Noise };
    RT_NESTED_ENUM(Wave, Sine, Triangle, Square, Saw, Noise)
    Wave wave = Wave::Sine;
    float start = 0, length = 0.2f;  // seconds
    float pitch = 440;               // hertz; of noise: the middle of its band
    float toPitch = 0;               // hertz at the end of the tone, for a sweep; 0: the pitch is constant
    float volume = 0.5f;
    float attack = 0.005f;  // seconds from silence to the full volume
    float hold = 0;         // seconds at the full volume; the rest of the length is the fade-out
    float flutter = 0;      // tremolo, in hertz: a growl, a rattle, a creak
    float muffle = 0;       // low-pass filter, in hertz; 0: none
    float grains = 0;       // above 0: this many short hits a second, at uneven times, as of gravel, embers, bubbles
  };
  struct Part {
    RT_STRUCT(Part)
    Ref<AudioClip> clip;  // made of tones
    float start = 0;      // seconds
    float pitch = 1;      // 2 is an octave higher, and half as long
    float volume = 1;
  };

  float length() const { return m_length; }  // seconds
  int rate() const { return m_rate; }        // samples a second, of each channel
  int channels() const { return m_channels; }
  bool varies() const { return m_varies; }
  // Interleaved if there are two channels. Tones are synthesised at each call, since the sound card keeps the result.
  // A score has no samples: a ScorePlayer plays it.
  std::vector<std::int16_t> samples() const;
  const std::shared_ptr<const Score>& score() const { return m_score; }
  // Whether it can be played without holding up the frame. The first call lets a thread synthesise the tones.
  bool isReady() const;

  static std::unique_ptr<Asset> FromWave(std::string_view bytes);  // throws when it is no sound file
  static std::unique_ptr<Asset> FromScore(std::string_view text);

 private:
  void Add(const Part& part);
  void Prepare();
  std::vector<std::int16_t> Synthesise() const;

  std::vector<Tone> m_tones;  // after Prepare also those of the parts
  std::vector<Part> m_parts;
  std::shared_ptr<const Score> m_score;
  float m_length = 0;
  int m_rate = 44100, m_channels = 1;
  bool m_varies = true;
  std::vector<std::int16_t> m_samples;  // of a recording
  // The last member, since its destructor waits for the thread
  mutable std::future<std::vector<std::int16_t>> m_synthesis;
};

}  // namespace rt
