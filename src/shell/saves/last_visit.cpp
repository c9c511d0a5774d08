#include "shell/saves/last_visit.h"

#include "game/hero/hero.h"
#include "shell/assets.h"
#include "shell/saves/patches/save_patcher.h"
#include "shell/saves/saves.h"

namespace App {

struct LastVisit {
  RT_STRUCT(LastVisit)
  int saveIndex = -1;
  std::string room, heroID, hero;
  std::optional<GameSaveInfo> info;
};

}  // namespace App

RT_DESCRIBE(App::LastVisit) {
  type.stored("saveIndex", &LastVisit::saveIndex)
      .stored("room", &LastVisit::room)
      .stored("heroID", &LastVisit::heroID)
      .stored("hero", &LastVisit::hero)
      .stored("info", &LastVisit::info);
}

namespace App {

constexpr std::string_view kRecord = "last_visit";

void KeepBeforeVisit(int saveIndex, std::string_view room) {
  const auto last = LoadCustomData<LastVisit>(kRecord);
  const auto hero = LoadHeroFromSave(saveIndex);
  if (!hero || (last && last->room == room && last->heroID == hero->instanceID())) return;
  SaveCustomData(kRecord, LastVisit{saveIndex, std::string(room), hero->instanceID(),
                                    CreateSaveProvider(saveIndex)->LoadString(HERO_SUBPATH), GetSaveInfo(saveIndex)});
}

int lastVisitor() {
  const auto last = LoadCustomData<LastVisit>(kRecord);
  if (!last || !last->info || rpg::patch::SavePatcher::IsPatchNeeded(last->info->gameVersion)) return -1;
  const auto hero = LoadHeroFromSave(last->saveIndex);
  return hero && hero->instanceID() == last->heroID ? last->saveIndex : -1;
}

void UndoLastVisit() {
  if (lastVisitor() < 0) return;
  const auto last = LoadCustomData<LastVisit>(kRecord);
  const auto slot = CreateSaveProvider(last->saveIndex);
  slot->SaveString(HERO_SUBPATH, last->hero);
  SaveGameInfo(*last->info->gameVersion, last->info->heroLevel, *slot, last->info->defaultHero);
  SaveCustomData(kRecord, LastVisit());
  SaveToFile();
}

}  // namespace App
