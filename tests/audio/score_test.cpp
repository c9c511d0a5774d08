#include "runtime/audio/score.h"

#include <unistd.h>

#include "kit/kit.h"
#include "runtime/audio/audio.h"
#include "runtime/audio/audio_source.h"
#include "runtime/audio/orchestra.h"
#include "runtime/audio/score_player.h"
#include "runtime/scene/world.h"

using rt::Audio;
using rt::AudioClip;
using rt::Score;

namespace {

class ScoreTest : public kit::PeerTest {
 protected:
  ScoreTest() {
    AddFile("Music/Instruments/plain.asset.json",
            R"({"class": "rt.Instrument", "layers": [{"harmonics": [1, 0, 0]}]})");
  }
  // A beat is a second. `text` begins in line 4.
  AudioClip* Piece(const std::string& text) {
    std::string path = "piece" + std::to_string(++m_pieces);
    AddFile(path + ".score", "tempo 60  # slow\nbeats 2\nvoice v plain 1 -1 g3\n" + text);
    return rt::Resources::Load<AudioClip>(path);
  }

  int m_pieces = 0;
};

// Of the left side.
template <class Sample>
float PitchOf(const std::vector<Sample>& pairs, float rate, float from, float to) {
  int crossings = 0;
  for (auto i = std::size_t(from * rate); i < std::size_t(to * rate); ++i)
    crossings += pairs[2 * i] < 0 && pairs[2 * i + 2] >= 0;
  return float(crossings) / (to - from);
}

std::vector<std::int16_t> Perform(const AudioClip& clip, float from, bool loop, std::size_t seconds) {
  std::vector<std::int16_t> samples(2 * seconds * Score::kSampleRate);
  rt::ScorePlayer(clip.score(), from, loop).Play(samples);
  return samples;
}

}  // namespace

TEST_F(ScoreTest, ParsesMusicNotation) {
  struct Case {
    std::string part, notes;  // key@start+length; 60 is c4
  };
  for (const Case& c : {
           Case{"chords: C | C\nv: c4 . f#4 bb3 | - b3", "60@0+0.5 66@1+0.5 58@1.5+1.5 59@3+1 "},
           Case{"chords: C | F\nv: 1+2+3 4", "55@0+1 60@0+1 64@0+1 67@1+1 57@2+1 60@2+1 65@2+1 69@3+1 "},
           Case{"chords: Csus4 C\nv: 2+3", "60@0+2 65@0+1 64@1+1 "},
           Case{"chords: Bbm7\nv: 1 2 3 4", "56@0+0.5 58@0.5+0.5 61@1+0.5 65@1.5+0.5 "},
           Case{"chords: G/B - - F#dim\nv: R F O F", "59@0+0.5 62@0.5+0.5 71@1+0.5 72@1.5+0.5 "},
           Case{"p = c4\nq = p | p +2\nchords: C | - | - | -\nv: q -12 | x | .", "48@0+2 50@2+2 55@4+2 "},
           Case{"p = C\nchords: p +2\nv: R\npart b\nchords: p\nv: R", "62@0+2 60@2+2 "},
       }) {
    AudioClip* clip = Piece("part a\n" + c.part);
    ASSERT_TRUE(clip) << c.part;
    std::string notes;
    for (const Score::Note& note : clip->score()->notes)
      notes += fmt::format("{:.0f}@{}+{} ", 69 + 12 * std::log2(note.pitch / 440), note.start, note.length);
    EXPECT_EQ(notes, c.notes) << c.part;
  }
}

TEST_F(ScoreTest, MistakeIsReportedWithLineNumber) {
  for (auto [text, said] : std::initializer_list<std::pair<const char*, const char*>>{
           {"", "no notes"},
           {"tempo 0", "line 4: expected a number"},
           {"voice w kazoo 1 0", "line 4: there is no instrument"},
           {"v: c4", "line 4: a part's chords come first"},
           {"chords: Cmin", "line 4: no chord is of the kind"},
           {"chords: . C", "line 4: a part begins with a chord"},
           {"chords: C\nbeats 3", "line 5: expected a part"},
           {"chords: C\nw: c4", "line 5: there is no voice"},
           {"chords: C\nv: c4 d4 e4", "line 5: bar 1 has 3 steps for 2 beats"},
           {"chords: C | C | C\nv: c4 | d4", "line 5: 2 bars don't fill"},
           {"chords: C\nv: c4 |", "line 5: a bar is empty"},
           {"chords: C\nv: - c4", "line 5: there is nothing to hold"},
           {"chords: C\nv: h4", "line 5: \"h4\" begins with no note"},
           {"chords: C\nv: b8", "line 5: b8 is too high"}}) {
    EXPECT_EQ(Piece(text), nullptr) << text;
    EXPECT_TRUE(log.Has(said)) << said;
  }
}

TEST_F(ScoreTest, MusicPlaysInTuneFromAnyPositionAndEndsSilently) {
  auto samples = Perform(*Piece("chords: C | C\nv: a4 - | - a3"), 2, false, 3);
  EXPECT_NEAR(PitchOf(samples, Score::kSampleRate, 0, 1), 440, 1.5f) << "a note that began earlier";
  EXPECT_NEAR(PitchOf(samples, Score::kSampleRate, 1.2f, 1.7f), 220, 2.5f);
  EXPECT_EQ(samples[2 * 100 + 1], 0) << "the voice stands on the left";
  EXPECT_LT(*std::max_element(samples.begin() + 2 * (2 * Score::kSampleRate - 100), samples.end()), 40);
}

