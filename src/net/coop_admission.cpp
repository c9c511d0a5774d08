#include "net/coop_admission.h"

#include "game/events/game_events.h"
#include "game/game.h"
#include "net/coop.h"
#include "net/coop_pass.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/app.h"

namespace rpg {

// --- Waiting

bool CoopAdmission::HoldBack(NetEvent& e) {
  constexpr std::ptrdiff_t kMaxWaitingEvents = 64;  // events of one sender
  const auto waiting = std::ranges::count(m_events, e.senderID, &NetEvent::senderID);
  if (!waiting && (e.eventCode != CoopEvents::Connect || m_coop.GetPlayer(e.senderID))) return false;
  if (waiting < kMaxWaitingEvents) m_events.push_back(std::move(e));
  return true;
}

std::vector<NetEvent> CoopAdmission::TakeDueEvents(const NetServer& server) {
  std::erase_if(m_events, [&](const NetEvent& e) { return !server.FindPlayer(e.senderID); });
  if (m_events.empty()) RestartWait();
  if (m_events.empty() || !MayAdmit(server)) return {};
  m_lastAdmission = rt::Clock::current().unscaledTime;
  return std::exchange(m_events, {});
}

void CoopAdmission::RestartWait() {
  m_waitSince = rt::Clock::current().unscaledTime;
}

bool CoopAdmission::MayAdmit(const NetServer& server) const {
  constexpr double kMaxAdmissionWait = 1, kMinAdmissionInterval = 1;  // seconds
  // Admits somebody at most once a second: each joiner briefly delays all others, and some keep coming and going.
  if (!App::game() || rt::Clock::current().unscaledTime - m_lastAdmission < kMinAdmissionInterval) return false;
  if (std::ranges::any_of(m_coop.players(), [](auto* player) { return player->leftAt.has_value(); }))
    return false;  // until Coop::RemoveAbsentPlayers has made room
  const bool settled = game::GameEvents::idle() && server.idle();
  return settled || !App::game()->onLocation() || rt::Clock::current().unscaledTime - m_waitSince > kMaxAdmissionWait;
}

void CoopAdmission::KickSilentJoiners(NetServer& server) {
  constexpr double kHelloTimeout = 10, kLoadingTimeout = 120;  // seconds
  const double now = rt::Clock::current().unscaledTime;
  if (!server.inGame()) return;
  rt::OrderedMap<int, double> silent;
  for (const rt::net::Player& player : server.relay().room()->players) {
    const int id = player.actorID;
    const Coop::IPlayer* known = m_coop.GetPlayer(id);
    if (known && m_coop.SecondsWaitedFor(*known) < kLoadingTimeout) continue;
    if (std::ranges::count(m_events, id, &NetEvent::senderID)) continue;
    const double* since = m_silentSince.Get(id);
    silent[id] = since ? *since : now;
    if (now - silent[id] < kHelloTimeout) continue;
    server.CloseConnection(id);
    silent[id] = INFINITY;  // asks the relay only once: closing may take a while, and this runs many times a frame
  }
  m_silentSince = std::move(silent);
}

// --- The heroes who have been admitted

CoopAdmission::Hero* CoopAdmission::FindHero(std::string_view heroID) {
  auto found = std::ranges::find(m_heroes, heroID, &Hero::heroID);
  return found == m_heroes.end() ? nullptr : &*found;
}

const CoopAdmission::Hero* CoopAdmission::AddHero(std::string_view heroID, int playerID) {
  constexpr std::size_t kMaxHeroes = 1000;
  if (m_heroes.size() >= kMaxHeroes) return nullptr;
  return &m_heroes.emplace_back(std::string(heroID), CoopPass::NewSecret(), nullptr, playerID);
}

// Call it when the party moves on: on the next visit, a generated dungeon has other rooms.
void CoopAdmission::ForgetPlaces() {
  for (Hero& hero : m_heroes) hero.place = nullptr;
}

}  // namespace rpg
