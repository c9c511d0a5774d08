// Measures what an ear would complain of. Levels are decibels below the loudest that a sample can be.

#include <numeric>
#include <ranges>

#include "app/scene_flow.h"
#include "engine/sound/music_manager.h"
#include "kit/application.h"
#include "kit/kit.h"
#include "runtime/audio/audio.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/audio/score_player.h"
#include "runtime/scene/world.h"

namespace {

using rt::AudioClip;
using Samples = std::span<const std::int16_t>;

struct Levels {
  double peak, mean;
  double loudest, softest;  // of its stretches
};

Levels Measure(Samples samples, std::size_t stretch) {
  double peak = 0, all = 0, most = 0, least = 1e30;
  const std::int16_t* at = samples.data();
  for (std::size_t from = 0, size = samples.size(); from < size; from += stretch) {
    double sum = 0;
    for (std::size_t i = from; i < from + stretch && i < size; ++i) {
      double power = double(at[i]) * at[i];
      sum += power;
      if (power > peak) peak = power;
    }
    all += sum;
    most = std::max(most, sum / double(stretch));
    if (from + stretch <= size) least = std::min(least, sum / double(stretch));
  }
  auto level = [](double power) { return 10 * std::log10(power / 32768 / 32768); };
  return {level(peak), level(all / double(samples.size())), level(most), level(least)};
}

std::vector<AudioClip*> ClipsIn(std::string_view folder) {
  std::vector<AudioClip*> clips;
  for (const std::string& file : rt::Resources::ListFiles(folder))
    if (auto* clip = rt::Resources::Load<AudioClip>(file.substr(0, file.find('.')))) clips.push_back(clip);
  return clips;
}

// How bright the loudest tenth of a second sounds: the pitch of a sine whose samples change as fast, in hertz.
double BrightnessOf(std::string_view path) {
  const AudioClip& clip = *rt::Resources::Load<AudioClip>(path);
  const std::vector<std::int16_t> samples = clip.samples();
  const std::size_t stretch = std::min(samples.size(), std::size_t(clip.rate() / 10));
  double most = 0, brightness = 0;
  for (std::size_t from = 0; from + stretch <= samples.size(); from += stretch / 4) {
    double power = 0, change = 0;
    for (std::size_t i = from + 1; i < from + stretch; ++i) {
      power += std::pow(samples[i], 2);
      change += std::pow(samples[i] - samples[i - 1], 2);
    }
    if (power <= most) continue;
    most = power;
    brightness = clip.rate() / std::numbers::pi * std::asin(std::sqrt(change / power) / 2);
  }
  return brightness;
}

constexpr std::size_t kSecond = 2 * rt::Score::kSampleRate;

// A score, played in a loop until it has begun again.
std::vector<std::int16_t> PastTheSeam(const AudioClip& clip) {
  std::vector<std::int16_t> samples((std::size_t(clip.length()) + 2) * kSecond);
  rt::ScorePlayer(clip.score(), 0, true).Play(samples);
  return samples;
}

using SoundsTest = kit::PeerTest;

TEST_F(SoundsTest, SoundsAreAudibleWithoutClippingOrClicks) {
  std::vector<AudioClip*> clips = ClipsIn("Sounds/");
  ASSERT_FALSE(clips.empty());
  for (AudioClip* clip : clips) {
    SCOPED_TRACE(clip->path());
    const std::vector<std::int16_t> samples = clip->samples();
    ASSERT_FALSE(samples.empty());
    Levels levels = Measure(samples, std::size_t(clip->rate() / 10));
    EXPECT_LT(levels.peak, -3);
    EXPECT_LT(levels.loudest, -11);
    EXPECT_GT(levels.loudest, -32);
    EXPECT_LT(std::abs(samples.front()) + std::abs(samples.back()), 10) << "a click, alone or in a loop";
  }
}

TEST_F(SoundsTest, IronSoundsBrighterThanWood) {
  const double wood = BrightnessOf("Sounds/World/hit_wood");
  std::string text;
  int count = 0;
  for (const std::string& file : rt::Resources::ListFiles("Sounds/")) {
    if (file.starts_with("Sounds/Creatures/")) continue;  // a creature's voice may drown the iron
    if (!rt::Resources::Read(file, text) || text.find("Sounds/World/hit_iron") == text.npos) continue;
    ++count;
    EXPECT_GT(BrightnessOf(file.substr(0, file.find('.'))), 2 * wood) << file;
  }
  EXPECT_GT(count, 10);
}

// Her call warns of what comes next. If it is much softer than a blow, it drowns when four heroes strike her.
TEST_F(SoundsTest, AuntBilgesCallIsHeardOverBlows) {
  auto loudness = [](std::string_view path) {
    const AudioClip& clip = *rt::Resources::Load<AudioClip>(path);
    return Measure(clip.samples(), std::size_t(clip.rate() / 10)).loudest;
  };
  EXPECT_GT(loudness("Sounds/Creatures/aunt_bilge_cast"), loudness("Sounds/hit") - 2.5);
}

TEST_F(SoundsTest, MusicPiecesAreEquallyLoudAndLoopSeamlessly) {
  std::vector<AudioClip*> clips = ClipsIn("Music/");
  ASSERT_FALSE(clips.empty());
  for (AudioClip* clip : clips) {
    SCOPED_TRACE(clip->path());
    ASSERT_TRUE(clip->score());
    std::vector<std::int16_t> samples = PastTheSeam(*clip);
    const rt::Score::Note& last = clip->score()->notes.back();
    Levels levels = Measure(Samples(samples).first(std::size_t(last.start + last.length) * kSecond), kSecond);
    EXPECT_LT(levels.peak, -7);
    if (clip->length() < 10) continue;  // a flourish, heard once

    EXPECT_NEAR(levels.mean, -28, 2.5) << "as loud as the other pieces";
    EXPECT_LT(levels.loudest, -22);
    EXPECT_GT(levels.softest, -48);
    // A click is a sharper bend in the wave than the music has anywhere near it.
    auto sharpest = [&](std::size_t from, std::size_t to) {
      int most = 0;
      for (std::size_t i = from; i < to; ++i)
        most = std::max(most, std::abs(samples[i - 2] - 2 * samples[i] + samples[i + 2]));
      return most;
    };
    auto seam = std::size_t(double(clip->length()) * kSecond);
    EXPECT_LE(sharpest(seam - 256, seam + 256), 2 * sharpest(2, kSecond));
  }
}

struct Heard {
  double pitch, onset;  // semitones and seconds away from what is written
};

// Plays one note of a score alone, in the middle of a silent second.
Heard Hear(const rt::Score::Note& note) {
  constexpr double kStart = 0.2;
  auto score = std::make_shared<rt::Score>();
  score->notes.push_back({note.instrument, kStart, 0.5f, note.pitch, 0.5f, 0});
  score->length = 1;
  std::vector<std::int16_t> pairs(kSecond);
  rt::ScorePlayer(score, 0, false).Play(pairs);
  std::vector<double> samples, power{0};  // the power is summed up
  for (std::size_t i = 0; i < pairs.size(); i += 2) {
    samples.push_back(pairs[i] + pairs[i + 1]);
    power.push_back(power.back() + samples.back() * samples.back());
  }

  // The pitch is that of the shortest time after which the wave is nearly as much like itself as it ever is.
  constexpr std::size_t kFrom = 11000, kWindow = 4000;
  const double period = rt::Score::kSampleRate / double(note.pitch);
  std::vector<double> likeness;
  for (auto lag = std::size_t(period / 2.5); lag < std::size_t(period * 2.5); ++lag) {
    const auto from = samples.begin() + kFrom;
    likeness.push_back(std::inner_product(from, from + kWindow, from + long(lag), 0.0) /
                       std::sqrt(power[kFrom + lag + kWindow] - power[kFrom + lag]));
  }
  const double most = std::ranges::max(likeness);
  std::size_t i = 1;
  while (i + 1 < likeness.size() && (likeness[i] < 0.9 * most || likeness[i] < likeness[i + 1])) ++i;
  const double heardPeriod = double(std::size_t(period / 2.5) + i);

  // A note is heard as soon as it has a third of its full loudness.
  constexpr std::size_t kMoment = 400;
  double loudest = 0;
  auto powerAt = [&](std::size_t at) { return power[at + kMoment] - power[at]; };
  for (std::size_t at = 0; at < samples.size() / 2; ++at) loudest = std::max(loudest, powerAt(at));
  std::size_t start = 0;
  while (powerAt(start) < loudest / 9) ++start;
  return {12 * std::log2(period / heardPeriod), double(start) / rt::Score::kSampleRate - kStart};
}

// A bell that is recorded high and played low has overtones that are louder than its note, and an organ may sound an
// octave below its key. A flute's breath comes before its tone, and players in a recording may pluck their strings
// late.
TEST_F(SoundsTest, RecordedInstrumentsPlayWhatIsWritten) {
  std::map<std::pair<std::string, float>, Heard> heard;
  for (AudioClip* clip : ClipsIn("Music/")) {
    std::map<std::string, std::vector<double>> onsets;
    for (const rt::Score::Note& note : clip->score()->notes) {
      if (!note.instrument->isRecorded()) continue;
      const std::string name = note.instrument->path();
      auto [entry, isNew] = heard.try_emplace({name, note.pitch});
      if (isNew) {
        entry->second = Hear(note);
        EXPECT_NEAR(entry->second.pitch, 0, 0.5) << name << " at " << note.pitch << " hertz";
        EXPECT_NEAR(entry->second.onset, 0, 0.06) << name << " at " << note.pitch << " hertz";
      }
      onsets[name].push_back(entry->second.onset);
    }
    for (const auto& [name, seconds] : onsets)
      EXPECT_NEAR(std::accumulate(seconds.begin(), seconds.end(), 0.0) / double(seconds.size()), 0, 0.02)
          << name << " in " << clip->path();
  }
  EXPECT_GT(heard.size(), 100u);
}

TEST_F(SoundsTest, MusicEndsInItsKeyAndHighVoicesDontClash) {
  constexpr float kClashSeconds = 0.3f, kHigh = 530;  // hertz. Lower down, tunes rub against chords as they pass
  using Note = rt::Score::Note;
  auto keyOf = [](const Note& note) { return std::lround(69 + 12 * std::log2(note.pitch / 440)); };
  auto endOf = [](const Note& note) { return note.start + note.length; };
  for (AudioClip* clip : ClipsIn("Music/")) {
    SCOPED_TRACE(clip->path());
    const std::vector<Note>& notes = clip->score()->notes;
    const float end = std::ranges::max(notes | std::views::transform(endOf));
    if (clip->length() > end + 1) {  // Silence follows. A piece that is repeated at once may end with a question.
      auto isFirst = [](const Note& note) { return note.start == 0; };
      const long tonic = std::ranges::min(notes | std::views::filter(isFirst) | std::views::transform(keyOf));
      EXPECT_TRUE(std::ranges::any_of(
          notes, [&](const Note& note) { return endOf(note) > end - 0.1f && (keyOf(note) - tonic) % 12 == 0; }));
    }
    for (auto note = notes.begin(); note != notes.end(); ++note) {
      for (auto other = note + 1; other != notes.end() && other->start < endOf(*note) - kClashSeconds; ++other) {
        const bool clash = std::abs(keyOf(*note) - keyOf(*other)) == 1 && other->length > kClashSeconds;
        EXPECT_FALSE(clash && std::min(note->pitch, other->pitch) > kHigh) << "after " << other->start << " seconds";
      }
    }
  }
}

TEST_F(SoundsTest, AmbienceIsQuieterThanMusicButNeverSilent) {
  std::vector<AudioClip*> clips = ClipsIn("Ambience/");
  ASSERT_FALSE(clips.empty());
  for (AudioClip* clip : clips) {
    SCOPED_TRACE(clip->path());
    ASSERT_TRUE(clip->score());
    std::vector<std::int16_t> samples(90 * kSecond);  // each voice has repeated by then
    rt::ScorePlayer(clip->score(), 0, true).Play(samples);
    Levels levels = Measure(Samples(samples).subspan(kSecond), kSecond);  // it swells in its first second
    EXPECT_LT(levels.peak, -16);
    EXPECT_LT(levels.loudest, -36);
    EXPECT_GT(levels.softest, -54);
  }
}

using MenuMusicTest = kit::ApplicationTest;

TEST_F(MenuMusicTest, MusicPlaysInMainMenuAndIntro) {
  auto loudest = [] {
    EXPECT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
    Step(15);
    return std::ranges::max(rt::Audio::Record(1));
  };
  Launch();
  EXPECT_GT(loudest(), 0.03f);
  App::LoadNonGameScene("intro");
  RunUntilShown();
  Step(25);  // the menu's music has faded out
  EXPECT_GT(loudest(), 0.03f);
}

TEST_F(MenuMusicTest, LoadingScreensAreNotSilent) {
  Launch();
  ASSERT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
  rpg::MusicManager::FadeOutPlayingMusic(0);
  rt::World::current().LoadScene("empty");  // without the menu's fire
  Step(5);
  auto loudest = [] {
    rt::Audio::Record(1);
    Step(3);
    return std::ranges::max(rt::Audio::Record(1));
  };
  EXPECT_EQ(loudest(), 0);
  for (const char* kind : {"", "Chapter1", "Chapter2", "Chapter3"}) {
    App::CreateLoading(kind);
    EXPECT_GT(loudest(), 0) << kind;
  }
}

}  // namespace