TEST_F(ScoreTest, RecordedInstrumentPlaysInTuneAndStopsInTime) {
  // An ocarina, whose tone is nearly a sine
  AddFile("Music/Instruments/ocarina.asset.json", R"({"class": "rt.Instrument", "recording": {"program": 79}})");
  auto samples = Perform(*Piece("voice o ocarina 1 0\npart a\nchords: C | C\no: a4 a5 | ."), 0, false, 4);
  EXPECT_NEAR(PitchOf(samples, Score::kSampleRate, 0.2f, 0.9f), 440, 5);
  EXPECT_NEAR(PitchOf(samples, Score::kSampleRate, 1.2f, 1.9f), 880, 10);
  EXPECT_LT(*std::max_element(samples.begin() + 2 * 3 * Score::kSampleRate, samples.end()), 40);

  AudioClip* held = Piece("voice o ocarina 1 0\npart a\nchords: C | C\no: a4 - | -");
  Perform(*held, 0, false, 1);
  samples = Perform(*held, 0, false, 1);
  EXPECT_LT(*std::max_element(samples.begin(), samples.begin() + 100), 300)
      << "the piece before was cut off, and rings on";
}

TEST_F(ScoreTest, SlowInstrumentIsOnFirstBeat) {
  AddFile("Music/Instruments/flute.asset.json", R"({"class": "rt.Instrument", "recording": {"program": 73}})");
  auto samples = Perform(*Piece("voice f flute 1 1\npart a\nchords: C\nv: a4\nf: a4"), 0, false, 1);
  auto onset = [&](std::size_t side) {  // seconds until a third of the full volume
    auto at = [&](std::size_t i) { return std::abs(int(samples[2 * i + side])); };
    int loudest = 0;
    for (std::size_t i = 0; i < samples.size() / 2; ++i) loudest = std::max(loudest, at(i));
    std::size_t first = 0;
    while (at(first) < loudest / 3) ++first;
    return float(first) / Score::kSampleRate;
  };
  EXPECT_NEAR(onset(1), onset(0), 0.02);
}

TEST_F(ScoreTest, AmbienceDoesNotWaitForRecordedInstruments) {
  AddFile("Music/Instruments/ocarina.asset.json", R"({"class": "rt.Instrument", "recording": {"program": 79}})");
  const AudioClip& synthesised = *Piece("part a\nchords: C\nv: a4");
  const AudioClip& recorded = *Piece("voice o ocarina 1 0\npart a\nchords: C\nv: a4\no: a4");
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a new process, since the instruments are loaded only once
  auto whileLoading = [&] {
    rt::Orchestra::LoadAhead();
    const bool ready = synthesised.isReady(), waits = !recorded.isReady();
    std::fprintf(stderr, "ready %d, waits %d", ready, waits);
    _exit(0);
  };
  EXPECT_EXIT(whileLoading(), testing::ExitedWithCode(0), "^ready 1, waits 1$");
}

TEST_F(ScoreTest, LoopSoundsLikeRepeatedScore) {
  std::string part = "room 1\npart a\nchords: C\nv: . . . e4\n";
  auto looped = Perform(*Piece(part), 0, true, 3), written = Perform(*Piece(part + part), 0, false, 3);
  EXPECT_GT(*std::max_element(looped.begin() + 2 * 2 * Score::kSampleRate, looped.end()), 1000) << "it rings on";
  EXPECT_TRUE(looped == written);
}

TEST_F(ScoreTest, MusicSurvivesLongFramesAndFreesItsChannel) {
  ASSERT_TRUE(Audio::Open(Audio::Output::Memory));
  auto& source = rt::World::current().Create("band").Add<rt::AudioSource>();
  auto hear = [&](int frames, float seconds) {
    std::vector<float> heard;
    for (int i = 0; i < frames; ++i) {
      Step(1, 0);
      std::ranges::copy(Audio::Record(seconds), std::back_inserter(heard));
      Step(1, seconds);
    }
    return heard;
  };
  auto pitch = [](const std::vector<float>& heard, float from) { return PitchOf(heard, 44100, from, from + 0.5f); };
  source._Clip = Piece("chords: C\nv: a4 a5");
  source._Loop = true;
  source.Play();
  std::vector<float> heard = hear(40, 0.1f);
  for (float second : {0.0f, 1.0f, 2.0f, 3.0f})
    EXPECT_NEAR(pitch(heard, second + 0.3f), int(second) % 2 ? 880 : 440, 3);
  EXPECT_NEAR(pitch(hear(1, 5), 1.3f), 880, 3) << "a long frame is bridged";
  EXPECT_GT(pitch(hear(6, 0.1f), 0), 400) << "and after one that was too long it goes on";
  source.Play();
  EXPECT_NEAR(pitch(hear(1, 2.9f), 2.2f), 440, 3) << "the first frame may be a long one, too";

  source._Loop = false;
  source.Play();
  heard = hear(30, 0.1f);
  EXPECT_NEAR(pitch(heard, 1.2f), 880, 3);
  EXPECT_LT(*std::max_element(heard.end() - 2 * 40000, heard.end()), 1e-4f);

  AddFile("beep.asset.json", R"({"class": "rt.AudioClip", "tones": [{"length": 2, "pitch": 600}]})");
  source.PlayOneShot(rt::Resources::Load<AudioClip>("beep"));
  EXPECT_NEAR(pitch(hear(6, 0.1f), 0.05f), 600, 3);
}
