/*
 * Sends statistics through STAT and StatSystem into a recorder that writes each event as one line,
 * then compares the lines in order. For events to arrive, StatSystem is initialised and given the
 * recorder before STAT::Init(), which sends the segment event. Quest variables take a longer way,
 * through the game's event queue, and need SendAllEvents().
 */
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "services/analytics/stat.h"
#include "services/analytics/stat_system.h"
#include "services_kit.h"

namespace services_test {
namespace {

using namespace vald::stat;
using rpg::STAT;

struct Recorder : IStatisticsSystem {
  Lines heard;

  void OnPause(bool pause) override { heard.push_back(pause ? "pause" : "resume"); }
  void OnQuit() override { heard.push_back("quit"); }
  void FlushEvents() override {}
  // An event without properties is recorded as its bare name, with no colon, so the two forms can
  // be told apart.
  void SendEvent(std::string_view eventName, const EventPropertyCollection* properties) override {
    std::string& line = heard.emplace_back(eventName);
    if (!properties) return;
    line += ":";
    for (auto& [name, property] : properties->properties()) line += " " + name + "=" + property.GetValueAsString();
  }
};

class AnalyticsTest : public kit::PeerTest {
 protected:
  std::shared_ptr<Recorder> recorder = std::make_shared<Recorder>();
};

TEST_F(AnalyticsTest, EveryEventReachesBackEndWithItsProperties) {
  StartGame();
  StatSystem::Init();
  StatSystem::AddSystem(recorder);
  STAT::Init();
  // The repeated call must not send a second TQ_segment.
  STAT::Init();
  STAT::InitEvents();

  STAT::OnLocationEntered();
  STAT::OnCreatedCoopGame();
  STAT::OnJoinedCoopGame(3);
  STAT::OnCouchGameStarted(2);
  STAT::OnEventStarted("citadel");
  STAT::OnSurvivalEnd("level_survival_graveyard", 0);
  STAT::OnRateUsClicked("changelog");
  rpg::game::TQEvents::SendM2M_SetQuestVariable({"forge", "lit"});
  // An empty value is left out as a property, so this event arrives with its name alone.
  rpg::game::TQEvents::SendM2M_SetQuestVariable({"forge", ""});
  rpg::game::GameEvents::SendAllEvents();

  EXPECT_EQ(recorder->heard,
            (Lines{"TQ_segment: runtimePlatform=Linux platform=desktop version=" GAME_VERSION
                   " editor=False live=True steam=False demo=False",
                   "TQ_location_enter: location=level_yard heroLevel=1 gameMode=Couch", "TQ_create_coop",
                   "TQ_join_coop: players=3", "TQ_start_couch: players=2", "TQ_start_event: eventName=citadel",
                   "TQ_survival_end: survivalID=level_survival_graveyard wave=0", "TQ_rate_us: place=changelog",
                   "TQ_quest_variable: name=forge value=lit", "TQ_quest_variable: name=forge"}));
}

TEST_F(AnalyticsTest, EarlyAndUnnamedEventsAreDropped) {
  StatSystem::AddSystem(recorder);
  STAT::Init();
  // StatSystem::Init() has not been called in this test, so this event is dropped, and without a
  // log line.
  STAT::OnCreatedCoopGame();
  EXPECT_EQ(log.lines(), Lines{});

  StatSystem::AddSystem(recorder);
  // Adding the same recorder again is logged and must not make it hear events twice.
  StatSystem::AddSystem(recorder);
  EventPropertyCollection properties;
  properties.AddProperty("players", 2);
  // The first value under a name wins, so players stays 2. A property without a name is dropped,
  // and "share" is already taken by the subproperties when the float arrives.
  properties.AddProperty("players", 3);
  properties.AddProperty("", 4);
  properties.AddSubproperties("share", {});
  properties.AddProperty("share", 0.5f);
  StatSystem::SendEvent("", &properties);
  StatSystem::SendEvent("once", &properties);
  StatSystem::OnPause(true);
  StatSystem::OnQuit();

  EXPECT_EQ(recorder->heard, (Lines{"once: players=2", "pause", "quit"}));
  for (const char* error : {"stat system already exist", "stat: properties players already exists",
                            "stat: subproperties share already exists", "STAT: empty event name"})
    EXPECT_TRUE(log.Has(error)) << error;
}

}  // namespace
}  // namespace services_test
