#include "runtime/audio/orchestra.h"

#include <dlfcn.h>

#include <future>
#include <numeric>

#include "runtime/audio/score.h"
#include "runtime/scene/resources.h"

namespace rt {

namespace {

constexpr const char* kCollection = "/usr/share/sounds/sf3/FluidR3Mono_GM.sf3";
constexpr int kChannels = 16;

// FluidSynth. Declares its functions itself: the package with its header may replace the machine's sound server.
struct Library {
  void* library = dlopen("libfluidsynth.so.3", RTLD_NOW);
  bool isComplete = library != nullptr;

#define FUNCTION(name, result, ...) result (*name)(__VA_ARGS__) = Find<result (*)(__VA_ARGS__)>("fluid_" #name);
  FUNCTION(set_log_function, void*, int level, void* function, void* data)
  FUNCTION(settings_setint, int, void* settings, const char* name, int value)
  FUNCTION(settings_setnum, int, void* settings, const char* name, double value)
  FUNCTION(synth_sfload, int, void* synth, const char* file, int resetPrograms)
  FUNCTION(synth_pin_preset, int, void* synth, int collection, int bank, int program)
  FUNCTION(synth_program_select, int, void* synth, int channel, int collection, int bank, int program)
  FUNCTION(synth_cc, int, void* synth, int channel, int control, int value)
  FUNCTION(synth_set_gen, int, void* synth, int channel, int generator, float value)
  FUNCTION(synth_noteon, int, void* synth, int channel, int key, int velocity)
  FUNCTION(synth_noteoff, int, void* synth, int channel, int key)
  FUNCTION(synth_all_sounds_off, int, void* synth, int channel)
  FUNCTION(synth_write_float, int, void* synth, int count, float*, int first, int step, float*, int first2, int step2)
#undef FUNCTION
  void* (*get_collection)(void* synth, int id) = Find<void* (*)(void*, int)>("fluid_synth_get_sfont_by_id");
  void (*add_loader)(void* synth, void* loader) = Find<void (*)(void*, void*)>("fluid_synth_add_sfloader");
  void* (*new_loader)(void* (*load)(void*, const char*), void (*free)(void*)) =
      Find<void* (*)(void* (*)(void*, const char*), void (*)(void*))>("new_fluid_sfloader");
  void* (*new_settings)() = Find<void* (*)()>("new_fluid_settings");
  void* (*new_synth)(void* settings) = Find<void* (*)(void*)>("new_fluid_synth");

