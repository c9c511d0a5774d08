#include "kit/game_data.h"

#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "data/localization.h"

namespace kit {

void SetTable(const std::string& kind, std::string csv) {
  rt::Resources::AddFile("Tables/game." + kind + ".csv", std::move(csv));
}

void StartGameData() {
  rpg::GameParamManager::Init();
  rpg::gameitem::GameItemManager::Init([count = 0]() mutable { return "iid" + std::to_string(++count); });
  rpg::Localization::Init("en-US", {}, nullptr);
}

}  // namespace kit
