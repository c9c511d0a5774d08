#include "engine/sound/sound.h"

#include "engine/effects/auto_effect.h"
#include "engine/effects/particles.h"
#include "engine/sound/auto_sound.h"
#include "engine/sound/music_manager.h"
#include "foundation/game_time.h"
#include "kit/allocations.h"
#include "runtime/audio/audio.h"
#include "runtime/render/particle_system.h"
#include "template_test.h"

namespace {

using rpg::MusicManager;
using rpg::Sound;
using rpg::Sound3DRange;
using rt::AudioSource;
using rt::Resources;
using rt::Vec3;

struct SoundTest : test::TemplateTest {
  SoundTest() {
    AddFile("two.asset.json", R"({"class": "rt.AudioClip", "length": 2})");
    AddFile("four.asset.json", R"({"class": "rt.AudioClip", "length": 4})");
    two = Resources::Load<rt::AudioClip>("two");
    four = Resources::Load<rt::AudioClip>("four");
    auto source = [](std::string name) { return Resources::Load<rt::SceneObject>("Sounds/Sources/" + name); };
    Sound::Init(Resources::Load<rt::AudioMixer>("Mixer/mixer"), {source("default"), source("near"), source("far")});
    MusicManager::Init(Sound::musicGroup());
  }

  // In frames of an eighth of a second, which add up exactly.
  static void Wait(float seconds) {
    for (; seconds > 0; seconds -= 0.125f) {
      Step(1, 0.125f);
      vald::GameTime::Update(false);
      MusicManager::Update(0.125f);
    }
  }
  static float Lifetime(rt::Ref<rt::Object> object) {
    float seconds = 0;
    for (; object && seconds < 10; seconds += 0.125f) Wait(0.125f);
    return seconds;
  }
  AutoSound* Play(float delay, bool loop, bool keepAlive, Sound3DRange range = Sound3DRange::Default) {
    return Sound::PlaySoundAtPoint(two, {1, 2, 3}, delay, loop, range, keepAlive);
  }
  AudioSource& Track(int number) { return *world.Find(fmt::format("@music{}", number))->Get<AudioSource>(); }

