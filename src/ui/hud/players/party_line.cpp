#include "ui/hud/players/party_line.h"

#include <fmt/ranges.h>

#include "data/localization.h"
#include "engine/showing.h"
#include "game/events/game_events.h"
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

void PartyLine::OnDialogStart(const game::ev::M2A_DialogStart& e) {
  m_talkerID = e->heroID;
}

std::string PartyLine::News() const {
  Coop* coop = App::coop();
  if (!coop || !App::game()) return {};
  const Coop::IPlayer* talker = coop->GetPlayer(m_talkerID);
  if (talker && talker != &coop->player()) return Say("party_talks", {talker->name});

  std::vector<std::string> atExit, missing;
  for (const Coop::IPlayer* player : coop->players()) (player->agreedToExit ? atExit : missing).push_back(player->name);
  if (atExit.empty() || missing.empty()) return {};
  return coop->player().agreedToExit ? Say("party_waits_for", missing) : Say("party_at_exit", atExit);
}

void PartyLine::NoticeChanges() {
  std::vector<std::pair<int, std::string>> now;
  if (App::coop())
    for (const Coop::IPlayer* player : App::coop()->players()) now.emplace_back(player->playerID, player->name);
  const auto before = std::exchange(m_players, now);
  auto tell = [](std::string_view textID, const auto& those, const auto& known) {
    for (auto& one : those)
      if (std::ranges::count(known, one.first, &std::pair<int, std::string>::first) == 0)
        ClientEvents::SendEvent("notification", Say(textID, {one.second}));
  };
  if (before.empty()) return;  // a new scene
  tell("notif_friend_comes", now, before);
  tell("notif_friend_left", before, now);
}

void PartyLine::OnUpdate() {
  NoticeChanges();
  const std::string news = News();
  if (!news.empty()) _Text->SetText(news);
  Show(_Banner, !news.empty());
}

}  // namespace rpg::ui
