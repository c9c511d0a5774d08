// The parts of the map that are plain work on numbers, and what its content must keep to.

#include <set>

#include "data/localization.h"
#include "foundation/record_json.h"
#include "map_test.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/image.h"

using kit::Hands;
using kit::Player;
using rpg::ui::MapDarkness;
using rpg::ui::MapParams;
using Bytes = std::vector<std::uint8_t>;

TEST(MapRecord, SavedMapFormatNeverChanges) {
  MapParams record = vald::FromJSON<MapParams>(R"({"roadEvents": null, "playedRobbery": null})").value();
  record.GetLevelState("met");
  record.OnLevelStarted("level_camp");
  EXPECT_EQ(vald::ToJSON(record), R"({"currentLevel":"level_camp","roadEvents":{"levelsToNextEvent":-1},)"
                                  R"("levelStates":{"met":{},"level_camp":{"state":2}},"roadLevels":[],)"
                                  R"("playedRobbery":[],"playedTreasure":[],"playedOnlyOnce":[]})");
  record = {};
  record.roadLevels = {{2, "a", "b", "find"}};
  record.OnLevelStarted("find");
  EXPECT_EQ(
      vald::ToJSON(record),
      R"({"currentLevel":"find","onRoadPoint":{"pointIndex":2,"level1":"a","level2":"b","levelID":"find"},)"
      R"("roadEvents":{},"levelStates":{},"roadLevels":[],"playedRobbery":[],"playedTreasure":[],"playedOnlyOnce":[]})");
}

TEST(MapDarkness, OverlappingHolesBecomeMoreTransparent) {
  const Bytes hole{0, 0, 0, 0, 0, 0, 0, 64, 0, 0, 0, 128, 0, 0, 0, 255};  // 2 by 2
  Bytes mask(3 * 3 * 4, 255);
  for (auto [x, y] : {std::pair{-1, 0}, {2, -1}, {2, -1}, {2, 2}, {3, 0}, {0, -2}, {-7, 1}})
    MapDarkness::CopyPixels32(mask, 3, {x, y, 2, 2}, hole);
  Bytes expected(3 * 3 * 4, 255);
  expected[0 * 4 + 3] = 64, expected[2 * 4 + 3] = 64, expected[8 * 4 + 3] = 0;
  EXPECT_EQ(mask, expected);
}

TEST(MapDarkness, OpaqueMaskMovesGreenChannelIntoRed) {
  const Bytes splat{10, 200, 7, 9, 10, 200, 7, 9, 10, 200, 7, 9, 100, 200, 7, 9};
  Bytes result = splat;
  MapDarkness::MoveGreenToRed(result, Bytes{0, 0, 0, 0, 0, 0, 0, 128, 0, 0, 0, 255, 0, 0, 0, 255}, splat);
  EXPECT_EQ(result, (Bytes{10, 200, 7, 9, 111, 99, 7, 9, 210, 0, 7, 9, 44, 0, 7, 9}));
}

TEST_F(MapTest, LockedLocationsAreHiddenOnMap) {
  Play(kPlace);
  OpenMap({kCamp, kGate});
  auto pixelAt = [](const rt::Texture& texture, const char* marker) {
    return texture.Pixel(int((At(marker).x / 3200 + 0.5f) * 1024), int((At(marker).y / 1900 + 0.5f) * 1024));
  };
  auto ink = [&](const char* marker) { return pixelAt(*level()._Darkness->_Sprite->texture, marker).a; };
  EXPECT_EQ(std::vector({ink(kCamp), ink(kGate), ink(kArchive), ink(kGraveyard)}), std::vector({0.f, 0.f, 1.f, 1.f}));
  const rt::Texture& splat = *level()._MapPlanes[0]->_Material->texture(rt::ShaderProperty("_SplatMap01"));
  EXPECT_EQ(pixelAt(splat, kCamp).g, 1);
  EXPECT_EQ(pixelAt(splat, kGraveyard).g, 0);

  rt::Texture narrow(64, 64, rt::Texture::Format::Alpha8), gone(64, 64);
  gone.Upload(false);
  Marker(kCamp)._Hole = &narrow, Marker(kGate)._Hole = &gone;
  MapDarkness again;
  again.BuildMap(level(),
                 [](const rpg::MapLevel& m) { return m.name() == kCamp || m.name() == kGate || m.name() == kArchive; });
  EXPECT_EQ(std::vector({ink(kCamp), ink(kGate), ink(kArchive)}), std::vector({1.f, 1.f, 0.f}));
  EXPECT_EQ(TakeErrors().size(), 2);
}

