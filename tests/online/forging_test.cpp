// A joiner who sends what it likes.

#include "foundation/record_json.h"
#include "kit/event_samples.h"
#include "online_test.h"
#include "runtime/scene/world.h"
#include "shell/saves/saves.h"
#include "world/effects/net_object.h"

namespace online_test {

using enum CoopEvents;
using Group = NetServer::ReceiverGroup;

class Forging : public OnlineTest {
 protected:
  Forging() {
    Cave();
    party = PlayOnline(Yard(), 3);
    Wait(1);
    victim = party[1]->heroID();
    before = Everything();
  }

  static rt::Value Payload(std::initializer_list<rt::Value> values) {
    ByteStreamBuffer out(1 << 20);
    for (const rt::Value& value : values) out.WriteObject(value);
    return rt::Value::Box(out.CloneData());
  }

  // Of the two who keep the rules.
  std::vector<std::string> Everything() {
    std::vector<std::string> all;
    for (Player* honest : {party[0], party[1]})
      honest->Do([&] {
        all.push_back(vald::ToJSON(*App::game()));
        all.push_back(vald::ToJSON(honest->hero()));
        all.push_back(fmt::format("{} effects", rt::World::current().All<gameobject::NetObject>().size()));
        for (std::string& line : SharedState()) all.push_back(line);
        for (auto* player : App::coop()->players())
          all.push_back(fmt::format("{} {} {}", player->ready, player->platform, player->params.size()));
        for (const std::string& loid : {victim, party[0]->heroID()})
          all.push_back(fmt::format("at {:.1f}", Object(loid)->transform().position().x));
      });
    return all;
  }

  void Forge(auto send) {
    party[2]->Do(send);
    Frames(2);
  }

  void ExpectNothingChanged() {
    Wait(1);
    std::vector<std::string> now = Everything();
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) EXPECT_EQ(now[i], before[i]);
    EXPECT_FALSE(TakeErrors().empty());
    party[1]->Run({0, -1}, 0.3f);
    ExpectAllAlike({party[0], party[1]});
  }

  Party party;
  std::string victim;
  std::vector<std::string> before;
};

TEST_F(Forging, CoopEventsChangeNothingOfTheOthers) {
  int effect = party[1]->Do([] { return App::coop()->SendCreateGameObject("Effects/still", {0, 50, 0}, {}); });
  Frames(3);
  before = Everything();
  int mapEvents = 0, actor = ActorOf(*party[1]);
  party[1]->Do([&] { App::coop()->onMapEvent.Add(App::coop(), [&](const NetEvent&) { ++mapEvents; }); });
  std::string hero = vald::ToJSON(party[2]->hero());
  auto place = game::Transformation().Clone();

  const std::pair<CoopEvents, rt::Value> wellFormed[] = {
      {Connect, hero},
      {LoadGame, Payload({hero, "{}", place})},
      {SetGameVariables, "{}"},
      {LoadLevel, Payload({kCave, "", ""})},
      {LoadScene, "intro"},
      {AddHero, Payload({hero, 9, 3, place})},
      {SetNetViewIDs, Payload({victim, 77})},
      {ReadyToPlay, actor},
      {PlayerParams, Payload({actor, "h", 1, "item_key", 5})},
      {CreateGameObject, Payload({"Core/Main", 2 | 4, rt::Vec3(), rt::Quat()})},
      {CreateGameObject, Payload({"Effects/still", 1 | 8, rt::Vec3(), rt::Quat()})},
      {DestroyGameObject, effect},
      {GameObjectMessage, Payload({effect, "target", rt::Vec3{0, 50, 0.01f}})},
      {Map_SetHeroPos, rt::Vec3()},
      {Map_SetFocusedLevel, "uid"},
      {Map_OpenTreasure, Payload({"level", "uid"})},
      {Map_LoadEncounter, "level_road_encounter"},
      {PlayerPlatform, Payload({actor, "toaster", 2})},
      {CoopEvents::Restart, {}},
  };
  for (auto& [code, value] : wellFormed) Forge([&] { App::server().SendEvent(code, value, Group::Others); });

  const rt::Value nonsense[] = {{}, -1, "x", 1.5f, Payload({}), Payload({-1}), rt::Value::Box(std::vector{1})};
  for (int code = 0; code < 30; ++code)
    Forge([&] {
      for (const rt::Value& value : nonsense) App::server().SendEvent(CoopEvents(code), value, Group::Others);
    });
  ExpectNothingChanged();
  EXPECT_EQ(mapEvents, 0);
}

TEST_F(Forging, GameEventsChangeNothingOfTheOthers) {
  for (int number = 1; number < 140; ++number)
    Forge([&, type = TQEventType(number)] {
      for (const std::string& receiver : {victim, std::string("chest")})
        App::server().SendGameEvent(Group::Others, receiver, type, kit::SampleData(type));
    });
  for (const std::string& attacker : {party[2]->heroID(), std::string("chest")})
    Forge([&] {
      TQEvents::HitParams blow{.target = victim, .damageType = game::DamageType::Hit, .damage = 1e5f};
      App::server().SendGameEvent(Group::Others, attacker, TQEventType::A2A_Hit, game::PackedRecord::Pack(blow));
    });
  ExpectNothingChanged();
}

TEST_F(Forging, NobodyTakesOverOrMovesAnothersHero) {
  auto id = std::uint8_t(ViewOf(victim)->id()), me = std::uint8_t(ActorOf(*party[2]));
  const std::pair<int, vald::Bytes> events[] = {
      {201, {id, 0}},                                                                     // asks for it
      {202, {id, 0, me, 0, 0, 0}},                                                        // says that it has it
      {200, {0, 0, 0, 9, id, 0, 0, 0, 0, 32, 66, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 64}},   // x = 40
      {200, {0, 0, 0, 9, 3, 0, 0, 0, 0, 192, 127, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 64}},  // x is no number
      {200, {0, 0, 0, 9, id}},
      {249, {}},
  };
  for (auto& [code, bytes] : events)
    Forge([&] { App::server().relay().RaiseEvent(std::uint8_t(code), bytes, rt::net::Group::Others); });
  ExpectNothingChanged();
}

TEST_F(Forging, ASecondCopyOfAHeroIsSentAway) {
  Player& twin = Launch();
  twin.Do([&] { App::SaveHero(&party[1]->hero(), App::CreateSaveProvider(0).get(), false); });
  Rejoin(twin);
  Until("its dismissal", [&] { return !twin.Do([] { return App::server().inGame(); }); });
  ExpectNothingChanged();
}

}  // namespace online_test
