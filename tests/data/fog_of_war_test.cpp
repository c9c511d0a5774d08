#include "data/fog_of_war_data.h"
#include "foundation/record_json.h"
#include "kit/kit.h"

namespace {

using namespace rpg::game;
using FogTest = kit::PeerTest;

TEST_F(FogTest, SeenCellsSurviveSaveAndLoad) {
  auto location = std::make_shared<LocationData>();
  FogOfWarData& fog = *(location->fogOfWar = std::make_shared<FogOfWarData>(7, 5, 2));
  fog.Init({-10, 0, -10});
  fog.AddPosition({-9, 5, -7});     // cell 0, 1: bit 4
  fog.AddPosition({-3, 0, -4.1f});  // cell 3, 2: bit 11
  for (Position outside :
       {Position{-10.5f, 0, -7}, {-2, 0, -9}, {-9, 0, -4}, {-9, 0, -11}, {NAN, 0, 0}, {1e30f, 0, -9}}) {
    fog.AddPosition(outside);
    EXPECT_FALSE(fog.CheckPosition(outside));
  }
  std::string text = vald::ToJSON(rt::Value(location));
  EXPECT_EQ(text, R"({"$type":"rpg.game.Game+LocationData, thornquill",)"
                  R"("fogOfWar":{"data":"EAg=","cellSize":2.0,"sizeX":4,"sizeY":3}})");

  auto read = vald::FromJSON<rt::Value>(text).Shared<LocationData>()->fogOfWar;
  read->Init({-10, 0, -10});
  EXPECT_TRUE(read->CheckPosition({-8.1f, 0, -8}));
  EXPECT_FALSE(read->CheckPosition({-8, 0, -8}));
  EXPECT_TRUE(read->CheckPosition({-4, 0, -6}));
  EXPECT_EQ(log.errors().size(), 0u);
}

TEST_F(FogTest, BrokenRecordIsRepaired) {
  const struct {
    std::string members;
    int sizeX;
    bool firstSeen;
    std::size_t errors;
  } cases[] = {
      {R"("sizeX": 90, "sizeY": 90)", 90, false, 0},
      {R"("sizeX": 90, "sizeY": 90, "data": "AQ==")", 90, true, 1},
      {R"("sizeX": 90, "sizeY": 90, "data": "?")", 90, false, 1},
      {R"("sizeX": 2147483647, "sizeY": 2147483647, "data": "AQ==")", FogOfWarData::kMaxCells, true, 1},
      {R"("sizeX": -90, "sizeY": -90, "data": "AQ==")", 0, false, 1},
  };
  for (auto& [members, sizeX, firstSeen, errors] : cases) {
    SCOPED_TRACE(members);
    log.Clear();
    auto fog = vald::FromJSON<FogOfWarData>(R"({"cellSize": 1, )" + members + "}");
    ASSERT_TRUE(fog);
    EXPECT_LT(vald::ToJSON(fog).size(), 200u) << "it takes no more room than its text did";
    EXPECT_EQ(fog->sizeX(), sizeX);
    EXPECT_EQ(fog->CheckPosition({}), firstSeen);
    EXPECT_FALSE(fog->CheckPosition({89, 0, 89}));
    fog->AddPosition({89, 0, 89});
    EXPECT_EQ(fog->CheckPosition({89, 0, 89}), sizeX > 0);
    EXPECT_EQ(log.errors().size(), errors);
  }
  EXPECT_FALSE(FogOfWarData(10, 10, 0).CheckPosition({}));
  EXPECT_EQ(FogOfWarData(1e30f, 10, 1).sizeX(), FogOfWarData::kMaxCells);
}

}  // namespace
