#include "data/fog_of_war_data.h"
#include "game/events/things.h"
#include "hud_test.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "ui/hud/map/fog_of_war_render.h"
#include "ui/hud/map/ui_map.h"

namespace hud_test {

class Maps : public HudTest {
 protected:
  // The kinds of marks that show, in the order of the alphabet.
  static Lines marks() {
    Lines names;
    for (rt::Transform* mark : UiDriver::Find("_Map/Places")->transform().children())
      if (mark->object().activeSelf()) names.push_back(mark->name());
    std::ranges::sort(names);
    return names;
  }
  static rt::Transform& Mark(std::string_view name) { return UiDriver::Find(name)->transform(); }
};

TEST_F(Maps, MarkersShowCurrentStateOfQuestsAndObjects) {
  Player& player = Play(Yard(R"(
errand:
  talk npc_smith !
    npc: Look into the chest.
  quest
    task "Open the chest": use chest
)"));
  player.Tap(ControlType::Map);
  EXPECT_EQ(marks(), (Lines{"_ChestMarker", "_ExitMarker", "_NPCNewQuestMarker", "_TorchMarker", "_TreasureMarker"}));
  // Both axes have the scale of the longer side, and north is up.
  rt::Vec3 onMap = Mark("_TorchMarker").localPosition() - Mark("_HeroMarker").localPosition();
  rt::Vec3 inLevel = player.PlaceOf("torch") - player.position();
  EXPECT_GT(onMap.x, 50);
  EXPECT_NEAR(onMap.y / onMap.x, inLevel.z / inLevel.x, 0.01f);
  rt::Vec3 back = hud()._Map->GetWorldPos(hud()._Map->GetMapPos(player.PlaceOf("torch"))) - player.PlaceOf("torch");
  EXPECT_LT(std::hypot(back.x, back.z), 0.01f);
  ExpectToFit("fresh");
  player.Tap(ControlType::Map);

  player.Talk("npc_smith");
  Give(player, "item_torch", 1);
  player.Use("torch");
  TQEvents::SendM2A_Activate("treasure", false);
  player.Tap(ControlType::Map);
  EXPECT_EQ(marks(), (Lines{"_ChestMarker", "_ExitMarker", "_NPCMarker", "_TaskMarker", "_UsedTorchMarker"}));
  EXPECT_EQ(Mark("_UsedTorchMarker").localScale().x, 1.5f);
  player.Tap(ControlType::Map);

  player.Use("chest");
  TQEvents::SendM2A_Activate("treasure", true);
  Frames(3);
  EXPECT_TRUE(player.Sees("_MapButtonEffect"));
  player.Tap(ControlType::Map);
  EXPECT_EQ(marks(), (Lines{"_ExitMarker", "_NPCMarker", "_TreasureMarker", "_UsedTorchMarker"}));
  EXPECT_FALSE(player.Sees("_MapButtonEffect"));
}

TEST_F(Maps, ExploredAreaIsStillVisibleAfterReturning) {
  Player& player = Play(Yard());
  game::Position far(player.PlaceOf("treasure"));
  EXPECT_FALSE(game().fogOfWar()->CheckPosition(far));
  player.WalkTo(far.asVector(), 0.2f);
  far = game::Position(player.position());
  Frames();
  LeaveAndReturn();
  EXPECT_TRUE(game().fogOfWar()->CheckPosition(far));
}

TEST_F(Maps, FogOfWarIsRedrawnOnlyWhenNewAreaIsExplored) {
  Launch();
  ASSERT_TRUE(rt::Graphics::drawer() || rt::Graphics::Open({.width = 320, .height = 180, .offscreen = true}));
  rt::Bounds level{{100, 0, 0}, {100, 50, 50}};
  auto cells = std::make_shared<game::FogOfWarData>(200, 100, 4);
  cells->Init(game::Position(level.min()));
  ui::FogOfWarRender fog;
  fog.Init(level, 200, cells);  // a pixel a metre
  auto passes = [&] {
    int before = rt::Graphics::counts().passes;
    fog.UpdateTexture();
    return rt::Graphics::counts().passes - before;
  };
  auto seen = [&](int x, int z) { return fog.texture()->Pixel(x, z + 100).a; };
  EXPECT_EQ(passes(), 1);
  EXPECT_EQ(seen(100, 0), 0);

  for (int i = 0; i < 32; ++i) fog.SetPoint({float(i) * 4 + 1, 0, 41});
  EXPECT_EQ(passes(), 2);
  fog.SetPoint({2, 0, 40});
  fog.SetPoint({-20, 0, 0});
  EXPECT_EQ(passes(), 0);
  fog.SetPoint({190, 0, -42});
  EXPECT_EQ(passes(), 3);
  EXPECT_TRUE(seen(2, 40) == 1 && seen(126, 40) == 1 && seen(190, -42) == 1);
  EXPECT_TRUE(seen(2, -42) == 0 && seen(190, 42) == 0);
}

}  // namespace hud_test
