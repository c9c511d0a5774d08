#include "ui/hud/players/party_line.h"

#include <fmt/ranges.h>

#include "data/localization.h"
#include "engine/showing.h"
#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/game.h"
#include "net/coop.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "ui/framework/text_format.h"

RT_DESCRIBE(rpg::ui::PartyLine) {
  type.editor("_Banner", &PartyLine::_Banner).editor("_Text", &PartyLine::_Text);
}

namespace rpg::ui {

static std::string Say(std::string_view textID, const std::vector<std::string>& names) {
  return FormatText(Localization::GetUIText(textID), fmt::format("{}", fmt::join(names, ", ")));
}

void PartyLine::OnCreate() {
  game::GameEvents::Subscribe<&PartyLine::OnDialogStart, &PartyLine::OnDialogEnd>(this);
}

void PartyLine::OnDialogStart(const ev::M2A_DialogStart& e) {
  m_talkerID = e->heroID;
  m_stale = true;
}

void PartyLine::OnDialogEnd(const ev::M2A_DialogEnd&) {
  m_talkerID.clear();
  m_stale = true;
}

std::string PartyLine::News() const {
  Coop* coop = App::coop();
  if (!coop || !App::game()) return {};
  const Coop::IPlayer* talker = coop->GetPlayer(m_talkerID);
  if (talker && talker != &coop->player()) return Say("party_talks", {talker->name});

  const Coop::IPlayer* master = coop->GetMasterPlayer();
  if (master && !master->ready) return Say("party_waits_for", {master->name});

  std::vector<std::string> atExit, missing;
  for (const Friend& one : m_party) (one.atExit ? atExit : missing).push_back(one.name);
  if (atExit.empty() || missing.empty()) return {};
  return coop->player().agreedToExit ? Say("party_waits_for", missing) : Say("party_at_exit", atExit);
}

bool PartyLine::Friend::Is(const CoopPlayer& player) const {
  return player.playerID == playerID && player.ready == ready && player.agreedToExit == atExit && player.name == name;
}

// Shows one notice at a time, at a rate at which players can read them. Otherwise strangers who keep joining and
// leaving would fill the notice queue for minutes.
void PartyLine::NotifyJoinedOrLeft() {
  constexpr double kPause = 4;  // seconds
  const double now = vald::GameTime::realTime();
  if (m_announcedParty.empty()) m_announcedParty = m_party;  // a new scene
  if (now < m_announcedAt + kPause) return;
  auto firstNotIn = [](const std::vector<Friend>& known, const std::vector<Friend>& those) {
    return std::ranges::find_if(
        those, [&](const Friend& one) { return !std::ranges::count(known, one.playerID, &Friend::playerID); });
  };
  auto tell = [&](std::string_view textID, const Friend& one) {
    ClientEvents::SendEvent("notification", Say(textID, {one.name}));
    m_announcedAt = now;
  };
  if (const auto left = firstNotIn(m_party, m_announcedParty); left != m_announcedParty.end()) {
    tell("notif_friend_left", *left);
    m_announcedParty.erase(left);
  } else if (const auto comes = firstNotIn(m_announcedParty, m_party); comes != m_party.end()) {
    tell("notif_friend_comes", *comes);
    m_announcedParty.push_back(*comes);
  }
}

void PartyLine::OnUpdate() {
  std::vector<const Coop::IPlayer*> players;
  if (App::coop()) players = App::coop()->players();
  auto same = [](const Friend& one, const Coop::IPlayer* player) { return one.Is(*player); };
  NotifyJoinedOrLeft();
  if (!std::exchange(m_stale, false) && std::ranges::equal(m_party, players, same)) return;

  m_party.clear();
  for (auto* player : players) m_party.push_back({player->playerID, player->name, player->ready, player->agreedToExit});
  const std::string news = News();
  if (!news.empty()) _Text->SetText(news);
  Show(_Banner, !news.empty());
}

}  // namespace rpg::ui
