#pragma once

#include "runtime/audio/instrument.h"

namespace rt {

// Plays recorded instruments. The recordings, and the library that plays them, are Debian packages. Where one is
// missing, Hire returns null, and scores are heard on the layers of their instruments.
class Orchestra {
 public:
  static constexpr std::size_t kBlockSize = 64;  // samples

  static void LoadAhead();  // loads the recordings on another thread, in about half a second
  static bool isLoading();
  static std::shared_ptr<Orchestra> Hire();  // one that plays nothing yet; null if all are in use

  // How long after its beginning a note is heard, in seconds: a flute's begins with breath. Begin it so much before its
  // beat.
  static float OnsetOf(const Instrument::Recording& recording, float pitch);
  // `pitch` is in hertz, `place` from -1 (left) to 1. Returns false if this instrument has no such note.
  bool Begin(const Instrument::Recording& recording, float place, float pitch, float volume, double seconds);
  void Add(float* left, float* right);  // mixes the next kBlockSize samples into these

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

  static void LoadAll(const std::vector<Instrument::Recording>& recordings);
  int ChannelOf(const Instrument::Recording& recording, float place);
  void MeasureKeys(const Instrument::Recording& recording);

  void* m_synth = nullptr;
  int m_collection = 0;
  std::vector<Part> m_parts;  // by channel
  std::vector<Note> m_notes;
};

}  // namespace rt