  rt::AudioClip *two, *four;
};

TEST_F(SoundTest, FanfareIsHeardAlone) {
  AddFile("Music/Instruments/plain.asset.json", R"({"class": "rt.Instrument", "layers": [{"harmonics": [1]}]})");
  auto score = [&](std::string name) {
    AddFile(name + ".score", "tempo 60\nvoice v plain 1 0\npart a\nchords: C\nv: c4");
    return Resources::Load<rt::AudioClip>(name);
  };
  rt::AudioClip *victory = score("victory"), *death = score("death");
  auto musicAfter = [](float seconds) {
    for (; seconds > 0; seconds -= 0.125f) {
      Wait(0.125f);
      Sound::UpdateDucking(false, 0.125f);
    }
    return Sound::musicGroup()->gain();
  };
  const float full = musicAfter(1);
  Sound::Play2DSound(two);
  Sound::PlaySoundAtPoint(victory, {}, true);  // an ambience is a score, too, but no fanfare
  EXPECT_EQ(musicAfter(1), full);

  Sound::Play2DSound(victory);
  EXPECT_LT(musicAfter(0.75f), full / 50);
  MusicManager::PlayMusic(four, 0, 0, true);  // the location's music begins meanwhile
  EXPECT_LT(musicAfter(1), full / 50);
  Sound::PlayFanfare(death, 1);
  EXPECT_FALSE(world.Find("@Sound.Fanfare")->Get<AudioSource>()->IsPlayingClip(victory));
  EXPECT_LT(musicAfter(4.5f), full / 50);
  EXPECT_GT(musicAfter(3.5f), full / 4);
  EXPECT_EQ(musicAfter(8), full);

  Sound::SetSoundVolume(0);
  Sound::Play2DSound(victory);
  EXPECT_EQ(musicAfter(2), full);
}

TEST_F(SoundTest, SliderVolumeConvertsToDecibels) {
  for (auto [volume, db] : {std::pair{1.0f, 0.0f}, {0.5f, -20.77f}, {0.25f, -39.05f}, {0.0f, -80.0f}}) {
    Sound::SetSoundVolume(volume);
    EXPECT_NEAR(Sound::soundsGroup()->volume, db, 0.01f);
    EXPECT_NEAR(Sound::soundVolume(), volume, 1e-5f);
  }
  EXPECT_EQ(Sound::musicVolume(), 1);
  Sound::SetMusicVolume(-3);
  EXPECT_EQ(Sound::musicGroup()->gain(), 0);
}

TEST_F(SoundTest, EndedSoundObjectIsDestroyedUnlessKept) {
  AutoSound* sound = Play(0.5f, false, false, Sound3DRange::Far);
  EXPECT_EQ(sound->transform().position(), (Vec3{1, 2, 3}));
  EXPECT_GT(sound->Get<AudioSource>()->_FarDistance, Sound::CreateDefaulAudioSource()->_FarDistance);
  sound->Init(four, {}, 0, 1, true, nullptr, true);  // too late
  EXPECT_TRUE(sound->Get<AudioSource>()->IsPlayingClip(two));
  EXPECT_EQ(Lifetime(sound), 2.5f);
  EXPECT_EQ(Lifetime(Play(0, true, false)), 10);
  EXPECT_EQ(Lifetime(Play(0, false, true)), 10);
  EXPECT_FALSE(Sound::PlaySoundAtPoint(nullptr, {}, 0, false, Sound3DRange::Near, false));
  EXPECT_FALSE(Sound::CreateDefaulAudioSource()->Get<AutoSound>());

  for (bool kept : {true, false}) {
    AutoSound* loop = Play(0, true, kept);
    loop->object().SetActive(false);
    loop->object().SetActive(true);
    EXPECT_EQ(loop->Get<AudioSource>()->isPlaying(), kept);
  }
}

TEST_F(SoundTest, FadeOutCannotBeRestartedAndEndsSound) {
  Wait(0.125f);
  AutoSound* sound = Play(0, true, false);
  sound->Fade(1);
  sound->Fade(0);
  Wait(0.375f);
  EXPECT_EQ(sound->Get<AudioSource>()->_Volume, 0.5f);
  EXPECT_EQ(Lifetime(sound), 0.625f);

  AutoSound* kept = Play(0, true, true);
  kept->Fade(0);
  EXPECT_FALSE(kept->Get<AudioSource>()->isPlaying());
  EXPECT_EQ(Lifetime(kept), 10);
}

TEST_F(SoundTest, NonPositionalSoundsMixAndObeySoundVolume) {
  ASSERT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
  auto beep = [&](int pitch) {
    AddFile(fmt::format("{}.asset.json", pitch),
            R"({"class": "rt.AudioClip", "tones": [{"length": 9, "hold": 8, "volume": 0.12, "pitch": )" +
                std::to_string(pitch) + "}]}");
    Sound::Play2DSound(Resources::Load<rt::AudioClip>(std::to_string(pitch)));
  };
  auto energy = [] {
    Step(1, 0);
    rt::Audio::Record(0.05f);  // changes settle
    float sum = 0;
    for (float sample : rt::Audio::Record(0.05f)) sum += sample * sample;
    Step(1, 0.1f);
    return sum;
  };
  Sound::SetListenerPos({500, 0, 0}, {});
  Sound::SetSoundVolume(0.8f);
  Sound::Play2DSound(nullptr);
  beep(800);
  const float one = energy();
  ASSERT_GT(one, 0.1f);
  beep(1300);
  EXPECT_NEAR(energy() / one, 2, 0.1f);
  Sound::SetSoundVolume(0);
  EXPECT_LT(energy(), 1e-4f);
}

TEST_F(SoundTest, ListenerAndMusicSurviveSceneChange) {
  AddFile("scenes.json", R"(["empty"])");
  AddFile("empty.scene.json", R"({"objects": []})");
  MusicManager::PlayMusic("four", 0, 0, true);
  world.LoadScene("empty");
  Wait(0.25f);
  Sound::SetListenerPos({4, 5, 6}, {});
  EXPECT_EQ(rt::AudioListener::current()->transform().position(), (Vec3{4, 5, 6}));
  EXPECT_TRUE(Track(0).IsPlayingClip(four));
  EXPECT_EQ(Track(0)._Group, Sound::musicGroup());
  EXPECT_EQ(Sound::CreateDefaulAudioSource()->object().scene(), &world.activeScene());
}

TEST_F(SoundTest, MusicCrossFadesFromCurrentVolume) {
  MusicManager::PlayMusic(two, 2, 0, true);
  Wait(0.5f);
  MusicManager::PlayMusic(four, 1, 4, true);
  MusicManager::PlayMusic("", 0, 0, true);
  Wait(0.5f);
  EXPECT_EQ(Track(0)._Volume, 0.125f);
  EXPECT_EQ(Track(1)._Volume, 0.5f);
  MusicManager::FadeOutPlayingMusic(8);  // the first keeps its own fade
  Wait(0.5f);
  EXPECT_FALSE(Track(0).isPlaying());
  EXPECT_EQ(MusicManager::GetLastStartedPlayingClip(), four);
  Wait(3.5f);
  EXPECT_FALSE(MusicManager::GetLastStartedPlayingClip());

  MusicManager::PlayMusic(four, 0, 0, true);
  MusicManager::Update(0);
  EXPECT_EQ(Track(0)._Volume, 1) << "no time for a fade of no length";
  MusicManager::FadeOutPlayingMusic(0);
  MusicManager::Update(0);
  EXPECT_EQ(Track(0)._Volume, 0);
  EXPECT_FALSE(world.Find("@music2"));
}

TEST_F(SoundTest, FadingMusicBackInDoesNotRestartTrack) {
  AudioSource& source = *Sound::CreateDefaulAudioSource();
  source._Clip = four;
  MusicManager::Music music{&source};
  music.FadeIn(0);
  music.AdvanceFade(0);
  music.FadeOut(4);
  Wait(1);
  music.AdvanceFade(3);
  music.FadeIn(2);
  music.FadeIn(8);  // it keeps its own fade
  music.AdvanceFade(1);
  EXPECT_EQ(source._Volume, 0.75f);
  EXPECT_EQ(source.playPosition(), 1);
}

TEST_F(SoundTest, EndOfTrackFiresOnceAndMayStartNextTrack) {
  std::vector<double> calls;
  MusicManager::SetAtEndCallback(
      [&] {
        calls.push_back(rt::Clock::current().unscaledTime);
        if (calls.size() == 1) MusicManager::PlayMusic(two, 0, 0.5f, false);
      },
      1);
  rt::Clock::current().timeScale = 0;
  MusicManager::PlayMusic(four, 0, 0, false);
  Wait(6);
  EXPECT_FALSE(MusicManager::GetLastStartedPlayingClip());
  MusicManager::PlayMusic(two, 0, 0, true);
  Wait(6);
  EXPECT_EQ(calls, (std::vector{3.0, 4.0}));
}

using EffectTest = SoundTest;

TEST_F(EffectTest, EffectIsDestroyedAfterItsDelayOrLongestPart) {
  const std::string sparks = R"("ParticleSystem": {"_StartDelay": 0.5, "_Duration": 1, "_Lifetime": 2})";
  const std::pair<std::string, float> cases[] = {
      {R"({"AutoEffect": {}})", 1},
      {R"({"AutoEffect": {"_DestroyDelay": 2}, )" + sparks + "}", 2},
      {R"({"AutoEffect": {"_DestroyDelay": 2, "_AutoUpdate": true}, )" + sparks + "}", 3.5f},
      {R"({"AutoEffect": {}, "active": false, "children": [{)" + sparks + "}]}", 3.5f},
      {R"({"AutoEffect": {}, "children": [{"active": false, )" + sparks + "}]}", 1},
      {R"({"AutoEffect": {}, "AudioSource": {"_Clip": "four"}, )" + sparks + "}", 4},
      {R"({"AutoEffect": {}, "ClipPlayer": {"_Clip": {"length": 3}}})", 3},
      {R"({"AutoEffect": {}, "ClipPlayer": {"_Clip": {"length": 3}, "_PlayAutomatically": false}})", 1},
  };
  for (auto& [json, seconds] : cases) {
    AutoEffect* effect = AutoEffect::Create(&Load<AutoEffect>(json));
    if (auto* source = effect->Get<AudioSource>()) {
      EXPECT_EQ(source->_Group, Sound::soundsGroup());
    }
    EXPECT_EQ(Lifetime(&effect->object()), seconds) << json;
  }
}

TEST_F(EffectTest, EffectIsPlacedInWorldOrRelativeToParent) {
  rt::Ref<AutoEffect> puff = &Load<AutoEffect>(R"({"AutoEffect": {}, "position": [0, 1, 0]})");
  rt::Transform* hand = &Make(R"({"position": [5, 0, 0]})").transform();
  EXPECT_EQ(AutoEffect::Create(puff, hand)->transform().position(), (Vec3{5, 0, 0}));
  EXPECT_EQ(AutoEffect::Create(puff, nullptr, hand)->transform().position(), (Vec3{0, 1, 0}));
  EXPECT_EQ(AutoEffect::CreateParented(puff, hand)->transform().position(), (Vec3{5, 1, 0}));
  EXPECT_EQ(hand->childCount(), 2u);
  EXPECT_FALSE(AutoEffect::Create(nullptr, hand));
}

TEST_F(EffectTest, ParticlesMarkedForRealTimeContinueWhilePaused) {
  rt::Clock::current().timeScale = 0;
  auto& effect = Make<rt::ParticleSystem>(R"({"AutoEffect": {"_AutoUpdate": true}, "ParticleSystem": {"_Rate": 8}})");
  auto& glitter = Make<rt::ParticleSystem>(R"({"vald.utils.ParticlesUpdater": {},
    "ParticleSystem": {"_Rate": 8, "_Lifetime": 9}, "children": [{"ParticleSystem": {"_Rate": 8, "_Lifetime": 9}}]})");
  Wait(0.5f);
  EXPECT_EQ(effect.particleCount(), 4u);
  for (auto* system : glitter.object().GetAllInChildren<rt::ParticleSystem>()) EXPECT_EQ(system->particleCount(), 4u);
  EXPECT_EQ(Lifetime(&effect), 1.5f);
  Wait(10);
  EXPECT_EQ(glitter.particleCount(), 8u) << "they stand still after the duration";

