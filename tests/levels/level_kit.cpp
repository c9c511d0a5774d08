#include "level_kit.h"

#include "app/game_state.h"
#include "data/game_item_manager.h"
#include "levels/level_base.h"
#include "runtime/nav/navigation.h"
#include "runtime/render/graphics.h"
#include "stage/hero_camera.h"

namespace level_test {

std::string LevelTest::Meadow(const Lines& rows, std::string_view legend, std::string_view id) {
  std::string bank = '"' + std::string(rows[0].size() + 2, '#') + '"', all = bank;
  for (const std::string& row : rows) all += ", \"#" + row + "#\"";
  return Place(fmt::format(R"("rows": [{}, {}], "legend": {{{}{}
    "c": {{"id": "c", "item": "inter_chest"}}, "x": {{"id": "x", "item": "hp_crate"}},
    "a": {{"id": "a", "lies": "item_apple"}}, "s": {{"id": "s", "item": "enemy_skeleton"}}}})",
                           all, bank, legend, legend.empty() ? "" : ","),
               {}, id);
}

Player& LevelTest::PlayArmed(std::string_view locationID, Hands hands) {
  Player& player = Play(locationID, hands);
  player.fightsOnTheWay = player.usesPotions = false;
  App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("weapon_shovel"), 1);
  Frames(4);
  return player;
}

Gameplay& LevelTest::gameplay() {
  return *App::gameParams()->game;
}

LevelBase& LevelTest::level() {
  return *App::gameParams()->level;
}

rt::Vec2 LevelTest::PixelOf(Vec3 point) {
  Vec3 pixel = gameplay().heroCamera()->camera().WorldToScreen(point);
  return {pixel.x, pixel.y};
}

bool LevelTest::IsGround(Vec3 point) {
  rt::NavHit hit;
  return rt::Navigation::FindGround(point, 0.45f, rt::kAllNavAreas, hit);
}

rt::SceneObject& LevelTest::Make(std::string_view json, Vec3 at) {
  std::string path = fmt::format("Trial/thing{}", ++m_made);
  rt::Resources::AddFile(path + ".object.json", std::string(json));
  return *world().Copy(*rt::Ref(rt::Resources::Load<rt::SceneObject>(path)), at, {});
}

std::unique_ptr<rt::Texture> LevelTest::Look(std::string_view name) {
  machine().SetScreen(640, 360);
  machine().OpenScreen();
  machine().Picture(name);
  return rt::Graphics::Screenshot(rt::Graphics::display().width);
}

rt::Color LevelTest::ColorAt(const rt::Texture& picture, Vec3 point) {
  return picture.Pixel(int(PixelOf(point).x), int(PixelOf(point).y));
}

float LevelTest::Changed(const rt::Texture& before, const rt::Texture& after, Vec3 point, int pixels) {
  const int left = int(PixelOf(point).x) - pixels / 2, low = int(PixelOf(point).y) - pixels / 2;
  int changed = 0;
  for (int y = low; y < low + pixels; ++y)
    for (int x = left; x < left + pixels; ++x) {
      rt::Color a = before.Pixel(x, y), b = after.Pixel(x, y);
      changed += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > 0.1f;
    }
  return float(changed) / float(pixels * pixels);
}

}  // namespace level_test
