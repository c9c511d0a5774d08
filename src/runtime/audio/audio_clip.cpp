#include "runtime/audio/audio_clip.h"

#include <SDL2/SDL_audio.h>

#include <random>
#include <span>
#include <stdexcept>

namespace rt {

RT_DESCRIBE_NESTED(rt::AudioClip, Tone) {
  type.editor("wave", &Tone::wave)
      .editor("start", &Tone::start)
      .editor("length", &Tone::length)
      .editor("pitch", &Tone::pitch)
      .editor("toPitch", &Tone::toPitch)
      .editor("volume", &Tone::volume)
      .editor("attack", &Tone::attack)
      .editor("hold", &Tone::hold);
}

RT_DESCRIBE(rt::AudioClip) {
  type.editor("tones", &AudioClip::m_tones).editor("length", &AudioClip::m_length).afterRead(&AudioClip::Prepare);
}

// --- recordings

static const Resources::Registered s_wave(".wav", &TypeOf<AudioClip>, &AudioClip::FromWave);

std::unique_ptr<Asset> AudioClip::FromWave(std::string_view bytes) {
  SDL_AudioSpec format;
  Uint8* data = nullptr;
  Uint32 size = 0;
  if (!SDL_LoadWAV_RW(SDL_RWFromConstMem(bytes.data(), int(bytes.size())), 1, &format, &data, &size))
    throw std::runtime_error(SDL_GetError());
  std::unique_ptr<Uint8, decltype(&SDL_FreeWAV)> owner(data, &SDL_FreeWAV);

  auto clip = std::make_unique<AudioClip>();
  clip->m_rate = format.freq;
  clip->m_channels = std::min<int>(format.channels, 2);
  SDL_AudioCVT conversion;
  if (SDL_BuildAudioCVT(&conversion, format.format, format.channels, format.freq, AUDIO_S16SYS, Uint8(clip->m_channels),
                        format.freq) < 0)
    throw std::runtime_error(SDL_GetError());
  std::vector<std::int16_t> room(std::size_t(size) * std::size_t(conversion.len_mult) / 2 + 1);
  conversion.buf = reinterpret_cast<Uint8*>(room.data());
  conversion.len = int(size);
  std::copy_n(data, size, conversion.buf);
  SDL_ConvertAudio(&conversion);
  clip->m_samples.assign(room.begin(), room.begin() + conversion.len_cvt / 2);
  clip->m_length = float(double(clip->m_samples.size()) / clip->m_channels / clip->m_rate);
  return clip;
}

// --- tones

using Tone = AudioClip::Tone;

void AudioClip::Prepare() {
  if (m_length < 0) throw std::runtime_error("the length is below 0");
  for (Tone& tone : m_tones) {
    if (tone.toPitch == 0) tone.toPitch = tone.pitch;
    if (tone.start < 0 || tone.attack < 0 || tone.hold < 0 || tone.attack + tone.hold >= tone.length)
      throw std::runtime_error("a tone needs times from 0 on, and a length beyond its attack and hold");
    if (std::min(tone.pitch, tone.toPitch) < 1 || std::max(tone.pitch, tone.toPitch) > 20000)
      throw std::runtime_error("a pitch lies between 1 and 20000");
    m_length = std::max(m_length, tone.start + tone.length);
  }
}

static float Loudness(const Tone& tone, float time) {
  if (time < tone.attack) return tone.volume * time / tone.attack;
  float left = std::clamp((tone.length - time) / (tone.length - tone.attack - tone.hold), 0.0f, 1.0f);
  return tone.volume * left * left * left;  // like something struck, and down to nothing: no click at the end
}

static float Wave(Tone::Wave wave, float phase) {
  switch (wave) {
    case Tone::Wave::Triangle: return 1 - std::abs(4 * phase - 2);
    case Tone::Wave::Square: return phase < 0.5f ? 1 : -1;
    case Tone::Wave::Saw: return 2 * phase - 1;
    default: return std::sin(2 * kPi * phase);
  }
}

namespace {

// White noise through a band-pass, about as loud as a sine at every pitch. Its chance is its own: hearing a sound
// must not change the game.
class Noise {
 public:
  float Next(float cyclesPerSample) {
    float white = float(m_chance()) / float(std::minstd_rand::max()) * 2 - 1;
    float g = std::tan(kPi * cyclesPerSample);
    float band = (m_band + g * (white - m_low)) / (1 + g * (g + 1));
    m_low += 2 * g * band;
    m_band = 2 * band - m_band;
    return band * 0.7f * std::sqrt((1 + g) / g);
  }

 private:
  std::minstd_rand m_chance{20240229};
  float m_band = 0, m_low = 0;
};

}  // namespace

static void AddTone(const Tone& tone, float rate, std::span<float> mix) {
  Noise noise;
  float phase = 0;
  auto first = std::size_t(tone.start * rate), end = std::min(mix.size(), first + std::size_t(tone.length * rate));
  for (std::size_t i = first; i < end; ++i) {
    float time = float(i - first) / rate;
    float step = tone.pitch * std::pow(tone.toPitch / tone.pitch, time / tone.length) / rate;
    mix[i] += Loudness(tone, time) * (tone.wave == Tone::Wave::Noise ? noise.Next(step) : Wave(tone.wave, phase));
    phase += step;
    phase -= std::floor(phase);
  }
}

const std::vector<std::int16_t>& AudioClip::samples() const {
  if (!m_samples.empty()) return m_samples;
  std::vector<float> mix(std::size_t(std::lround(double(m_length) * m_rate)));
  for (const Tone& tone : m_tones) AddTone(tone, float(m_rate), mix);
  for (float sample : mix) m_samples.push_back(std::int16_t(std::clamp(sample, -1.0f, 1.0f) * 32767));
  return m_samples;
}

}  // namespace rt
