#include "services/analytics/stat.h"

#include "engine/platform.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/game.h"
#include "services/analytics/stat_system.h"
#include "shell/app.h"
#include "shell/services/game_version.h"

namespace rpg {

using std::string;
using vald::stat::StatSystem;

namespace {

void SendEvent(const string& eventName,
               std::initializer_list<std::pair<const char*, vald::stat::EventProperty::Value>> properties = {}) {
  vald::stat::EventPropertyCollection collection;
  for (const auto& [name, value] : properties) collection.AddProperty(name, value);
  StatSystem::SendEvent("TQ_" + eventName, properties.size() > 0 ? &collection : nullptr);
}

struct EventSubscriber : rt::Object, std::enable_shared_from_this<EventSubscriber> {
  void OnQuestVariableSet(const ev::M2M_SetQuestVariable& e) {
    SendEvent("quest_variable", {{"name", e->variable}, {"value", e->value}});
  }
};

struct StatState {
  bool initialized = false;
  std::shared_ptr<EventSubscriber> eventSubscriber = std::make_shared<EventSubscriber>();
};
rt::PerPeer<StatState> s_stat;

}  // namespace

void STAT::Init() {
  using vald::engine::Platform;
  if (std::exchange(s_stat->initialized, true)) return;
  StatSystem::Init();
  SendEvent("segment", {{"runtimePlatform", string(Platform::android() ? "Android" : "Linux")},
                        {"platform", string(Platform::name())},
                        {"version", App::gameVersion().fullVersion()},
                        {"editor", false},
                        {"live", true},
                        {"steam", false},
                        {"demo", false}});
}

void STAT::InitEvents() {
  game::GameEvents::Subscribe<&EventSubscriber::OnQuestVariableSet>(s_stat->eventSubscriber.get());
}

void STAT::OnLocationEntered() {
  const game::Game* model = App::game();
  if (!model || !model->firstHero()) return;
  SendEvent("location_enter", {{"location", model->currentLocationID()},
                               {"heroLevel", model->firstHero()->level()},
                               {"gameMode", rt::EnumName(model->gameMode())}});
}

void STAT::OnCreatedCoopGame() {
  SendEvent("create_coop");
}

void STAT::OnJoinedCoopGame(int playerCount) {
  SendEvent("join_coop", {{"players", playerCount}});
}

void STAT::OnCouchGameStarted(int playerCount) {
  SendEvent("start_couch", {{"players", playerCount}});
}

void STAT::OnEventStarted(std::string_view eventName) {
  SendEvent("start_event", {{"eventName", string(eventName)}});
}

void STAT::OnSurvivalEnd(std::string_view survivalID, int wave) {
  SendEvent("survival_end", {{"survivalID", string(survivalID)}, {"wave", wave}});
}

void STAT::OnRateUsClicked(std::string_view place) {
  SendEvent("rate_us", {{"place", string(place)}});
}

}  // namespace rpg
