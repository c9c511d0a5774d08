#pragma once

#include "runtime/audio/instrument.h"

namespace rt {

// Plays recorded instruments. The recordings, and the library that plays them, are Debian packages. Where one is
// missing, Hire returns null, and scores are heard on the layers of their instruments.
class Orchestra {
 public:
  static constexpr std::size_t kBlockSize = 64;  // samples

  // On a thread of its own: otherwise the game would halt for a moment whenever an instrument is first heard.
  static void LoadAhead();
  static std::shared_ptr<Orchestra> Hire();  // a silent one

  // `pitch` is in hertz, `place` from -1 (left) to 1.
  void Begin(const Instrument::Recording& recording, float place, float pitch, float volume, double seconds);
  void Add(float* left, float* right);  // the next block

 private:
  struct Part {
    int program;
    float place;
    bool operator==(const Part&) const = default;
  };
  struct Note {
    int channel, key;
    double seconds;  // until it ends
  };

  static Orchestra* New();  // null if a package is missing
  void Load(int program);   // for good
  int ChannelOf(const Instrument::Recording& recording, float place);

  void* m_synth = nullptr;
  int m_collection = 0;
  std::vector<Part> m_parts;  // by channel
  std::vector<Note> m_notes;
};

}  // namespace rt