 private:
  template <class Function>
  Function Find(const char* name) {
    void* found = library ? dlsym(library, name) : nullptr;
    isComplete = isComplete && found;
    return reinterpret_cast<Function>(found);
  }
};

const Library& Fluid() {
  static const Library s_library;
  return s_library;
}

constexpr float kNoteLoudness = 0.03f;  // as loud as the layers

int KeyOf(float pitch) {
  return int(std::lround(69 + 12 * std::log2(pitch / 440)));
}

constexpr int kTestVelocity = 64;
struct MeasuredKey {
  float loudness = kNoteLoudness;  // at kTestVelocity; 0: the instrument has no such key
  float onset = 0;                 // seconds
};
std::map<std::pair<int, int>, MeasuredKey> s_keys;  // by program and key

MeasuredKey MeasuredAt(const Instrument::Recording& recording, float pitch) {
  const auto measured = s_keys.find({recording.program, KeyOf(pitch)});
  return measured != s_keys.end() ? measured->second : MeasuredKey{};
}

// The orchestras that play nothing now. None is ever deleted, since making one takes long.
std::vector<Orchestra*>& s_idle = *new std::vector<Orchestra*>;
std::future<void> s_loading;

}  // namespace

void Orchestra::LoadAll(const std::vector<Instrument::Recording>& recordings) {
  // Enough for a fight's music that fades out, a fanfare, and the location's music that fades in.
  constexpr int kOrchestras = 3;
  if (!Fluid().isComplete) return;
  constexpr int kMaxLevel = 3;  // messages up to this level would be written to the terminal
  for (int level = 0; level <= kMaxLevel; ++level) Fluid().set_log_function(level, nullptr, nullptr);
  void* settings = Fluid().new_settings();
  Fluid().settings_setnum(settings, "synth.sample-rate", Score::kSampleRate);
  Fluid().settings_setnum(settings, "synth.gain", 1.5);
  Fluid().settings_setint(settings, "synth.midi-channels", kChannels);
  Fluid().settings_setint(settings, "synth.polyphony", 96);
  Fluid().settings_setint(settings, "synth.dynamic-sample-loading", 1);
  Fluid().settings_setint(settings, "synth.reverb.active", 0);  // ScorePlayer adds its own
  Fluid().settings_setint(settings, "synth.chorus.active", 0);
  static void* s_collection = nullptr;  // the first orchestra loads it, and the others share it
  for (int i = 0; i < kOrchestras; ++i) {
    Orchestra orchestra;
    orchestra.m_synth = Fluid().new_synth(settings);
    if (s_collection) {
      auto load = [](void*, const char*) { return s_collection; };
      Fluid().add_loader(orchestra.m_synth, Fluid().new_loader(load, [](void*) {}));
    }
    orchestra.m_collection = Fluid().synth_sfload(orchestra.m_synth, kCollection, 0);
    if (orchestra.m_collection < 0) return;
    s_collection = Fluid().get_collection(orchestra.m_synth, orchestra.m_collection);
    s_idle.push_back(new Orchestra(orchestra));
  }
  Orchestra& first = *s_idle.front();
  for (const Instrument::Recording& recording : recordings) {
    Fluid().synth_pin_preset(first.m_synth, first.m_collection, 0, recording.program);  // loads it, and keeps it loaded
    first.MeasureKeys(recording);
  }
}

void Orchestra::LoadAhead() {
  if (s_loading.valid()) return;
  std::vector<Instrument::Recording> recordings;
  for (const std::string& file : Resources::ListFiles("Music/Instruments/"))
    if (auto* instrument = Resources::Load<Instrument>(file.substr(0, file.find('.'))))
      if (instrument->isRecorded()) recordings.push_back(instrument->recording());
  s_loading = std::async(std::launch::async, &Orchestra::LoadAll, recordings);
}

bool Orchestra::isLoading() {
  return s_loading.valid() && s_loading.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

std::shared_ptr<Orchestra> Orchestra::Hire() {
  LoadAhead();
  s_loading.wait();
  if (s_idle.empty()) return nullptr;
  std::shared_ptr<Orchestra> orchestra(s_idle.back(), [](Orchestra* idle) { s_idle.push_back(idle); });
  s_idle.pop_back();
  Fluid().synth_all_sounds_off(orchestra->m_synth, -1);
  orchestra->m_parts.clear();
  orchestra->m_notes.clear();
  // Sounds end with the next block. A note of the same key before that would let the old one ring on.
  float unheard[kBlockSize] = {};
  orchestra->Add(unheard, unheard);
  return orchestra;
}

// Measures how loud each key is, so that Begin can balance them, and how soon it is heard. One key of a recorded
// instrument may be ten times as loud as another, or come 50 ms later, and versions of the library differ, too.
void Orchestra::MeasureKeys(const Instrument::Recording& recording) {
  constexpr int kLowest = 28, kHighest = 100, kBlocks = int(0.3 * Score::kSampleRate / kBlockSize);
  constexpr float kEnergyWhenHeard = 0.015f;  // relative to that of all blocks
  m_parts.clear();
  const int channel = ChannelOf(recording, 0);
  for (int key = kLowest; key <= kHighest; ++key) {
    Fluid().synth_noteon(m_synth, channel, key, kTestVelocity);
    std::array<float, kBlocks + 1> energy{};  // of all blocks before this one
    for (std::size_t i = 0; i < kBlocks; ++i) {
      float left[kBlockSize] = {}, right[kBlockSize] = {};
      Add(left, right);
      energy[i + 1] = std::inner_product(left, std::end(left), left, energy[i]);
    }
    Fluid().synth_all_sounds_off(m_synth, channel);
    std::size_t onset = 0;
    while (energy[onset + 1] < kEnergyWhenHeard * energy[kBlocks]) ++onset;
    s_keys[{recording.program, key}] = {std::sqrt(energy[kBlocks] / kBlocks / kBlockSize),
                                        float(onset * kBlockSize) / Score::kSampleRate};
  }
}

int Orchestra::ChannelOf(const Instrument::Recording& recording, float place) {
  const Part part{recording.program, place};
  auto channel = int(std::ranges::find(m_parts, part) - m_parts.begin());
  if (channel < std::ssize(m_parts)) return channel;
  if (channel == kChannels) return kChannels - 1;
  m_parts.push_back(part);
  enum Control { Volume = 7, Pan = 10 };
  enum Generator { StartOffset = 0, Attack = 34 };
  Fluid().synth_program_select(m_synth, channel, m_collection, 0, part.program);
  Fluid().synth_cc(m_synth, channel, Volume, 127);
  Fluid().synth_cc(m_synth, channel, Pan, 64 + int(63 * place));
  Fluid().synth_set_gen(m_synth, channel, StartOffset, recording.skip * Score::kSampleRate);
  // In 1/1200 octaves: 4000 make the attack ten times as long, so that a recording without its beginning doesn't click.
  Fluid().synth_set_gen(m_synth, channel, Attack, recording.skip > 0 ? 4000 : 0);
  return channel;
}

float Orchestra::OnsetOf(const Instrument::Recording& recording, float pitch) {
  LoadAhead();
  s_loading.wait();
  return MeasuredAt(recording, pitch).onset;
}

bool Orchestra::Begin(const Instrument::Recording& recording, float place, float pitch, float volume, double seconds) {
  const int channel = ChannelOf(recording, place), key = KeyOf(pitch);
  const float loudness = MeasuredAt(recording, pitch).loudness;
  if (loudness == 0) return false;
  std::erase_if(m_notes, [&](const Note& note) { return note.channel == channel && note.key == key; });
  // The loudness grows with the velocity's square.
  const float velocity = kTestVelocity * std::sqrt(volume * recording.volume * kNoteLoudness / loudness);
  Fluid().synth_noteon(m_synth, channel, key, std::clamp(int(std::lround(velocity)), 1, 127));
  m_notes.push_back({channel, key, seconds});
  return true;
}

void Orchestra::Add(float* left, float* right) {
  float block[2][kBlockSize];
  Fluid().synth_write_float(m_synth, kBlockSize, block[0], 0, 1, block[1], 0, 1);
  for (std::size_t i = 0; i < kBlockSize; ++i) {
    left[i] += block[0][i];
    right[i] += block[1][i];
  }
  std::erase_if(m_notes, [this](Note& note) {
    note.seconds -= double(kBlockSize) / Score::kSampleRate;
    const bool ends = note.seconds <= 0;
    if (ends) Fluid().synth_noteoff(m_synth, note.channel, note.key);
    return ends;
  });
}

}  // namespace rt