TEST_F(MapTest, ShortestPathCountsDistanceNotRoads) {
  Play(kPlace);
  OpenMap();
  rpg::ui::RoadGraph graph;
  auto &a = graph.Add(Marker(kCamp)), &b = graph.Add(Marker(kWoods)), &c = graph.Add(Marker(kGate));
  auto& island = graph.Add(Marker(kInn));
  auto join = [&](auto& from, auto& to, float distance) {
    rpg::ui::Road& road = graph.AddRoad(*level()._Roads->GetInChildren<rpg::MapRoad>(), from, to);
    road.distance = distance;
    return &road;
  };
  join(a, c, 5), join(a, b, 3);
  const std::deque shortest{join(b, a, 2), join(b, c, 2)};
  EXPECT_EQ(graph.Dijkstra(a, c), shortest);
  EXPECT_TRUE(graph.Dijkstra(a, island).empty());
}

TEST_F(MapTest, EveryRoadOnMapConnectsTwoMarkers) {
  Play(kPlace);
  OpenMap();
  std::set<std::string> ids, uids;
  for (const auto& marker : level().levels()) {
    EXPECT_TRUE(!marker->uid().empty() && uids.insert(marker->uid()).second) << marker->name();
    if (marker->levelID().empty()) continue;
    EXPECT_TRUE(ids.insert(marker->levelID()).second) << marker->name();
    EXPECT_NE(rpg::Localization::GetSubstitution(marker->levelID()), "") << marker->name();
  }
  for (rpg::MapRoad* road : level()._Roads->GetAllInChildren<rpg::MapRoad>()) {
    EXPECT_LT(Distance(road->GetPosition(0), road->_Level1->transform().position()), 1) << road->name();
    EXPECT_LT(Distance(road->GetPosition(road->pointCount() - 1), road->_Level2->transform().position()), 1)
        << road->name();
    for (int i = 0; i < road->pointCount(); ++i)
      if (auto* point = road->GetRoadPoint(i); point && point->_MapLevel) {
        EXPECT_LT(Distance(road->GetPosition(i), point->_MapLevel->transform().position()), 1) << point->name();
      }
  }
  EXPECT_FALSE(level()._RoadLevels->GetLevelsForHero(99, rpg::Chapter::One).empty());  // logs those that are missing
}

TEST_F(MapTest, StickLeadsAlongEveryOpenRoad) {
  Player& player = Play(kPlace, Hands::Gamepad);
  OpenMap();
  std::vector<std::string> story;
  for (const auto& marker : level().levels()) story.push_back(marker->levelID());
  for (const std::string& opened : story) {
    OpenMap({opened});
    Wait(1);  // a player needs this long to look at the map
    for (rpg::MapRoad* road : level()._Roads->GetAllInChildren<rpg::MapRoad>())
      for (auto [from, to] : {std::pair(road->_Level1, road->_Level2), {road->_Level2, road->_Level1}}) {
        if (!from->_Button->canBeUsed() || !to->_Button->canBeUsed()) continue;
        from->_Button->Select();
        const rt::Vec3 way = to->transform().localPosition() - from->transform().localPosition();
        player.gamepad().LeftStick(rt::Vec2{way.x, way.y}.Normalized());
        Frames(2);
        player.gamepad().LeftStick({});
        Frames(4);
        EXPECT_EQ(rt::Focus::selected(), &to->_Button->object())
            << from->name() << " to " << to->name() << " once " << opened << " is open";
      }
  }
}
