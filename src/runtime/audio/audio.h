#pragma once

#include <vector>

namespace rt {

// Plays the sounds of all AudioSources. Uses no device until Open is called.
class Audio {
 public:
  enum class Output {
    SoundCard,
    Memory,  // no sound card: mixes for Record
  };
  // Without a sound card, returns false and logs one warning. Everything else then works as usual, but is silent.
  static bool Open(Output output = Output::SoundCard);
  static void Close();

  // Mixes the next seconds for Output::Memory: interleaved stereo, 44,100 pairs a second. Empty for any other output.
  static std::vector<float> Record(float seconds);

 private:
  struct State;
  static State& state();
  static void MixFrame();
};

}  // namespace rt
