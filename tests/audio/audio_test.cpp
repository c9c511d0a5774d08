#include "runtime/audio/audio.h"

#include <unistd.h>

#include <cstring>

#include "kit/kit.h"
#include "runtime/audio/audio_device.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/files.h"
#include "runtime/scene/world.h"

using rt::Audio;
using rt::AudioClip;
using rt::AudioSource;
using rt::Resources;
using Lines = std::vector<std::string>;

namespace {

class AudioTest : public kit::PeerTest {
 protected:
  AudioClip* Clip(const std::string& members) {
    std::string path = "clip" + std::to_string(++m_clips);
    AddFile(path + ".asset.json", R"({"class": "rt.AudioClip", )" + members + "}");
    return Resources::Load<AudioClip>(path);
  }
  AudioSource& NewSource(AudioClip* clip = nullptr) {
    auto& made = world.Create("source").Add<AudioSource>();
    made._Clip = clip;
    return made;
  }

  int m_clips = 0;
  rt::World& world = rt::World::current();
  AudioClip* hum = Clip(R"("tones": [{"length": 2, "attack": 0, "hold": 1.99, "pitch": 500, "volume": 0.08}])");
  AudioSource& source = NewSource(hum);
  rt::AudioMixer& mixer = *Resources::Load<rt::AudioMixer>("Mixer/mixer");
};

std::string WaveFile(int format, int channels, int bits, const std::string& data) {
  auto number = [](std::size_t value, std::size_t bytes) {
    return std::string(reinterpret_cast<char*>(&value), bytes);
  };
  int frame = channels * bits / 8;
  return "RIFF" + number(36 + data.size(), 4) + "WAVEfmt " + number(16, 4) + number(format, 2) + number(channels, 2) +
         number(8000, 4) + number(8000 * frame, 4) + number(frame, 2) + number(bits, 2) + "data" +
         number(data.size(), 4) + data;
}

// The pitch between two times, by the rising zero crossings.
float PitchOf(const AudioClip& clip, float from, float to) {
  const std::vector<std::int16_t> samples = clip.samples();
  int crossings = 0;
  for (auto i = std::size_t(from * float(clip.rate())); i < std::size_t(to * float(clip.rate())); ++i)
    crossings += samples[i] < 0 && samples[i + 1] >= 0;
  return float(crossings) / (to - from);
}

int PeakOf(const AudioClip& clip, float from, float to) {
  const std::vector<std::int16_t> samples = clip.samples();
  auto at = [&](float time) { return samples.begin() + std::lround(time * float(clip.rate())); };
  auto [low, high] = std::minmax_element(at(from), at(to));
  return std::max<int>(-*low, *high);
}

}  // namespace

// --- clips

TEST_F(AudioTest, ReadsWaveFilesOfEveryBitDepth) {
  using namespace std::string_literals;
  struct Case {
    int format, channels, bits;
    std::string data;  // half up, half down
  };
  for (const Case& c : {Case{1, 1, 8, "\xC0\x40"}, Case{1, 2, 16, "\0\x40\0\xC0"s}, Case{1, 1, 24, "\0\0\x40\0\0\xC0"s},
                        Case{3, 1, 32, "\0\0\0\x3F\0\0\0\xBF"s}}) {
    std::string path = "wave" + std::to_string(c.bits);
    AddFile(path + ".wav", WaveFile(c.format, c.channels, c.bits, c.data));
    AudioClip* clip = Resources::Load<AudioClip>(path);
    ASSERT_TRUE(clip && clip->samples().size() == 2) << c.bits;
    EXPECT_FLOAT_EQ(clip->length(), 2.0f / 8000 / float(c.channels));
    EXPECT_NEAR(clip->samples()[0], 16384, 2);
    EXPECT_NEAR(clip->samples()[1], -16384, 2);
  }
}

TEST_F(AudioTest, EachBrokenClipLogsOneError) {
  std::string good = WaveFile(1, 1, 16, "abcd");
  for (std::string bytes :
       {std::string(), good.substr(0, 30), WaveFile(1, 0, 16, "abcd"), WaveFile(85, 1, 16, "abcd")}) {
    AddFile("broken.wav", bytes);
    EXPECT_EQ(Resources::Load<AudioClip>("broken"), nullptr);
  }
  for (const char* members : {R"("length": -1)", R"("tones": [{"pitch": 0}])", R"("tones": [{"start": -1}])",
                              R"("tones": [{"length": 1, "hold": 1}])", R"("parts": [{"pitch": 2}])"})
    EXPECT_EQ(Clip(members), nullptr) << members;
  EXPECT_EQ(log.errors().size(), 9u);
}

