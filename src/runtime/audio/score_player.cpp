#include "runtime/audio/score_player.h"

namespace rt {

constexpr double kBlockSeconds = double(ScorePlayer::kBlockSize) / Score::kSampleRate;
constexpr float kNoteGain = 0.08f;  // leaves room for a dozen notes at once, and for the game's sounds over them

ScorePlayer::ScorePlayer(std::shared_ptr<const Score> score, float fromSecond, bool loop)
    : m_score(std::move(score)), m_loop(loop), m_time(fromSecond), m_cues(CuesOf(*m_score)) {
  // The first beat waits for the notes that begin before it.
  if (fromSecond == 0 && !m_cues.empty()) m_time = std::min(0.0, m_cues.front().start);
}

std::vector<ScorePlayer::Cue> ScorePlayer::CuesOf(const Score& score) {
  std::vector<Cue> cues;
  for (const Score::Note& note : score.notes) {
    const bool recorded = note.instrument && note.instrument->isRecorded();
    const float onset = recorded ? Orchestra::OnsetOf(note.instrument->recording(), note.pitch) : 0;
    cues.push_back({&note, double(note.start) - onset});
  }
  std::ranges::stable_sort(cues, {}, &Cue::start);
  return cues;
}

void ScorePlayer::Play(std::span<std::int16_t> samples) {
  constexpr double kLastFade = 0.5;  // seconds in which notes that still ring at the end fade out
  for (; samples.size() >= 2 * kBlockSize; samples = samples.subspan(2 * kBlockSize)) {
    m_time += kBlockSeconds;
    BeginNotes();
    Block block;
    for (Sound& sound : m_sounds)
      if (!Add(sound, block)) sound.note = nullptr;
    std::erase_if(m_sounds, [](const Sound& sound) { return !sound.note; });
    if (m_orchestra) m_orchestra->Add(block.left, block.right);
    AddReverb(block);

    float gain = m_loop ? 1 : float(std::clamp((m_score->length - m_time) / kLastFade, 0.0, 1.0));
    auto toInt16 = [gain](float sample) { return std::int16_t(32767 * std::clamp(gain * sample, -1.0f, 1.0f)); };
    for (std::size_t i = 0; i < kBlockSize; ++i) {
      samples[2 * i] = toInt16(block.left[i]);
      samples[2 * i + 1] = toInt16(block.right[i]);
    }
  }
}

// Also begins notes from before the performance's start, as loud as they are by now.
void ScorePlayer::BeginNotes() {
  while (m_nextCue < m_cues.size() && m_loopStart + m_cues[m_nextCue].start < m_time) {
    const Cue& cue = m_cues[m_nextCue++];
    const Score::Note& note = *cue.note;
    double start = std::min(m_loopStart + cue.start, m_time - kBlockSeconds);
    const bool recorded = BeginRecorded(note, m_loopStart + note.start + note.length - m_time);
    for (std::size_t layer = 0; !recorded && note.instrument && layer < note.instrument->layers().size(); ++layer)
      m_sounds.push_back({&note, layer, start, Noise(std::uint32_t(m_nextCue + layer))});
    if (m_nextCue < m_cues.size() || !m_loop) continue;
    m_nextCue = 0;
    m_loopStart += m_score->length;
  }
}

bool ScorePlayer::BeginRecorded(const Score::Note& note, double seconds) {
  if (!note.instrument || !note.instrument->isRecorded()) return false;
  if (!m_orchestra) m_orchestra = Orchestra::Hire();
  if (!m_orchestra) return false;
  return seconds <= 0 || m_orchestra->Begin(note.instrument->recording(), note.place, note.pitch, note.volume, seconds);
}

bool ScorePlayer::Add(Sound& sound, Block& block) const {
  constexpr float kMinAudibleLoudness = 0.004f;
  const Score::Note& note = *sound.note;
  if (!note.instrument) return false;
  const Instrument::Layer& layer = note.instrument->layers()[sound.layer];
  auto age = float(m_time - sound.start);
  float loudness = layer.Loudness(age, note.length);
  bool last = age >= layer.attack && loudness < kMinAudibleLoudness;
  if (last && sound.loudness == 0) return false;

  float wave[kBlockSize];
  float cyclesPerSample = note.pitch * layer.PitchRatio(age) / Score::kSampleRate;
  if (layer.cycle.empty()) {
    sound.noise.Tune(cyclesPerSample);
    for (float& sample : wave) sample = sound.noise.Next();
  } else {
    constexpr int kFractionBits = 32 - Instrument::Layer::kCycleBits;
    const float* cycle = layer.cycle.data();
    // 32 bits are one period, so that the phase wraps around
    auto phase = sound.phase, step = std::uint32_t(cyclesPerSample * 0x1p32f);
    for (float& sample : wave) {
      const float* at = cycle + (phase >> kFractionBits);
      sample = at[0] + (at[1] - at[0]) * float(phase % (1 << kFractionBits)) / (1 << kFractionBits);
      phase += step;
    }
    sound.phase = phase;
  }

  float gain = kNoteGain * note.volume * layer.volume;
  float left = gain * std::sqrt(1 - note.place), right = gain * std::sqrt(1 + note.place);
  float from = sound.loudness, slope = ((last ? 0 : loudness) - from) / kBlockSize;
  for (std::size_t i = 0; i < kBlockSize; ++i) {
    float sample = wave[i] * (from + slope * float(i));
    block.left[i] += left * sample;
    block.right[i] += right * sample;
  }
  sound.loudness = loudness;
  return !last;
}

// --- reverb

void ScorePlayer::Echo::Write(const float* block) {
  std::copy_n(block, kBlockSize, std::shift_left(line.begin(), line.end(), kBlockSize));
}

// Reverb: three all-pass filters in a row, then four delay lines whose low-passed outputs feed back into all four.
void ScorePlayer::AddReverb(Block& block) {
  constexpr float kDiffusion = 0.6f, kFeedback = 0.78f, kLowPass = 0.35f;
  constexpr float kAntiDenormal = 1e-9f;  // keeps the numbers from becoming denormal, which is slow
  float sound[kBlockSize], in[4][kBlockSize];
  for (std::size_t i = 0; i < kBlockSize; ++i)
    sound[i] = m_score->room * (block.left[i] + block.right[i]) / 4 + kAntiDenormal;
  for (Echo& echo : m_diffusers) {
    const float* out = echo.oldestBlock();
    for (std::size_t i = 0; i < kBlockSize; ++i) {
      in[0][i] = sound[i] + kDiffusion * out[i];
      sound[i] = out[i] - kDiffusion * in[0][i];
    }
    echo.Write(in[0]);
  }

  for (std::size_t w = 0; w < 4; ++w) {
    const float* out = m_reverbDelays[w].oldestBlock();
    float& lowPassed = m_reverbDelays[w].lowPassed;
    for (std::size_t i = 0; i < kBlockSize; ++i) in[w][i] = lowPassed += kLowPass * (kFeedback * out[i] - lowPassed);
  }
  for (std::size_t i = 0; i < kBlockSize; ++i) {
    float a = in[0][i], b = in[1][i], c = in[2][i], d = in[3][i];
    block.left[i] += a - c;
    block.right[i] += b - d;
    in[0][i] = sound[i] + (a + b + c + d) / 2;
    in[1][i] = sound[i] + (a - b + c - d) / 2;
    in[2][i] = sound[i] + (a + b - c - d) / 2;
    in[3][i] = sound[i] + (a - b - c + d) / 2;
  }
  for (std::size_t w = 0; w < 4; ++w) m_reverbDelays[w].Write(in[w]);
}

}  // namespace rt
