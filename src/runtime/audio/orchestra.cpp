#include "runtime/audio/orchestra.h"

#include <dlfcn.h>

#include <future>

#include "runtime/audio/score.h"
#include "runtime/scene/resources.h"

namespace rt {

namespace {

constexpr const char* kCollection = "/usr/share/sounds/sf3/FluidR3Mono_GM.sf3";
constexpr int kChannels = 16;

// Declared here, since the package with the library's header may replace the machine's sound server by another one.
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

// Kept until the end of the process, since making one takes long.
std::vector<Orchestra*>& s_idle = *new std::vector<Orchestra*>;
std::future<void> s_loading;

}  // namespace

Orchestra* Orchestra::New() {
  if (!Fluid().isComplete) return nullptr;
  constexpr int kMaxLevel = 3;  // of messages that would be written to the terminal
  for (int level = 0; level <= kMaxLevel; ++level) Fluid().set_log_function(level, nullptr, nullptr);
  static void* const s_settings = [] {
    void* settings = Fluid().new_settings();
    Fluid().settings_setnum(settings, "synth.sample-rate", Score::kSampleRate);
    // About as loud as the synthesised instruments: in Debian 14 it plays 1.5 dB louder than in Debian 12.
    Fluid().settings_setnum(settings, "synth.gain", 0.44);
    Fluid().settings_setint(settings, "synth.midi-channels", kChannels);
    Fluid().settings_setint(settings, "synth.dynamic-sample-loading", 1);
    Fluid().settings_setint(settings, "synth.reverb.active", 0);  // the score has a room of its own
    Fluid().settings_setint(settings, "synth.chorus.active", 0);
    return settings;
  }();
  Orchestra orchestra;
  orchestra.m_synth = Fluid().new_synth(s_settings);
  if (orchestra.m_synth) orchestra.m_collection = Fluid().synth_sfload(orchestra.m_synth, kCollection, 0);
  return orchestra.m_synth && orchestra.m_collection >= 0 ? new Orchestra(orchestra) : nullptr;
}

void Orchestra::LoadAhead() {
  static bool s_isLoaded = false;
  if (std::exchange(s_isLoaded, true)) return;
  std::vector<int> programs;
  for (const std::string& file : Resources::ListFiles("Music/Instruments/"))
    if (auto* instrument = Resources::Load<Instrument>(file.substr(0, file.find('.'))))
      if (instrument->recording().program >= 0) programs.push_back(instrument->recording().program);
  s_loading = std::async(std::launch::async, [programs] {
    s_idle = {New(), New(), New()};  // a fight's music fades out under a fanfare, and the place's fades in
    for (Orchestra* orchestra : s_idle)
      for (int program : programs)
        if (orchestra) orchestra->Load(program);
  });
}

std::shared_ptr<Orchestra> Orchestra::Hire() {
  if (s_loading.valid()) s_loading.get();
  if (s_idle.empty()) s_idle.push_back(New());
  if (!s_idle.back()) return nullptr;
  std::shared_ptr<Orchestra> orchestra(s_idle.back(), [](Orchestra* idle) { s_idle.push_back(idle); });
  s_idle.pop_back();
  Fluid().synth_all_sounds_off(orchestra->m_synth, -1);
  orchestra->m_parts.clear();
  orchestra->m_notes.clear();
  return orchestra;
}

void Orchestra::Load(int program) {
  Fluid().synth_pin_preset(m_synth, m_collection, 0, program);
}

int Orchestra::ChannelOf(const Instrument::Recording& recording, float place) {
  const Part part{recording.program, place};
  auto channel = int(std::ranges::find(m_parts, part) - m_parts.begin());
  if (channel < std::ssize(m_parts)) return channel;
  if (channel == kChannels) return kChannels - 1;
  m_parts.push_back(part);
  enum Control { Volume = 7, Pan = 10 };
  enum Generator { StartOffset = 0, Attack = 34 };
  Load(part.program);
  Fluid().synth_program_select(m_synth, channel, m_collection, 0, part.program);
  Fluid().synth_cc(m_synth, channel, Volume, 127);
  Fluid().synth_cc(m_synth, channel, Pan, 64 + int(63 * place));
  Fluid().synth_set_gen(m_synth, channel, StartOffset, recording.skip * Score::kSampleRate);
  Fluid().synth_set_gen(m_synth, channel, Attack, recording.skip > 0 ? 4000 : 0);  // tenfold, so that it doesn't click
  return channel;
}

void Orchestra::Begin(const Instrument::Recording& recording, float place, float pitch, float volume, double seconds) {
  const int channel = ChannelOf(recording, place), key = int(std::lround(69 + 12 * std::log2(pitch / 440)));
  std::erase_if(m_notes, [&](const Note& note) { return note.channel == channel && note.key == key; });
  // The volume grows with the velocity's square.
  const float velocity = 100 * std::sqrt(volume * recording.volume);
  Fluid().synth_noteon(m_synth, channel, key, std::clamp(int(std::lround(velocity)), 1, 127));
  m_notes.push_back({channel, key, seconds});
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
