#pragma once

#include <vector>

namespace rt {

// Makes heard what the sources play. Until the program opens it, no device is touched.
class Audio {
 public:
  enum class Output {
    SoundCard,
    Memory,  // mixes the same, for Record
  };
  // Without a sound card: false, one line in the log, and everything else answers as before; only nothing is heard.
  static bool Open(Output output = Output::SoundCard);
  static void Close();

  // The next seconds of Output::Memory, left and right in turns, 44,100 pairs a second. Empty for any other output.
  static std::vector<float> Record(float seconds);

 private:
  struct State;
  static State& state();
  static void MixFrame();
};

}  // namespace rt
