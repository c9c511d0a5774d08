#include "kit/machine.h"

#include <filesystem>
#include <fstream>

#include "foundation/url.h"
#include "game/events/game_events.h"
#include "game/events/tq_event_names.h"
#include "runtime/audio/audio.h"
#include "runtime/core/files.h"
#include "runtime/nav/nav_mesh.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "shell/app.h"

namespace kit {

using rpg::game::GameEvents;
using rpg::game::IEvent;
using rpg::game::TQEventType;
using rt::Graphics;

namespace {

constexpr std::size_t kKeptEvents = 20'000;

constexpr TQEventType kEventTypes[] = {
#define TQ_TYPE(number, name, sender) TQEventType::name,
#define TQ_EVENT(number, name, ...) TQEventType::name,
#include "game/events/tq_event_table.h"
};

std::string Setting(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

std::string TestName(bool withSuite = false) {
  const testing::TestInfo* running = testing::UnitTest::GetInstance()->current_test_info();
  std::string test = running ? running->name() : "game";
  if (running && withSuite) test = fmt::format("{}.{}", running->test_suite_name(), test);
  std::ranges::replace(test, '/', '_');
  return test;
}

}  // namespace

class Machine::Listener : public rt::Object, public std::enable_shared_from_this<Listener> {
 public:
  explicit Listener(Machine& machine) : m_machine(machine) {}

  static void Hear(Listener& me, const IEvent& e) {
    std::deque<IEvent>& events = me.m_machine.m_events;
    if (events.size() == kKeptEvents) events.pop_front();
    events.push_back(e);
    ++me.m_machine.m_eventCount;
  }

 private:
  Machine& m_machine;
};

// A wave file that grows while the game plays.
class Machine::SoundFile {
 public:
  explicit SoundFile(const std::string& path) : m_file(path, std::ios::binary) { WriteHeader(); }
  ~SoundFile() {
    m_file.seekp(0);
    WriteHeader();
  }
  void Add(std::span<const float> samples) {
    for (float sample : samples) Write(std::int16_t(std::clamp(sample, -1.0f, 1.0f) * 32767));
    m_bytes += std::uint32_t(samples.size() * sizeof(std::int16_t));
  }

 private:
  void Write(auto value) { m_file.write(reinterpret_cast<const char*>(&value), sizeof value); }
  void WriteHeader() {
    m_file << "RIFF", Write(m_bytes + 36), m_file << "WAVEfmt ", Write(16);
    Write(std::uint16_t(1)), Write(std::uint16_t(2)), Write(44100), Write(4 * 44100);  // not compressed, stereo
    Write(std::uint16_t(4)), Write(std::uint16_t(16)), m_file << "data", Write(m_bytes);
  }