  glitter.Get<vald::utils::ParticlesUpdater>()->Play();
  Wait(0.25f);
  vald::Particles::DisableEmitParticles(&glitter);
  Wait(0.25f);
  EXPECT_EQ(glitter.particleCount(), 2u);
}

TEST_F(EffectTest, EmittedParticlesEndAfterTheirDuration) {
  vald::Particles::EmitParticles(&Load(R"({"name": "dust", "children": [{"ParticleSystem": {"_Duration": 2}}]})"), {});
  EXPECT_EQ(Lifetime(world.Find("dust")), 2);
  vald::Particles::EmitParticles(&Load(R"({"name": "air"})"), {});
  EXPECT_EQ(Lifetime(world.Find("air")), 0.125f);
  EXPECT_TRUE(log.Has("unable to find particle system in air"));
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(EffectTest, RunningEffectsAndMusicAllocateNothing) {
  MusicManager::PlayMusic(two, 1, 1, true);
  for (const char* kind : {R"("AutoEffect": {"_DestroyDelay": 99})", R"("vald.utils.ParticlesUpdater": {})",
                           R"("AutoEffect": {"_DestroyDelay": 99, "_AutoUpdate": true})"})
    Make(fmt::format(R"({{"template": "Effects/fire", {}}})", kind));
  Wait(10);
  kit::allocations() = 0;
  Wait(2);
  EXPECT_EQ(kit::allocations(), 0);
}
#endif

}  // namespace