TEST_F(AudioTest, TonesSweepInPitchAndFadeOut) {
  for (std::string wave : {"Sine", "Triangle", "Square", "Saw"}) {
    AudioClip& clip = *Clip(R"("tones": [{"wave": ")" + wave +
                            R"(", "start": 1, "length": 2, "attack": 0.2, "hold": 1, "pitch": 400, "toPitch": 1600}])");
    EXPECT_EQ(clip.length(), 3);
    EXPECT_NEAR(PitchOf(clip, 1.9f, 2.1f), 800, 10) << wave;
    EXPECT_EQ(PeakOf(clip, 0, 1), 0);
    EXPECT_NEAR(PeakOf(clip, 1, 1.1f), 8192, 400);
    EXPECT_NEAR(PeakOf(clip, 1.2f, 2.2f), 16384, 100);
    EXPECT_LT(PeakOf(clip, 2.95f, 3), 10);
  }
}

TEST_F(AudioTest, NoiseDoesNotAffectGameRandomNumbers) {
  rt::RandomEngine before = rt::randomEngine();
  AudioClip& noise = *Clip(R"("tones": [{"wave": "Noise", "length": 2, "hold": 1.9, "pitch": 100, "toPitch": 6400}])");
  EXPECT_GT(PitchOf(noise, 1.6f, 1.8f), 3 * PitchOf(noise, 0.1f, 0.3f));
  EXPECT_TRUE(rt::randomEngine() == before);
}

TEST_F(AudioTest, MuffleCutsHighTonesAndFlutterVariesVolume) {
  auto tone = [&](std::string more) { return Clip(R"("tones": [{"length": 2, "hold": 1.9, )" + more + "}]"); };
  AudioClip& growl = *tone(R"("flutter": 2)");
  EXPECT_GT(PeakOf(growl, 0.99f, 1.01f), 4 * PeakOf(growl, 1.24f, 1.26f));
  EXPECT_GT(PeakOf(*tone(R"("pitch": 100, "muffle": 500)"), 1, 1.1f), 15000);
  EXPECT_LT(PeakOf(*tone(R"("pitch": 4000, "muffle": 500)"), 1, 1.1f), 500);
}

TEST_F(AudioTest, GrainsAreShortHitsAtUnevenTimes) {
  AudioClip& embers = *Clip(R"("tones": [{"wave": "Noise", "length": 4, "hold": 3.9, "pitch": 3000, "grains": 10}])");
  std::vector<int> pauses{0};  // hundredths of a second
  for (int i = 0; i < 400; ++i) {
    bool isSilent = PeakOf(embers, float(i) / 100, float(i + 1) / 100) < 50;
    if (isSilent) ++pauses.back();
    else if (pauses.back() > 0) pauses.push_back(0);
  }
  EXPECT_NEAR(double(pauses.size()), 35, 10);
  EXPECT_GT(std::ranges::max(pauses), 20);
}

TEST_F(AudioTest, PartPlaysOtherClipHigherAndSofter) {
  AudioClip& clip = *Clip(R"("parts": [{"clip": "clip1", "start": 0.5, "pitch": 2, "volume": 0.5}])");
  EXPECT_EQ(clip.length(), 0.5f + hum->length() / 2);
  EXPECT_EQ(PeakOf(clip, 0, 0.5f), 0);
  EXPECT_NEAR(PitchOf(clip, 0.6f, 1.4f), 1000, 10);
  EXPECT_NEAR(PeakOf(clip, 0.6f, 1.4f), PeakOf(*hum, 0.2f, 1.8f) / 2, 20);
}

// --- without a device

