// Hears the game as a player does, and measures it as broadcasters do (EBU R 128): loudness in LUFS, true peaks in dB.
#include <ebur128.h>

#include "engine/sound/sound.h"
#include "places.h"
#include "runtime/audio/audio.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace story {
namespace {

class Meter {
 public:
  void Add(std::span<const float> samples) {
    ebur128_add_frames_float(m_state.get(), samples.data(), samples.size() / 2);
    m_pairs += samples.size() / 2;
    double lufs = 0;
    ebur128_loudness_momentary(m_state.get(), &lufs);
    m_loudestMoment = std::max(m_loudestMoment, lufs);
  }
  double seconds() const { return double(m_pairs) / kRate; }
  double loudness() const {
    double lufs = 0;
    ebur128_loudness_global(m_state.get(), &lufs);
    return lufs;
  }
  double loudestMoment() const { return m_loudestMoment; }  // the loudness of the loudest 0.4 s, in LUFS
  double peak() const {
    double left = 0, right = 0;
    ebur128_true_peak(m_state.get(), 0, &left);
    ebur128_true_peak(m_state.get(), 1, &right);
    return 20 * std::log10(std::max(left, right));
  }

 private:
  static constexpr unsigned long kRate = 44100;
  struct End {
    void operator()(ebur128_state* state) const { ebur128_destroy(&state); }
  };
  std::unique_ptr<ebur128_state, End> m_state{ebur128_init(2, kRate, EBUR128_MODE_I | EBUR128_MODE_TRUE_PEAK)};
  std::size_t m_pairs = 0;
  double m_loudestMoment = -HUGE_VAL;
};

class Loudness : public Party {
 protected:
  Loudness() {
    Prepare([this] {
      ASSERT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
      rt::World::current().RegisterStep(rt::World::Stage::Draw, [this] {
        const std::vector<float> samples = rt::Audio::Record(rt::Clock::current().unscaledDelta);
        if (hear) hear(samples);
      });
    });
  }

  void TalkInTheQueue(Player& player) {
    player.Use("npc_queuer");
    Wait(15);  // as long as one reads
    player.Listen({1, 1, 1});
  }
  void FightTheKeeper(Player& player) {
    player.WalkTo("keeper", 3);
    OnlyStrike(player, "keeper", 1.7f);
  }

  std::function<void(std::span<const float>)> hear;  // every frame
};

TEST_F(Loudness, AveragesMinus23LufsWithoutOverload) {
  Player& player = Arrive(kTollYard);
  Meter evening, part;
  std::string parts;
  hear = [&](auto samples) { evening.Add(samples), part.Add(samples); };
  auto end = [&](std::string_view name) {
    parts += fmt::format("{}: {:.0f} s, {:.1f} LUFS, {:.1f} dB\n", name, part.seconds(), part.loudness(), part.peak());
    part = {};
  };
  Restart(machine());
  Wait(30);
  end("menu");
  player.Press("_Single/Slot0");
  UntilShown();
  TalkInTheQueue(player);
  end("talk");
  player.WalkTo("shrine", 2);
  Wait(20);
  end("walk");
  player.Fight(20);
  end("fight");
  FightTheKeeper(player);
  end("boss");
  EXPECT_GT(evening.seconds(), 100) << parts;
  EXPECT_NEAR(evening.loudness(), -23, 2) << parts;

  for (const std::string& file : rt::Resources::ListFiles("Sounds/Creatures/"))  // louder than any fight
    rpg::Sound::Play2DSound(rt::Resources::Load<rt::AudioClip>(file.substr(0, file.find('.'))));
  Wait(2);
  end("all cries at once");
  EXPECT_LT(evening.peak(), -1) << parts;
  EXPECT_LT(evening.loudestMoment(), -13) << parts;
}

TEST_F(Loudness, TreasureIsNoLouderThanFight) {
  Player& player = Arrive(kTollYard);
  Meter treasure, fight;
  player.Attack(player.Nearest("hp_bush"));
  hear = [&](auto samples) { treasure.Add(samples); };
  player.Use("takings");
  Wait(2);
  hear = [&](auto samples) { fight.Add(samples); };
  FightTheKeeper(player);
  EXPECT_LT(treasure.loudestMoment(), fight.loudestMoment());
  EXPECT_LT(treasure.loudness(), fight.loudness());
}

// Music and sounds are heard in turns, a second each.
TEST_F(Loudness, SoundsExceedMusicInFightButNotInDialogue) {
  Player& player = Arrive(kTollYard);
  const float soundVolume = rpg::Sound::soundVolume(), musicVolume = rpg::Sound::musicVolume();
  std::optional<Meter> music, sounds;
  hear = [&](auto samples) {
    const double time = rt::Clock::current().unscaledTime;
    const bool musicsTurn = std::int64_t(time) % 2 == 0;
    rpg::Sound::SetMusicVolume(musicsTurn ? musicVolume : 0);
    rpg::Sound::SetSoundVolume(musicsTurn ? 0 : soundVolume);
    if (time - std::floor(time) > 0.15) (musicsTurn ? music : sounds)->Add(samples);  // the change has settled
  };
  auto soundsAboveMusic = [&](auto play) {
    music.emplace(), sounds.emplace();
    play();
    return sounds->loudness() - music->loudness();
  };
  EXPECT_LT(soundsAboveMusic([&] { TalkInTheQueue(player); }), 0);
  soundsAboveMusic([&] { player.WalkTo("keeper", 3); });
  EXPECT_GT(soundsAboveMusic([&] { OnlyStrike(player, "keeper", 1.7f); }), 6);
}

}  // namespace
}  // namespace story