  std::ofstream m_file;
  std::uint32_t m_bytes = 0;  // of samples
};

Machine::Machine(std::string name, std::function<void()> prepare, std::function<void()> frame)
    : framesPerStep(std::max(1, std::atoi(Setting("FRAME_RATE").c_str()) / 30)),
      m_name(std::move(name)),
      m_prepare(std::move(prepare)),
      m_frame(std::move(frame)) {}

Machine::~Machine() {
  End();
}

void Machine::Start() {
  End();
  rt::Peer::Scope scope(m_peer.emplace());
  m_devices.emplace(m_frame);
  rt::SetDataFolder(folder());
  rt::NavMesh::SetWaitForBakes(true);
  if (!Setting("PICTURES").empty()) OpenScreen();
  vald::Url::SetOpener([](const std::string&) {});  // no press starts a browser
  if (const std::string folder = Setting("SOUNDS"); !folder.empty()) {
    rt::Audio::Open(rt::Audio::Output::Memory);
    std::filesystem::create_directories(folder);
    if (!m_sounds) m_sounds = std::make_shared<SoundFile>(fmt::format("{}/{}{}.wav", folder, TestName(true), m_name));
  }
  m_prepare();
  rt::World::current().LoadScene("startup");
}

void Machine::End() {
  if (isRunning()) Do([] { rt::World::current().Quit(); });
  Kill();
}

void Machine::MoveToACopy() {
  auto copy = std::make_unique<TemporaryFolder>();
  std::filesystem::copy(folder(), copy->path(), std::filesystem::copy_options::recursive);
  (void)m_folder.release();  // it stays
  m_folder = std::move(copy);
  Do([&] { rt::SetDataFolder(folder()); });
}

void Machine::Kill() {
  if (!isRunning()) return;
  Do([&] {
    m_listener = nullptr;
    m_events.clear();
  });
  m_devices.reset();
  m_peer.reset();
}

void Machine::Frame(float seconds) {
  if (!isRunning()) return;
  rt::Peer::Scope scope(peer());
  rt::World::current().Frame(seconds);
  if (m_sounds) m_sounds->Add(rt::Audio::Record(seconds));
  Listen();
  static const float every = float(std::atof(Setting("PICTURES_EVERY").c_str()));
  if (every <= 0 || (m_sincePicture += seconds) < every) return;
  m_sincePicture = 0;
  Picture(fmt::format("{:04}", m_pictures++));
}

// --- events

// Every change of scene clears the bus.
void Machine::Listen() {
  if (App::state() != App::State::Game && App::state() != App::State::Map) m_listener = nullptr;
  else if (!m_listener) {
    m_listener = std::make_shared<Listener>(*this);
    for (TQEventType type : kEventTypes)
      if (type != TQEventType::Invalid) GameEvents::SubscribeForEvent(type, m_listener.get(), &Listener::Hear);
  }
}

int Machine::Heard(TQEventType type, std::string_view receiver, std::size_t since) const {
  return int(std::ranges::count_if(EventsSince(since), [&](const IEvent& e) {
    return e.eventType() == type && (receiver.empty() || e.receiver() == receiver);
  }));
}

std::string Machine::LastEvents(std::size_t count, std::string_view thing) const {
  std::string lines;
  for (auto event = m_events.rbegin(); event != m_events.rend() && count > 0; ++event) {
    const std::string line = "  " + event->ToString() + "\n";
    if (lines.starts_with(line) || line.find(thing) == line.npos)
      continue;  // what a script repeats would crowd out the rest
    lines.insert(0, line);
    --count;
  }
  return lines;
}

// --- pictures

void Machine::OpenScreen() {
  rt::Peer::Scope scope(peer());
  if (Graphics::drawer()) return;
  rt::Display display = Graphics::display();
  display.offscreen = true;
  Graphics::Open(display);
  Graphics::DrawOnlyOnRequest();
}

void Machine::SetScreen(int width, int height) {
  rt::Peer::Scope scope(peer());
  rt::Display display = Graphics::display();
  display.width = width;
  display.height = height;
  Graphics::SetDisplay(display);
}

void Machine::Picture(std::string_view name) {
  if (std::string folder = Setting("PICTURES"); !folder.empty()) WritePicture(folder, name);
}

std::string Machine::PictureOfFailure() {
  if (!drawsFailures) return "no picture";
  rt::Peer::Scope scope(peer());
  const bool draws = Graphics::drawer();
  const std::string folder = Setting("PICTURES");
  std::string file = WritePicture(folder.empty() ? testing::TempDir() : folder, "stuck");
  if (!draws) Graphics::Close();  // the game may go on after a fall, and a copy of its process can't draw
  return file;
}

std::string Machine::WritePicture(const std::string& folder, std::string_view name) {
  rt::Peer::Scope scope(peer());
  OpenScreen();
  std::filesystem::create_directories(folder);
  std::string file = std::filesystem::path(folder) / fmt::format("{}{}_{}.png", TestName(), m_name, name);
  rt::WriteFile(file, Graphics::Screenshot(Graphics::display().width)->ToPng());
  return file;
}

double Machine::SavesInKB() const {
  double bytes = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder()))
    if (file.is_regular_file()) bytes += double(file.file_size());
  return bytes / 1024;
}

double MemoryInMB() {
  std::size_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages >> pages;
  return double(pages) / 256;
}

}  // namespace kit
