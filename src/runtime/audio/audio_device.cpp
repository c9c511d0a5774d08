#include "runtime/audio/audio_device.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <SDL2/SDL.h>
#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <optional>
#include <unordered_map>

#include "runtime/audio/limiter.h"
#include "runtime/audio/score_player.h"

namespace rt {

namespace {

constexpr int kSampleRate = 44100;
constexpr float kMasterGain = 2.6f;  // makes up for the headroom that clips and music leave for each other
// A sound nearer than this surrounds the listener: otherwise it would jump from ear to ear.
constexpr float kSourceRadius = 1.5f;

// Silences standard error while it lives: the library and its drivers write pages to it when they find no sound card.
class SilencedStderr {
 public:
  SilencedStderr() {
    int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    dup2(nowhere, STDERR_FILENO);
    close(nowhere);
  }
  ~SilencedStderr() {
    dup2(m_savedDescriptor, STDERR_FILENO);
    close(m_savedDescriptor);
  }

 private:
  int m_savedDescriptor = dup(STDERR_FILENO);
};

constexpr std::uint64_t kNoVoice = 0, kFadingVoice = ~0ull;

struct Channel {
  ALuint source = 0;
  std::uint64_t voice = kNoVoice;
  unsigned fadesSince = 0;                 // Data::mixes when the fade-out began
  std::optional<ScorePlayer> scorePlayer;  // only for a score; the channel then owns its buffers

  ALint Get(ALenum what) const {
    ALint value = 0;
    alGetSourcei(source, what, &value);
    return value;
  }

  void DropPlayedBuffers() {
    for (ALint played = Get(AL_BUFFERS_PROCESSED); played > 0; --played) {
      ALuint buffer = 0;
      alSourceUnqueueBuffers(source, 1, &buffer);
      alDeleteBuffers(1, &buffer);
    }
  }

  // Queues three seconds of the performance in advance, so that the music plays on while a scene loads. Fills the queue
  // at once, since the next frame may be a long one. For a new piece, that takes up to 20 ms.
  void Feed() {
    constexpr int kFramesPerBuffer = 32 * ScorePlayer::kBlockSize,
                  kBuffersAhead = 3 * Score::kSampleRate / kFramesPerBuffer;
    // Asked before new buffers are queued. If the source stops after this, the next frame restarts it: restarting it
    // now would repeat buffers that have been played.
    bool playing = Get(AL_SOURCE_STATE) == AL_PLAYING;
    DropPlayedBuffers();
    while (Get(AL_BUFFERS_QUEUED) < kBuffersAhead && !scorePlayer->isOver()) {
      std::int16_t samples[2 * kFramesPerBuffer];
      scorePlayer->Play(samples);
      ALuint buffer = 0;
      alGenBuffers(1, &buffer);
      alBufferData(buffer, AL_FORMAT_STEREO16, samples, sizeof samples, Score::kSampleRate);
      alSourceQueueBuffers(source, 1, &buffer);
    }
    if (!playing && Get(AL_BUFFERS_QUEUED) > 0) alSourcePlay(source);
  }

  // A sound that stops in the middle of its wave would click. So it first gets the gain 0, which takes OpenAL one mix.
  void FadeOut(unsigned mixes) {
    alSourcef(source, AL_GAIN, 0);
    voice = kFadingVoice;
    fadesSince = mixes;
  }
  // Waits for two mixes, since the first may have begun before the fade-out.
  bool hasFadedOut(unsigned mixes) const { return voice == kFadingVoice && mixes - fadesSince >= 2; }

  void Free() {
    alSourceStop(source);
    if (scorePlayer) DropPlayedBuffers();
    alSourcei(source, AL_BUFFER, 0);
    scorePlayer.reset();
    voice = kNoVoice;
  }
};

}  // namespace

struct AudioDevice::Data {
  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  SDL_AudioDeviceID card = 0;  // 0: output to memory. The card's thread calls Mix, and nothing else here
  Limiter limiter;
  std::atomic<unsigned> mixes = 0;               // counts the calls of Mix
  std::array<Channel, 2 * kMaxVoices> channels;  // twice as many, since sounds that fade out need one, too
  std::unordered_map<Ref<AudioClip>, ALuint> buffers;

  void Mix(std::span<float> samples) {
    alcRenderSamplesSOFT(device, samples.data(), ALCsizei(samples.size() / 2));
    for (float& sample : samples) sample *= kMasterGain;
    limiter.Apply(samples);
    ++mixes;
  }

  Channel& UnusedChannel() {
    auto channel = std::ranges::find(channels, kNoVoice, &Channel::voice);
    if (channel == channels.end()) {
      channel = std::ranges::find(channels, kFadingVoice, &Channel::voice);
      channel->Free();
    }
    return *channel;
  }

  bool OpenCard() {
    SDL_AudioSpec wanted{};
    wanted.freq = kSampleRate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = 1024;
    wanted.userdata = this;
    wanted.callback = [](void* data, Uint8* bytes, int size) {
      static_cast<Data*>(data)->Mix({reinterpret_cast<float*>(bytes), std::size_t(size) / sizeof(float)});
    };
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
    card = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (card) SDL_PauseAudioDevice(card, 0);
    else SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return card != 0;
  }