TEST_F(AudioTest, PlaybackPositionAdvancesWhileGameIsPaused) {
  rt::Clock::current().timeScale = 0;
  EXPECT_TRUE(source.PlayDelayed(0.5f));
  for (float position : {0.0f, 0.5f, 1.0f, 1.5f}) {
    Step(1, 0.5f);
    EXPECT_TRUE(source.IsPlayingClip(hum));
    EXPECT_EQ(source.playPosition(), position);
  }
  Step(1, 9);
  EXPECT_FALSE(source.isPlaying());
  EXPECT_EQ(source.playPosition(), 2) << "who waits for the last second sees it also after a long frame";

  source._Loop = true;
  source.Play();
  Step(1, 6.5f);
  EXPECT_EQ(source.playPosition(), 0.5f);
  EXPECT_FALSE(source.IsPlayingClip(Clip(R"("length": 2)")));
  source.Stop();
  EXPECT_FALSE(source.isPlaying());
  EXPECT_EQ(source.playPosition(), 0);
  EXPECT_EQ(log.lines(), Lines{});
}

TEST_F(AudioTest, NothingPlaysWithoutClipOrWhileInactive) {
  EXPECT_FALSE(source.PlayOneShot(nullptr));
  EXPECT_TRUE(source.PlayOneShot(hum) && source.Play());
  source.object().SetActive(false);
  EXPECT_FALSE(source.isPlaying() || source.Play() || source.PlayOneShot(hum));

  source.object().SetActive(true);
  EXPECT_TRUE(source.isPlaying());
  Resources::Unload(hum);
  EXPECT_FALSE(source.isPlaying() || source.Play() || source.IsPlayingClip(nullptr));
}

namespace test {
class Announcer : public rt::Component {
  RT_CLASS(Announcer, rt::Component)
 public:
  void OnCreate() override { Get<AudioSource>()->Play(); }
};
}  // namespace test
RT_DESCRIBE(test::Announcer) {}

TEST_F(AudioTest, CopiedSourcesPlayOnCreation) {
  AddFile("bell.object.json", R"({"name": "bell",
    "AudioSource": {"_Clip": "Sounds/coin", "_Group": "Mixer/sound"}})");
  AudioSource& bell = *world.Copy(*Resources::Load<AudioSource>("bell"));
  EXPECT_TRUE(bell.isPlaying());
  EXPECT_EQ(bell._Group.get(), mixer.FindGroup("Master/Sound"));

  bell._PlayOnActivation = false;
  EXPECT_FALSE(world.Copy(bell)->isPlaying());
  bell.object().Add<test::Announcer>();
  EXPECT_TRUE(world.Copy(bell)->isPlaying());
}

TEST_F(AudioTest, MixerVolumesCanBeSetAndRead) {
  EXPECT_TRUE(mixer.SetFloat("music_volume", -20));
  EXPECT_EQ(mixer.GetFloat("music_volume"), -20);
  EXPECT_EQ(mixer.GetFloat("sound_volume"), 0);
  EXPECT_FALSE(mixer.SetFloat("other", 1) || mixer.GetFloat("") || mixer.FindGroup("Music"));
  mixer.FindGroup("Master")->volume = -20;
  EXPECT_FLOAT_EQ(mixer.FindGroup("Master/Music")->gain(), 0.01f);

  AddFile("a.asset.json", R"({"class": "rt.AudioGroup", "parent": "b"})");
  AddFile("b.asset.json", R"({"class": "rt.AudioGroup", "parent": "a"})");
  EXPECT_EQ(Resources::Load<rt::AudioGroup>("a"), nullptr);
}

TEST_F(AudioTest, OnlyOneListenerIsActive) {
  auto& first = world.Create("first").Add<rt::AudioListener>();
  EXPECT_EQ(log.lines(), Lines{});
  auto& second = world.Create("second").Add<rt::AudioListener>();
  EXPECT_TRUE(log.Has("only first hears"));
  first.SetEnabled(false);
  EXPECT_EQ(rt::AudioListener::current(), &second);
}

TEST_F(AudioTest, MissingSoundCardLogsOneLine) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a new process: the library reads its settings once
  auto withoutCard = [&] {
    setenv("SDL_AUDIODRIVER", "alsa", 1);
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
    bool opened = Audio::Open();
    source.Play();
    Step(5);
    std::fprintf(stderr, "opened %d, playing %d, lines %zu", opened, source.isPlaying(), log.lines().size());
    _exit(0);
  };
  EXPECT_EXIT(withoutCard(), testing::ExitedWithCode(0), "^opened 0, playing 1, lines 1$");
}

