#pragma once

#include <span>

#include "runtime/audio/noise.h"
#include "runtime/audio/orchestra.h"
#include "runtime/audio/score.h"

namespace rt {

// Plays a score. It synthesises the music block by block while it is heard: no piece has to be rendered in advance, or
// kept in memory as samples. In a loop the last notes ring on into the first, so that no seam is heard.
class ScorePlayer {
 public:
  // Pairs of samples; notes begin, and get their new pitch and volume, at the start of a block.
  static constexpr std::size_t kBlockSize = Orchestra::kBlockSize;

  ScorePlayer(std::shared_ptr<const Score> score, float fromSecond, bool loop);

  // The next samples at Score::kSampleRate: interleaved stereo, in whole blocks. Silence once it is over.
  void Play(std::span<std::int16_t> samples);
  bool isOver() const { return !m_loop && m_time >= m_score->length; }

 private:
  struct Cue {
    const Score::Note* note;
    double start;  // seconds into the score; before the beat if the instrument takes time to be heard
  };
  // One layer of one note.
  struct Sound {
    const Score::Note* note;
    std::size_t layer;
    double start;
    Noise noise;
    std::uint32_t phase = 0;
    float loudness = 0;
  };
  struct Block {
    float left[kBlockSize] = {}, right[kBlockSize] = {};
  };
  // A delay line: what goes in comes out so many samples later.
  struct Echo {
    explicit Echo(std::size_t samples) : line(samples) {}
    const float* oldestBlock() const { return line.data(); }  // the oldest block
    void Write(const float* block);
    std::vector<float> line;
    float lowPassed = 0;
  };

  static std::vector<Cue> CuesOf(const Score& score);
  void BeginNotes();
  bool BeginRecorded(const Score::Note& note, double seconds);  // false: it has to be synthesised
  bool Add(Sound& sound, Block& block) const;                   // false once the sound has died away
  void AddReverb(Block& block);

  std::shared_ptr<const Score> m_score;
  bool m_loop;
  double m_time;            // seconds, at the end of the current block
  double m_loopStart = 0;   // when the score last began
  std::vector<Cue> m_cues;  // of all notes, sorted by their start
  std::size_t m_nextCue = 0;
  std::vector<Sound> m_sounds;
  std::shared_ptr<Orchestra> m_orchestra;  // null until a note needs it
  std::array<Echo, 3> m_diffusers{Echo(211), Echo(353), Echo(619)};
  // The lengths are primes, so that the echoes rarely coincide.
  std::array<Echo, 4> m_reverbDelays{Echo(1931), Echo(2621), Echo(3347), Echo(4201)};
};

}  // namespace rt
