#include "ui/menus/slots/game_saves.h"

#include <ctime>

#include "data/localization.h"
#include "engine/object_helper.h"
#include "foundation/log.h"
#include "levels/shaders.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "shell/saves/saves.h"
#include "stage/object_creator.h"
#include "ui/framework/text_format.h"
#include "ui/menus/pictures/hero_render.h"

namespace rpg::ui {

namespace {

constexpr int kIconSize = 256;

}  // namespace

void GameSaves::Init() {
  for (int index : App::FindHeroSlots(App::zipProvider())) {
    GameSave& save = m_saves[index];
    save.index = index;
    try {
      save.info = App::GetSaveInfo(index);
      save.hasGameSave = App::HasGameSave(index);
      save.saveText = save.info ? InfoText(*save.info) : Localization::GetUIText("unknown_save");
      save.hero = App::LoadHeroFromSave(index);
    } catch (const std::exception&) {
      vald::LOG::Exception("save name");
    }
    if (save.hero) save.heroIcon = std::make_unique<rt::Texture>(kIconSize, kIconSize);
  }
  for (const GameSave* save : NewestFirst())
    if (save->hero) m_undrawn.insert(m_undrawn.begin(), save->index);
  if (!m_undrawn.empty()) m_render = ObjectCreator::CreateHeroRender<HeroRender>();
  if (m_render) m_render->Init(kIconSize);
}

void GameSaves::DrawNextIcon() {
  if (!m_render) return;
  if (const GameSave* save = GetSave(m_undrawn.back())) m_render->Render(save->hero.get(), *save->heroIcon);
  Shaders::SetShaderParams(false, false, false, false);  // restores the menu's lighting
  m_undrawn.pop_back();
  if (m_undrawn.empty()) vald::engine::ObjectHelper::DestroyImmediate(m_render);
}

const GameSave* GameSaves::GetSave(int saveIndex) const {
  auto found = m_saves.find(saveIndex);
  return found == m_saves.end() ? nullptr : &found->second;
}

std::vector<const GameSave*> GameSaves::NewestFirst(std::chrono::seconds gameAddition) const {
  std::vector<const GameSave*> sorted;
  for (const auto& [index, save] : m_saves) sorted.push_back(&save);
  std::ranges::stable_sort(sorted, std::greater(), [&](const GameSave* save) -> App::GameSaveInfo::Time {
    if (!save->info) return App::GameSaveInfo::Time::min();
    return save->info->saveTime() + gameAddition * int(save->hasGameSave);
  });
  return sorted;
}

std::string GameSaves::LevelText(int level) {
  return Localization::GetUIText("Lv.") + std::to_string(level);
}

std::string GameSaves::InfoText(const App::GameSaveInfo& info) {
  const std::time_t time = std::chrono::floor<std::chrono::seconds>(info.saveTime()).time_since_epoch().count();
  const std::string level = LevelText(info.heroLevel);
  std::tm local{};
  if (!localtime_r(&time, &local)) return level;
  const std::string date = FormatText(Localization::GetUIText("save_time"), local.tm_mday, local.tm_mon + 1,
                                      local.tm_year + 1900, local.tm_hour, fmt::format("{:02}", local.tm_min),
                                      (local.tm_hour + 11) % 12 + 1, local.tm_hour < 12 ? "AM" : "PM");
  return fmt::format("{} [{}]", level, date);
}

}  // namespace rpg::ui
