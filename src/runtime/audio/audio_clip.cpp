#include "runtime/audio/audio_clip.h"

#include <SDL2/SDL_audio.h>

#include <random>
#include <span>
#include <stdexcept>

#include "runtime/audio/noise.h"
#include "runtime/audio/orchestra.h"
#include "runtime/audio/score.h"

namespace rt {

RT_DESCRIBE_NESTED(rt::AudioClip, Tone) {
  RT_EDITOR(wave, start, length, pitch, toPitch, volume, attack, hold, flutter, muffle, grains);
}

RT_DESCRIBE_NESTED(rt::AudioClip, Part) {
  RT_EDITOR(clip, start, pitch, volume);
}

RT_DESCRIBE(rt::AudioClip) {
  type.editor("tones", &AudioClip::m_tones)
      .editor("parts", &AudioClip::m_parts)
      .editor("length", &AudioClip::m_length)
      .editor("varies", &AudioClip::m_varies)
      .afterRead(&AudioClip::Prepare);
}

// --- recordings

static const Resources::RegisteredLoader s_wave(".wav", &TypeOf<AudioClip>, &AudioClip::FromWave);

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

// --- scores

static const Resources::RegisteredLoader s_score(".score", &TypeOf<AudioClip>, &AudioClip::FromScore);

std::unique_ptr<Asset> AudioClip::FromScore(std::string_view text) {
  auto clip = std::make_unique<AudioClip>();
  clip->m_score = std::make_shared<Score>(Score::Read(text));
  clip->m_length = clip->m_score->length;
  clip->m_rate = Score::kSampleRate;
  clip->m_channels = 2;
  clip->m_varies = false;
  return clip;
}

// --- tones

using Tone = AudioClip::Tone;

void AudioClip::Add(const Part& part) {
  const std::vector<Tone> tones = part.clip ? part.clip->m_tones : std::vector<Tone>();
  if (tones.empty() || part.pitch <= 0) throw std::runtime_error("a part needs a clip of tones and a pitch above 0");
  for (Tone tone : tones) {
    tone.start = part.start + tone.start / part.pitch;
    for (float* time : {&tone.length, &tone.attack, &tone.hold}) *time /= part.pitch;
    for (float* rate : {&tone.pitch, &tone.toPitch, &tone.flutter, &tone.muffle, &tone.grains}) *rate *= part.pitch;
    tone.volume *= part.volume;
    m_tones.push_back(tone);
  }
}

void AudioClip::Prepare() {
  if (m_length < 0) throw std::runtime_error("the length is below 0");
  for (const Part& part : m_parts) Add(part);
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
  // Decays like something struck, down to 0: otherwise it would end in a click.
  return tone.volume * left * left * left;
}

// The sine of a phase from 0 to 1, with an error of 0.1 %. Faster than std::sin: a sound is synthesised only when it
// is first heard.
static float Sine(float phase) {
  const float x = 1 - 2 * phase, arch = 4 * x * (1 - std::abs(x));
  return arch * (0.775f + 0.225f * std::abs(arch));
}

static float Wave(Tone::Wave wave, float phase) {
  switch (wave) {
    case Tone::Wave::Triangle: return 1 - std::abs(4 * phase - 2);
    case Tone::Wave::Square: return phase < 0.5f ? 1 : -1;
    case Tone::Wave::Saw: return 2 * phase - 1;
    default: return Sine(phase);
  }
}

static void AddTone(const Tone& tone, float rate, std::span<float> mix) {
  auto first = std::size_t(tone.start * rate), end = std::min(mix.size(), first + std::size_t(tone.length * rate));
  std::uint32_t seed = std::uint32_t(first) + std::uint32_t(tone.pitch);
  Noise noise(seed);
  std::minstd_rand random(seed);
  auto chance = [&random] { return float(random()) / float(std::minstd_rand::max()); };
  float open = tone.muffle > 0 ? 1 - std::exp(-2 * kPi * tone.muffle / rate) : 1;
  float phase = 0, step = 0, swell = 1, filtered = 0, twiceFiltered = 0;
  float grain = tone.grains > 0 ? 0 : 1, detune = 1;
  for (std::size_t i = first; i < end; ++i) {
    float time = float(i - first) / rate;
    if (tone.grains > 0) {
      if ((i - first) % 8 == 0 && chance() * rate < 8 * tone.grains) {
        grain = chance();
        detune = 0.5f + 0.5f * chance();
        phase = 0;
      }
      if (grain < 0.001f) continue;
      grain *= 1 - 0.1f * step;  // higher grains are shorter
    }
    if ((i - first) % 8 == 0) {  // these take long to compute, but change slowly
      const float sweep = tone.toPitch == tone.pitch ? 1 : std::pow(tone.toPitch / tone.pitch, time / tone.length);
      step = detune * tone.pitch * sweep / rate;
      if (tone.flutter > 0) swell = 0.6f + 0.4f * std::cos(2 * kPi * tone.flutter * time);
      if (tone.wave == Tone::Wave::Noise) noise.Tune(step);
    }
    filtered += open * ((tone.wave == Tone::Wave::Noise ? noise.Next() : Wave(tone.wave, phase)) - filtered);
    twiceFiltered += open * (filtered - twiceFiltered);
    mix[i] += Loudness(tone, time) * swell * grain * twiceFiltered;
    phase += step;
    if (phase >= 1) phase -= 1;
  }
}

std::vector<std::int16_t> AudioClip::Synthesise() const {
  std::vector<float> mix(std::size_t(std::lround(double(m_length) * m_rate)));
  for (const Tone& tone : m_tones) AddTone(tone, float(m_rate), mix);
  std::vector<std::int16_t> samples;
  samples.reserve(mix.size());
  for (float sample : mix) samples.push_back(std::int16_t(std::clamp(sample, -1.0f, 1.0f) * 32767));
  return samples;
}

std::vector<std::int16_t> AudioClip::samples() const {
  if (m_score || !m_samples.empty()) return m_samples;
  return m_synthesis.valid() ? m_synthesis.get() : Synthesise();
}

bool AudioClip::isReady() const {
  // Seconds. So short a sound is synthesised in 0.2 ms. With a thread it would begin a frame later, when a click is
  // over.
  constexpr float kShort = 0.25f;
  if (m_score) {
    // Ambience has no recorded instruments. So it is heard at once, also while a slow machine still loads them.
    auto isRecorded = [](const Score::Note& note) { return note.instrument && note.instrument->isRecorded(); };
    return !Orchestra::isLoading() || std::ranges::none_of(m_score->notes, isRecorded);
  }
  if (!m_samples.empty() || m_length <= kShort) return true;
  if (!m_synthesis.valid()) m_synthesis = std::async(std::launch::async, &AudioClip::Synthesise, this);
  return m_synthesis.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace rt
