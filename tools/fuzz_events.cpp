// Throws damaged arrays at a master and a joiner. From the root of the tree:
//
//   ninja -C build/sanitize fuzz_events && build/sanitize/fuzz_events [seconds [first round]]
//
// A round is a process of its own, with the round's number as its seed: one that fails can be run again by itself.

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <random>

#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "foundation/zip.h"
#include "game/events/event_sender.h"
#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "kit/event_samples.h"
#include "net/players.h"
#include "runtime/core/clock.h"
#include "runtime/core/log.h"

using namespace rpg::game;
using players::Player, rpg::ByteStreamBuffer, rpg::NetServer, vald::Bytes;

// Nothing here needs more than the buffer for unpacking: whoever asks for more has believed a claimed count.
extern "C" const char* __asan_default_options() {
  return "max_allocation_size_mb=17";
}

namespace {

constexpr int kInputsInARound = 5000;

Bytes Serialized(const IEvent& e) {
  ByteStreamBuffer buffer(NetServer::kMaxEventSize);
  NetServer::SerializeGameEvent(e, buffer);
  return buffer.CloneData();
}

// The corpus, every type of event, and the goods of the shops.
std::vector<Bytes> Seeds() {
  std::vector<Bytes> seeds;
  for (const players::Sample& sample : players::ReadCorpus()) seeds.push_back(sample.bytes);
  for (int number = 0; number < 256; ++number)
    if (auto type = TQEventType(number); AllowedSenderOf(type) != AllowedSender::ThisPeerOnly)
      seeds.push_back(Serialized({"hero", type, kit::SampleData(type)}));
  for (auto& item : rpg::gameitem::GameItemManager::GetAllGameItems()) {
    rt::Value dropped = PackedRecord::Pack(TQEvents::ItemDroppedParams{.gameItem = item, .amount = 1});
    seeds.push_back(Serialized({"drop", TQEventType::A2O_ItemDropped, std::move(dropped)}));
  }
  return seeds;
}

void Damage(Bytes& bytes, const Bytes& other, std::mt19937& random) {
  static const Bytes kNasty[] = {{0x7F, 0xFF, 0xFF, 0xFF},
                                 {0xFF, 0xFF, 0xFF, 0xFF},
                                 {0x80, 0, 0, 0},
                                 {0x7F, 0x80, 0, 0},
                                 {0x10, 0, 0, 0},
                                 {0, 0, 0, 0},
                                 {7, 250},
                                 {7, 251}};
  auto placeIn = [&](auto& in) { return in.begin() + std::ptrdiff_t(random() % (in.size() + 1)); };
  auto at = placeIn(bytes);
  const Bytes& nasty = kNasty[random() % std::size(kNasty)];
  switch (at == bytes.end() ? 0 : random() % 8) {
    case 0: bytes.insert(at, other.begin(), other.end()); break;
    case 1: bytes.insert(at, placeIn(other), other.end()); break;
    case 2: bytes.erase(at, bytes.end()); break;
    case 3: bytes.erase(at); break;
    case 4: *at = std::uint8_t(random()); break;
    case 5: *at = std::uint8_t(random() % 16); break;  // a tag
    case 6: *at ^= std::uint8_t(1 << random() % 8); break;
    default: std::copy_n(nasty.begin(), std::min(std::ssize(nasty), bytes.end() - at), at);
  }
}

// What is taken must be something that this peer could pass on, and that would arrive the same.
bool IsSound(const NetServer::Event& e) {
  if (e.eventCode != rpg::CoopEvents::GameEvent) {
    ByteStreamBuffer(NetServer::kMaxEventSize).WriteObject(e.obj);
    return true;
  }
  Bytes bytes = Serialized(e.gameEvent);
  ByteStreamBuffer reader(bytes);
  bool complex = NetServer::Events(reader.ReadByte()) == NetServer::Events::GameEvent_Complex;
  return Serialized(NetServer::DeserializeGameEvent(reader, complex)) == bytes;
}

bool RunRound(unsigned round) {
  static int errors = 0;
  rt::LogSink::SetQuiet(true);
  rt::LogSink::Listen([](rt::Severity severity, auto, auto) { errors += severity == rt::Severity::Error; });
  kit::MemoryRoom room;
  Player peers[] = {Player(&room), Player(&room)};
  for (Player& player : peers) {
    player.Listen();
    rt::Peer::Scope scope(player.peer);
    rpg::GameParamManager::Init();
  }
  rt::Peer::Scope seeding(peers[0].peer);
  std::vector<Bytes> seeds = Seeds();

  std::mt19937 random(round);
  for (int i = 0; i < kInputsInARound; ++i) {
    auto anySeed = [&]() -> const Bytes& { return seeds[random() % seeds.size()]; };
    Bytes bytes = anySeed();
    for (int count = 1 + int(random() % 3); count > 0; --count) Damage(bytes, anySeed(), random);
    Bytes sent = bytes;
    bool packed = random() % 8 == 0 && vald::Zip::Compress(bytes, sent);
    if (packed && random() % 2) Damage(sent, anySeed(), random);

    Player& player = peers[i % 2];
    rt::Peer::Scope scope(player.peer);
    errors = 0;
    rt::Clock::current().Advance(1);  // the log has a new allowance in each second, all else in each frame
    player.server->Service();
    player.server->OnEvent(packed ? 2 : 1, Bytes(sent), 2 - i % 2);  // a copy without spare room behind it
    std::vector<NetServer::Event> taken = player.TakeReceived();
    bool silentlyLost = taken.empty() && errors == 0 && !sent.empty();
    if (!taken.empty() && errors == 0 && bytes.size() < 2000) seeds.push_back(bytes);  // still sound: go on from here
    if (silentlyLost || !std::ranges::all_of(taken, IsSound)) {
      fmt::print("{}: {}\n", silentlyLost ? "lost without a word" : "changes on its way", kit::Hex(sent));
      return false;
    }
  }
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  if (players::ReadCorpus().empty()) {
    fmt::print("There is no corpus here: start from the root of the tree.\n");
    return 2;
  }
  auto end = std::chrono::steady_clock::now() + std::chrono::seconds(argc > 1 ? std::atoi(argv[1]) : 60);
  unsigned first = argc > 2 ? unsigned(std::atoi(argv[2])) : 1, round = first;
  do {
    if (fork() == 0) return RunRound(round) ? 0 : 1;
    if (int status = 0; wait(&status) < 0 || status != 0) {
      fmt::print("Round {} failed.\n", round);
      return 1;
    }
    ++round;
  } while (std::chrono::steady_clock::now() < end);
  fmt::print("{} inputs, no fault.\n", (round - first) * kInputsInARound);
}