  void CloseCard() {
    if (!card) return;
    SDL_CloseAudioDevice(card);  // this also ends its thread
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }

  ALuint BufferOf(AudioClip& clip) {
    ALuint& buffer = buffers[&clip];
    if (buffer) return buffer;
    alGenBuffers(1, &buffer);
    const std::vector<std::int16_t> samples = clip.samples();
    alBufferData(buffer, clip.channels() == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples.data(),
                 ALsizei(samples.size() * sizeof(std::int16_t)), clip.rate());
    return buffer;
  }
};

AudioDevice::AudioDevice() : m_data(std::make_unique<Data>()) {}

std::unique_ptr<AudioDevice> AudioDevice::Open(bool intoMemory) {
  constexpr ALCint kFormat[]{
      ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT, ALC_FREQUENCY, kSampleRate, 0};
  SilencedStderr quiet;
  std::unique_ptr<AudioDevice> device(new AudioDevice);
  Data& data = *device->m_data;
  data.device = alcLoopbackOpenDeviceSOFT(nullptr);
  if (data.device) data.context = alcCreateContext(data.device, kFormat);
  if (!data.context || (!intoMemory && !data.OpenCard())) return nullptr;

  alcMakeContextCurrent(data.context);
  alDistanceModel(AL_NONE);
  for (Channel& channel : data.channels) {
    alGenSources(1, &channel.source);
    alSourcei(channel.source, AL_SOURCE_RELATIVE, AL_TRUE);
  }
  return device;
}

AudioDevice::~AudioDevice() {
  if (m_data->card) {
    Play({});
    SDL_Delay(100);  // the sounds fade out: otherwise the game would end in a click
  }
  m_data->CloseCard();
  if (m_data->context) {
    alcMakeContextCurrent(m_data->context);
    for (Channel& channel : m_data->channels) {
      channel.Free();
      alDeleteSources(1, &channel.source);
    }
    for (auto& [clip, buffer] : m_data->buffers) alDeleteBuffers(1, &buffer);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(m_data->context);
  }
  if (m_data->device) alcCloseDevice(m_data->device);
}

void AudioDevice::Play(std::span<const Voice> voices) {
  alcMakeContextCurrent(m_data->context);
  auto& channels = m_data->channels;
  for (Channel& channel : channels) {
    if (channel.hasFadedOut(m_data->mixes)) channel.Free();
    if (channel.voice == kNoVoice || channel.voice == kFadingVoice) continue;
    if (std::ranges::find(voices, channel.voice, &Voice::id) == voices.end()) channel.FadeOut(m_data->mixes);
  }
  std::erase_if(m_data->buffers, [](auto& entry) {
    if (entry.first) return false;
    alGetError();
    alDeleteBuffers(1, &entry.second);
    return alGetError() == AL_NO_ERROR;  // fails while a channel that fades out still uses the buffer
  });

  for (const Voice& voice : voices) {
    auto known = std::ranges::find(channels, voice.id, &Channel::voice);
    bool isNew = known == channels.end();
    // A sound begins once it is ready: waiting for it here would halt the game.
    if (isNew && m_data->card && !m_data->buffers.contains(voice.clip) && !voice.clip->isReady()) continue;
    Channel* channel = isNew ? &m_data->UnusedChannel() : &*known;
    ALuint source = channel->source;
    bool placed = voice.place != Vec3{};
    alSourcef(source, AL_GAIN, voice.gain);
    alSourcef(source, AL_PITCH, voice.pitch);
    alSource3f(source, AL_POSITION, voice.place.x, voice.place.y, -voice.place.z);  // the library is right-handed
    // gives stereo clips a position, too
    alSourcei(source, AL_SOURCE_SPATIALIZE_SOFT, placed ? AL_TRUE : AL_AUTO_SOFT);
    alSourcef(source, AL_SOURCE_RADIUS, placed ? kSourceRadius : 0);
    channel->voice = voice.id;
    if (isNew && voice.clip->score()) {
      channel->scorePlayer.emplace(voice.clip->score(), voice.position, voice.loop);
      alSourcei(source, AL_LOOPING, AL_FALSE);
    }
    if (channel->scorePlayer) channel->Feed();
    if (channel->scorePlayer || !isNew) continue;
    alSourcei(source, AL_BUFFER, ALint(m_data->BufferOf(*voice.clip)));
    alSourcei(source, AL_LOOPING, voice.loop);
    alSourcef(source, AL_SEC_OFFSET, voice.position);
    alSourcePlay(source);
  }
}

std::vector<float> AudioDevice::Record(float seconds) {
  if (m_data->card) return {};
  std::vector<float> samples(2 * std::size_t(std::lround(seconds * kSampleRate)));
  m_data->Mix(samples);
  return samples;
}

}  // namespace rt
