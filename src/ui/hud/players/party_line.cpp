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
  RT_EDITOR(_Banner, _Text);
}

namespace rpg::ui {

static std::string TextWithNames(std::string_view textID, const std::vector<std::string>& names) {
  return FormatText(Localization::GetUIText(textID), fmt::format("{}", fmt::join(names, ", ")));
}

void PartyLine::OnCreate() {
  game::GameEvents::Subscribe<&PartyLine::OnDialogStart, &PartyLine::OnDialogEnd>(this);
}

void PartyLine::OnDialogStart(const ev::M2A_DialogStart& e) {
  m_talkerID = e->heroID;
  m_needsUpdate = true;
}

void PartyLine::OnDialogEnd(const ev::M2A_DialogEnd&) {
  m_talkerID.clear();
  m_needsUpdate = true;
}

std::string PartyLine::WaitingText() const {
  Coop* coop = App::coop();
  if (!coop || !App::game()) return {};
  const Coop::IPlayer* talker = coop->GetPlayer(m_talkerID);
  if (talker && talker != &coop->player()) return TextWithNames("party_talks", {talker->name});

  const Coop::IPlayer* master = coop->GetMasterPlayer();
  if (master && !master->ready) return TextWithNames("party_waits_for", {master->name});

  std::vector<std::string> atExit, missing;
  for (const PartyMember& one : m_party) (one.atExit ? atExit : missing).push_back(one.name);
  if (atExit.empty() || missing.empty()) return {};
  const std::string line =
      coop->player().agreedToExit ? TextWithNames("party_waits_for", missing) : TextWithNames("party_at_exit", atExit);
  return fmt::format("{}\n{}", line, Localization::GetUIText("party_comes_along"));
}

bool PartyLine::PartyMember::Is(const CoopPlayer& player) const {
  return player.playerID == playerID && player.ready == ready && player.agreedToExit == atExit && player.name == name;
}

// Shows one notice at a time, at a rate at which players can read them. Otherwise strangers who keep joining and
// leaving would fill the notice queue for minutes.
void PartyLine::NotifyJoinedOrLeft() {
  constexpr double kNoticeInterval = 4;  // seconds
  const double now = vald::GameTime::realTime();
  if (m_announcedParty.empty()) m_announcedParty = m_party;  // a new scene
  if (now < m_announcedAt + kNoticeInterval) return;
  auto firstNotIn = [](const std::vector<PartyMember>& known, const std::vector<PartyMember>& those) {
    return std::ranges::find_if(those, [&](const PartyMember& one) {
      return !std::ranges::count(known, one.playerID, &PartyMember::playerID);
    });
  };
  auto notify = [&](std::string_view textID, const PartyMember& one) {
    ClientEvents::SendEvent("notification", TextWithNames(textID, {one.name}));
    m_announcedAt = now;
  };
  if (const auto left = firstNotIn(m_party, m_announcedParty); left != m_announcedParty.end()) {
    notify("notif_friend_left", *left);
    m_announcedParty.erase(left);
  } else if (const auto newMember = firstNotIn(m_announcedParty, m_party); newMember != m_party.end()) {
    notify("notif_friend_comes", *newMember);
    m_announcedParty.push_back(*newMember);
  }
}

void PartyLine::OnUpdate() {
  std::vector<const Coop::IPlayer*> players;
  if (App::coop()) players = App::coop()->players();
  auto same = [](const PartyMember& one, const Coop::IPlayer* player) { return one.Is(*player); };
  NotifyJoinedOrLeft();
  if (!std::exchange(m_needsUpdate, false) && std::ranges::equal(m_party, players, same)) return;

  m_party.clear();
  for (auto* player : players) m_party.push_back({player->playerID, player->name, player->ready, player->agreedToExit});
  const std::string text = WaitingText();
  if (!text.empty()) _Text->SetText(text);
  Show(_Banner, !text.empty());
}

}  // namespace rpg::ui