TEST_F(AudioTest, SoundCardPlaysWhileGameHangsAndEndsWithoutClick) {
  kit::TemporaryFolder folder;
  const std::string file = folder.path() + "/heard";
  setenv("SDL_AUDIODRIVER", "disk", 1);  // a card that writes down what it gets
  setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
  const bool opened = Audio::Open();
  unsetenv("SDL_AUDIODRIVER");
  ASSERT_TRUE(opened);
  std::size_t from = 0;  // bytes
  auto loudest = [&] {
    const std::string bytes = rt::ReadFile(file);
    std::vector<float> heard((bytes.size() - from) / sizeof(float) + 1);
    std::memcpy(heard.data(), bytes.data() + from, (heard.size() - 1) * sizeof(float));
    return std::ranges::max(heard);
  };
  auto waitForSound = [&] {  // its time is the real one
    for (int tries = 0; tries < 500 && loudest() < 0.1f; ++tries) usleep(10'000);
    return loudest();
  };
  source.PlayOneShot(Clip(R"("tones": [{"length": 0.05}])"));
  Step();
  EXPECT_GT(waitForSound(), 0.1f) << "a click would be over after the next frame";
  Step(5);
  usleep(200'000);
  from = rt::ReadFile(file).size() / sizeof(float) * sizeof(float);

  source._Clip = Clip(R"("tones": [{"length": 300, "hold": 299}])");  // takes long to synthesise
  source.Play();
  auto threadSeconds = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
  };
  const double start = threadSeconds();
  Step();
  EXPECT_LT(threadSeconds() - start, 0.05) << "the frame waits for the sound";
  EXPECT_TRUE(Audio::Record(1).empty());
  while (!source._Clip->isReady()) usleep(10'000);
  Step();
  EXPECT_GT(waitForSound(), 0.1f);
  Audio::Close();
  const std::string bytes = rt::ReadFile(file);
  float last = 1;
  std::memcpy(&last, bytes.data() + bytes.size() - sizeof last, sizeof last);
  EXPECT_NEAR(last, 0, 1e-3f) << "the game ends in a click";
}

// --- what comes out of the speakers

class HearingTest : public AudioTest {
 protected:
  struct Heard {
    float left = 0, right = 0;
    float both() const { return std::hypot(left, right); }
  };

  void SetUp() override {
    ASSERT_TRUE(Audio::Open(Audio::Output::Memory));
    source._Loop = true;
    source.Play();
    full = Listen().both();
    ASSERT_GT(full, 0.1f);
  }
  // A frame of 0.1 seconds, and the loudness of its second half: the first lets changes settle.
  Heard Listen() {
    Step(1, 0);
    Audio::Record(0.05f);
    std::vector<float> samples = Audio::Record(0.05f);
    Step(1, 0.1f);
    float sums[2] = {};
    for (std::size_t i = 0; i < samples.size(); ++i) sums[i % 2] += samples[i] * samples[i] * 2 / float(samples.size());
    return {std::sqrt(sums[0]), std::sqrt(sums[1])};
  }

  rt::Transform& ears = world.Create("ears").Add<rt::AudioListener>().transform();
  float full = 0;
};

TEST_F(HearingTest, PansTowardsSideOfSource) {
  struct Case {
    rt::Vec3 offset;
    float heading;
    int side;
  };
  source._Positional = true;
  ears.SetPosition({100, 0, -50});
  for (Case c : {Case{{6, 0, 0}, 0, 1},
                 {{-6, 0, 0}, 0, -1},
                 {{0, 0, 6}, 0, 0},
                 {{0, 0, 6}, 90, -1},
                 {{0, 0, -6}, 90, 1},
                 {{6, 0, 0}, 180, -1},
                 {{0, -1, 0}, 0, 0}}) {
    ears.SetRotation(rt::Quat::Euler(0, c.heading, 0));
    source.transform().SetPosition(ears.position() + c.offset);
    auto [left, right] = Listen();
    if (c.side == 0) EXPECT_NEAR(left / right, 1, 0.01f);
    else EXPECT_GT(c.side > 0 ? right / left : left / right, 3) << c.offset.x << " " << c.heading;
  }
}

TEST_F(HearingTest, SoundsStopWithoutClick) {
  AddFile("Music/Instruments/hum.asset.json", R"({"class": "rt.Instrument", "layers": [{"harmonics": [1]}]})");
  AddFile("piece.score", "tempo 60\nvoice v hum 2 0\npart a\nchords: C\nv: c5");
  // A click is far steeper than the wave before it.
  auto steepest = [](float seconds) {
    const std::vector<float> samples = Audio::Record(seconds);
    float slope = 0;
    for (std::size_t i = 2; i < samples.size(); ++i) slope = std::max(slope, std::abs(samples[i] - samples[i - 2]));
    return slope;
  };
  AudioSource& crowd = NewSource();
  AudioClip* silence = Clip(R"("length": 0.3)");
  const std::pair<const char*, std::function<void(AudioSource&)>> kEnds[]{
      {"stopped", [](AudioSource& one) { one.Stop(); }},
      {"begun again", [](AudioSource& one) { one.Play(); }},
      {"destroyed", [](AudioSource& one) { rt::World::current().DestroyImmediate(&one.object()); }},
      {"with another clip", [&](AudioSource& one) { one._Clip = silence, one.Play(); }},
      {"inaudible", [](AudioSource& one) { one._Volume = 0; }},
      {"crowded out",
       [&](AudioSource& one) {
         one._Priority = 200;
         for (std::size_t i = 0; i < rt::AudioDevice::kMaxVoices; ++i) crowd.PlayOneShot(silence);
       }},
  };
  source.Stop();
  for (AudioClip* clip : {hum, Resources::Load<AudioClip>("piece")})
    for (const auto& [how, end] : kEnds) {
      Step(5, 0.1f);
      steepest(0.5f);
      rt::Ref<AudioSource> one = &NewSource(clip);
      one->Play();
      Step(5, 0);  // a score is synthesised bit by bit
      steepest(0.3f);
      const float wave = steepest(0.2005f);  // ends when the wave is at a peak
      ASSERT_GT(wave, 0.005f);
      Step(1, 0.5f);
      end(*one);
      Step(1, 0);
      EXPECT_LT(steepest(0.1f), 2.5f * wave) << how << " " << clip->path();
      if (one) world.DestroyImmediate(&one->object());
    }
}

TEST_F(HearingTest, OnlyPositionalSourcesFadeWithDistance) {
  source._NearDistance = 10;
  source._FarDistance = 30;
  auto at = [&](float z) {
    source.transform().SetPosition({0, 0, z});
    return Listen().both();
  };
  EXPECT_NEAR(at(500) / full, 1, 0.01f);
  source._Positional = true;
  float near = at(10);
  EXPECT_NEAR(near / full, 1, 0.1f);
  EXPECT_NEAR(at(20) / near, 0.25f, 0.02f);
  EXPECT_LT(at(30), 1e-4f);
  EXPECT_TRUE(source.isPlaying());
  EXPECT_GT(at(-10), near / 2);
  EXPECT_LT(at(-10), near) << "behind is softer than ahead";
}

TEST_F(HearingTest, SourceVolumeIsScaledByMixerVolume) {
  source._Group = mixer.FindGroup("Master/Sound");
  source._Volume = 0.5f;
  mixer.SetFloat("music_volume", -80);
  EXPECT_NEAR(Listen().both() / full, 0.5f, 0.005f);
  mixer.SetFloat("sound_volume", -20);
  EXPECT_NEAR(Listen().both() / full, 0.05f, 0.001f);
  mixer.SetFloat("sound_volume", -80);
  EXPECT_LT(Listen().both(), 1e-6f);
}

TEST_F(HearingTest, OneShotsMixWithLoopUntilSourceIsDestroyed) {
  auto beep = [&](std::string pitch) {
    return Clip(R"("tones": [{"length": 9, "hold": 8, "volume": 0.08, "pitch": )" + pitch + "}]");
  };
  source._Volume = 0.5f;
  source.PlayOneShot(beep("800"));
  source.PlayOneShot(beep("1300"));
  EXPECT_NEAR(Listen().both() / full, std::sqrt(3.0f) / 2, 0.02f);
  EXPECT_TRUE(source.IsPlayingClip(hum));
  source.Stop();
  EXPECT_NEAR(Listen().both() / full, std::sqrt(2.0f) / 2, 0.02f);
  world.DestroyImmediate(&source.object());
  EXPECT_LT(Listen().both(), 1e-4f);
}

TEST_F(HearingTest, EqualSoundsAtOnceAreAsLoudAsOne) {
  source.Stop();
  AudioSource& crowd = NewSource();
  for (int i = 0; i < 20; ++i) crowd.PlayOneShot(hum);
  EXPECT_NEAR(Listen().both() / full, 1, 0.01f);
}

TEST_F(HearingTest, LoopIsNoLouderAfterAnotherHasStopped) {
  AudioSource& other = NewSource(hum);
  other._Loop = true;
  other._Positional = source._Positional = true;
  ears.SetPosition({10, 0, 0});
  source.transform().SetPosition({20, 0, 0});
  other.Play();
  source.Play();  // in the same frame
  const float before = Listen().right;
  other.Stop();
  EXPECT_NEAR(Listen().right / before, 1, 0.1f);
}

TEST_F(HearingTest, SoundInWorldVariesInPitchEachTimeUnlessItLoops) {
  source._Clip = Clip(R"("tones": [{"length": 2, "hold": 1.9, "pitch": 1000}])");
  auto waves = [&] {  // counts the waves of a second by their rising zero crossings
    source.Play();
    Step(1, 0);
    const std::vector<float> samples = Audio::Record(1);
    Step(1, 0.3f);
    int count = 0;
    for (std::size_t i = 2; i < samples.size(); i += 2) count += samples[i - 2] < 0 && samples[i] >= 0;
    return count;
  };
  auto lowestAndHighest = [&](bool positional, bool loop) {
    source._Positional = positional;
    source._Loop = loop;
    const int heard[]{waves(), waves(), waves(), waves(), waves(), waves()};
    return std::pair(std::ranges::min(heard), std::ranges::max(heard));
  };
  const auto [low, high] = lowestAndHighest(true, false);
  EXPECT_GT(high - low, 20);
  EXPECT_TRUE(low > 950 && high < 1050) << low << " to " << high;
  for (const auto& [positional, loop] : {std::pair(true, true), {false, false}}) {
    const auto [lowest, highest] = lowestAndHighest(positional, loop);
    EXPECT_LE(highest - lowest, 1) << (loop ? "loop" : "button");
  }
}

TEST_F(HearingTest, LoopStaysInTimeWhileInaudible) {
  source._Clip = Clip(R"("length": 0.4, "tones": [{"start": 0.2, "length": 0.1, "hold": 0.09}])");
  source.PlayDelayed(0.2f);
  std::string heard;
  for (int i = 0; i < 14; ++i) {
    source._Volume = i < 7 || i > 10 ? 1 : 0;  // without a channel for a while
    heard += Listen().both() > full / 2 ? '#' : '.';
  }
  EXPECT_EQ(heard, "....#.......#.");
}

TEST_F(HearingTest, ImportantSoundsPlayWhenChannelsRunOut) {
  AudioSource& crowd = NewSource();
  for (std::size_t i = 0; i < rt::AudioDevice::kMaxVoices + 5; ++i) crowd.PlayOneShot(Clip(R"("length": 1)"));
  source._Priority = 200;
  EXPECT_LT(Listen().both(), 1e-4f);
  EXPECT_TRUE(source.isPlaying());
  source._Priority = 0;
  source._Volume = 0.5f;
  EXPECT_NEAR(Listen().both() / full, 0.5f, 0.01f);
}

TEST_F(HearingTest, StereoClipKeepsItsSidesUnlessPositional) {
  std::string leftOnly;
  for (int i = 0; i < 800; ++i) leftOnly += {'\0', i % 16 < 8 ? '\x20' : '\xE0', '\0', '\0'};
  AddFile("left.wav", WaveFile(1, 2, 16, leftOnly));
  source._Clip = Resources::Load<AudioClip>("left");
  source.Play();
  source.transform().SetPosition({6, 0, 0});
  Heard flat = Listen();
  EXPECT_GT(flat.left, 100 * flat.right);
  source._Positional = true;
  Heard placed = Listen();
  EXPECT_GT(placed.right, 3 * placed.left);
}
