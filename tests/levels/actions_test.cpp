#include "engine/components/actions.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"

#include "engine/sound/auto_sound.h"
#include "foundation/url.h"
#include "level_kit.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/ui/text.h"
#include "shell/client_events.h"
#include "stage/auto_effect_rpg.h"

namespace level_test {

class ActionsTest : public LevelTest {
 protected:
  // An object whose helper gets these calls, as content would write them.
  rt::SceneObject& Helper(std::string_view calls, Vec3 at = {}, std::string_view more = {}) {
    return Make(fmt::format(R"({{{}"rpg.ActionHelper": {{}}, "rpg.Actions": {{"_Actions": [{}]}},
      "children": [{{"name": "Other", "position": [4, 0, 0]}}]}})",
                            more, calls),
                at);
  }
  static void Do(rt::SceneObject& helper) { helper.Get<Actions>()->DoActions(); }
};

TEST_F(ActionsTest, DestroyActionRemovesOwnOrGivenObject) {
  Play(Meadow({"@"}));
  rt::Ref later = &Helper(R"({"method": "Destroy", "argument": 0.5})");
  rt::Ref now = &Helper(R"("Destroy")");
  rt::Ref killer = &Helper(R"({"method": "Destroy", "argument": "./Other"})");
  for (auto& helper : {later, now, killer}) Do(*helper);
  Frames(2);
  ASSERT_TRUE(later && !now && killer && !killer->Find("Other"));
  Do(*killer);
  Wait(0.5f);
  EXPECT_TRUE(!later && killer);
}

TEST_F(ActionsTest, ActionsCreateItemsAndSendEvents) {
  Player& player = Play(Meadow({",,,,,", "@,,,x", ",,,,,"}));
  Do(Helper(R"({"method": "CreateGameItem", "argument": "hp_barrel"}, {"method": "SendQuestEvent", "argument": "ready"},
               {"method": "SetClientEventParam", "argument": "one"}, {"method": "SendClientEvent", "argument": "ring"},
               {"method": "SendClientEvent", "argument": "ring"})",
            {7, 0, 7}));
  ClientEvents::Subscribe("test", {"ring"});
  Lines rings;
  ClientEvents::PopEvents("test", "ring",
                          [&](const rt::Value& data) { rings.push_back(data.GetOr(std::string("none"))); });
  EXPECT_EQ(rings, (Lines{"one", "none"}));
  Frames(2);
  EXPECT_EQ(machine().Heard(TQEventType::M2M_QuestEvent), 1);
  const std::string barrel = player.Nearest("hp_barrel");
  EXPECT_EQ(ObjectOf(barrel).transform().position(), Vec3(7, 0, 7));

  ObjectOf("x").Send("DeleteFromLocation", rt::Ref(GameItemObject::GetByLOID(barrel)));
  ObjectOf("x").Send("SendGameEvent_Damage", 0.0f);
  Frames(2);
  EXPECT_FALSE(location().Exist(barrel) || GameItemObject::GetByLOID(barrel));
  EXPECT_EQ(machine().Heard(TQEventType::A2A_Die, "x"), 1);

  rt::SceneObject& walker =
      Helper(R"({"method": "Path_MoveToPoint", "argument": "./Other"})", {5, 0, 3}, R"("NavAgent": {},)");
  Do(walker);
  Wait(3);
  EXPECT_LT(rt::Distance(walker.transform().position(), {9, 0, 3}), 0.5f);
}

TEST_F(ActionsTest, OnlyHostDeletesObjectsAndSetsStates) {
  auto players = PlayOnline(Meadow({"@,,c,g"}, R"("g": {"id": "g", "item": "inter_gate", "state": "closed"})"), 2);
  for (Player* player : {players[1], players[0]}) {
    player->Do([] {
      EXPECT_TRUE(ObjectOf("g").Send("SetSMState", "open"));
      EXPECT_TRUE(ObjectOf("g").Send("DeleteFromLocation", rt::Ref(GameItemObject::GetByLOID("c"))));
    });
    Wait(0.5f);
    const bool done = player == players[0];
    for (Player* peer : players) {
      EXPECT_EQ(peer->Do([] { return location().Exist("c"); }), !done);
      EXPECT_EQ(peer->machine().Heard(TQEventType::M2A_SMStateSet, "g"), done);
    }
  }
}

TEST_F(ActionsTest, TimedActionWaitsForItsDelayInGameTime) {
  Play(Meadow({"@"}));
  Lines opened;
  vald::Url::SetOpener([&](const std::string& url) { opened.push_back(url); });
  rt::SceneObject& timer = Make(R"({"rpg.ActionHelper": {}, "rpg.TimedActions": {"_Delay": 0.5,
    "_Actions": [{"method": "OpenUrl", "argument": "https://127.0.0.1/a b?c=ä"}]}})");
  gameplay().Pause(true);
  Wait(1);
  gameplay().Pause(false);
  for (std::size_t round : {1, 2}) {
    Wait(0.4f);
    EXPECT_EQ(opened.size(), round - 1);
    Wait(1);
    EXPECT_EQ(opened, Lines(round, "https://127.0.0.1/a%20b?c=%C3%A4"));
    timer.Send("Reset");
  }
  vald::Url::SetOpener({});
  timer.SetActive(false);

  for (bool kept : {true, false}) {
    rt::SceneObject& bell = Make(fmt::format(
        R"({{"rpg.TQAudioSource": {{"_Clip": "Sounds/coin", "_PlayOnAwake": true, "_KeepAlive": {}}}}})", kept));
    Frames();
    bell.Send("Play");
    EXPECT_EQ(bell.GetAllInChildren<AutoSound>().size(), kept ? 1u : 2u);
  }
}

TEST_F(ActionsTest, EffectAndItsLabelDisappearTogether) {
  Play(Meadow({"@"}));
  const std::pair<const char*, float> effects[] = {
      {R"("rpg.AutoEffectRPG": {})", 1},
      {R"("rpg.AutoEffectRPG": {}, "ParticleSystem": {"_Duration": 1.5})", 1.5f},
      {R"("rpg.AutoEffectRPG": {"_DestroyDelay": 0.5}, "ParticleSystem": {"_Duration": 1.5})", 0.5f},
  };
  for (auto [parts, lifetime] : effects) {
    gameplay().Pause(true);
    rt::Ref effect =
        &Make(fmt::format(R"({{{}, "children": [{{"name": "Label", "layer": "UI", "Rect": {{}}}}]}})", parts));
    rt::Ref label = effect->Find("Label");
    Frames(3);
    EXPECT_EQ(label->parent(), effect.get());
    gameplay().Pause(false);
    Wait(lifetime - 0.1f);
    EXPECT_TRUE(effect && label->parent() != effect.get());
    Wait(0.25f);
    EXPECT_FALSE(effect || label) << parts;
  }
}

}  // namespace level_test
