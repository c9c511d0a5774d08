#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// What the notes of a score (score.h) are played on: a few layers that sound together. A plucked string is a round
// layer that lasts and a bright one that doesn't; a bell has layers out of tune; a section of strings, two nearly
// alike.
//
//   {"class": "rt.Instrument", "layers": [{"harmonics": [1, 0.3], "halfLife": 0.5},
//                                         {"harmonics": [0, 1, 1, 0.5], "volume": 0.3, "halfLife": 0.08}]}
//
// With a "recording", the layers are heard only where the recordings are missing (orchestra.h).
class Instrument : public Asset {
  RT_CLASS(Instrument, Asset)
 public:
  struct Layer {
    RT_STRUCT(Layer)
    std::vector<float> harmonics;  // the strength of each, from the first; none: noise around its pitch
    float ratio = 1;               // the layer's pitch, as a multiple of the note's
    float volume = 1;
    float attack = 0;       // seconds from silence to the full volume
    float halfLife = 0;     // seconds until half of the volume is left; 0: the volume is constant while the note lasts
    float release = 0.04f;  // like halfLife, but after the end of the note
    float vibrato = 0;      // semitones to either side; it sets in slowly
    float drop = 0;         // semitones by which the note begins too high, as that of a drum does

    static constexpr int kCycleBits = 10;
    std::vector<float> cycle;  // wavetable: one period of the harmonics' sum, and its first value again

    // The loudness at `age` seconds into a note of `length` seconds.
    float Loudness(float age, float length) const;
    float PitchRatio(float age) const;
  };

  struct Recording {
    RT_STRUCT(Recording)
    int program = -1;  // of General MIDI: 0 is a piano, 73 a flute; -1: none
    float volume = 1;  // choose it so that the recording is as loud as the layers
    float skip = 0;    // seconds at its beginning that are left out, so that it can play quick notes
  };

  const std::vector<Layer>& layers() const { return m_layers; }
  const Recording& recording() const { return m_recording; }
  bool isRecorded() const { return m_recording.program >= 0; }
  float highestRatio() const;  // the highest harmonic of any layer, as a multiple of the note's pitch

 private:
  void Prepare();

  std::vector<Layer> m_layers;
  Recording m_recording;
};

}  // namespace rt
