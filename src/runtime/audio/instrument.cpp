#include "runtime/audio/instrument.h"

#include <stdexcept>

namespace rt {

RT_DESCRIBE_NESTED(rt::Instrument, Layer) {
  RT_EDITOR(harmonics, ratio, volume, attack, halfLife, release, vibrato, drop);
}

RT_DESCRIBE_NESTED(rt::Instrument, Recording) {
  RT_EDITOR(program, volume, skip);
}

RT_DESCRIBE(rt::Instrument) {
  type.editor("layers", &Instrument::m_layers).editor("recording", &Instrument::m_recording);
  type.afterRead(&Instrument::Prepare);
}

float Instrument::Layer::Loudness(float age, float length) const {
  float halvings = (halfLife > 0 ? age / halfLife : 0) + std::max(0.0f, age - length) / release;
  return std::exp2(-halvings) * (age < attack ? age / attack : 1);
}

float Instrument::Layer::PitchRatio(float age) const {
  constexpr float kVibratoRate = 5.2f, kVibratoOnset = 0.6f, kDropHalfLife = 0.015f;  // hertz, seconds, seconds
  float semitones = 0;
  if (vibrato != 0) semitones += vibrato * std::min(1.0f, age / kVibratoOnset) * std::sin(2 * kPi * kVibratoRate * age);
  if (drop != 0) semitones += drop * std::exp2(-age / kDropHalfLife);
  return ratio * std::exp2(semitones / 12);
}

float Instrument::highestRatio() const {
  float highest = 0;
  for (const Layer& layer : m_layers) {
    float bend = std::exp2((std::abs(layer.vibrato) + std::abs(layer.drop)) / 12);
    highest = std::max(highest, layer.ratio * bend * std::max(1.0f, float(layer.harmonics.size())));
  }
  return highest;
}

void Instrument::Prepare() {
  constexpr std::size_t kSize = 1 << Layer::kCycleBits;
  for (Layer& layer : m_layers) {
    if (layer.ratio <= 0 || layer.release <= 0 || layer.attack < 0 || layer.halfLife < 0)
      throw std::runtime_error("a layer needs a ratio and a release above 0, and no time below");
    if (layer.harmonics.empty()) continue;
    layer.cycle.assign(kSize + 1, 0);
    for (std::size_t h = 1; h <= layer.harmonics.size(); ++h) {
      float shift = float(h * h);  // phases that keep the harmonics' crests apart: equally loud, with lower peaks
      for (std::size_t i = 0; i <= kSize; ++i)
        layer.cycle[i] += layer.harmonics[h - 1] * std::sin(2 * kPi * float(h * i % kSize) / kSize + shift);
    }
  }
}

}  // namespace rt
