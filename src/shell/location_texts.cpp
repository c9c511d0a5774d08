#include "shell/location_texts.h"

#include <set>

#include "data/global_params.h"
#include "data/localization.h"
#include "game/game_levels.h"
#include "game/journal.h"
#include "quests/nodes/flow_nodes.h"
#include "runtime/core/peer.h"
#include "runtime/render/texture.h"
#include "shell/assets.h"
#include "shell/services/serializer.h"

namespace rpg::GameHelpers {

using namespace questsystem;

static rt::PerPeer<std::set<std::string, std::less<>>> s_loaded;

static void LoadTexts(const std::string& graphID, const QuestSystem* graph) {
  Localization::LoadLocationTexts([&](const std::string& language) {
    std::string path = fmt::format("{}{}.text.{}", GlobalParams::LOCATIONS_PATH, graphID, language);
    auto* asset = rt::Resources::Load<rt::TextAsset>(path);
    return asset ? Serializer::Deserialize<Localization::Texts>(asset->text()) : nullptr;
  });
  if (!graph) return;
  for (const auto& node : graph->nodes())
    if (auto* subquest = dynamic_cast<const SubquestNode*>(node.get()))
      LoadTexts(graphID + "." + subquest->subquestID, subquest->questSystem());
}

void LoadQuestLocalization(std::string_view locationID, const QuestSystem* questSystem) {
  if (!s_loaded->emplace(locationID).second) return;
  auto read = questSystem ? nullptr : App::CreateQuestProvider()->Load<QuestSystem>(locationID);
  LoadTexts(std::string(locationID), questSystem ? questSystem : read.get());
}

void LoadJournalLocalization(const game::Journal& journal) {
  for (const auto& [locationID, location] : journal.locations)
    for (const auto& [npcID, npc] : location->npcs)
      if (!npc->tasks.empty() || npc->conversationCount() > 0) LoadQuestLocalization(locationID, nullptr);
}

void OnLanguageChanged() {
  s_loaded->clear();
}

rt::Texture* LoadLocationTexture(std::string_view locationID) {
  return rt::Resources::Load<rt::Texture>(fmt::format("UI/Textures/Loadings/{}", locationID));
}

std::string_view GetLocationImage(std::string_view id) {
  using Is = game::GameLevels;
  const bool gloamfen = Is::IsGloamfenLevel(id);
  const std::pair<bool, std::string_view> rules[] = {
      {id == Is::campLocationID, "Camp"},
      {id == Is::tavernLocationID, "TavernOut"},
      {id == Is::swampLocationID, "SwampCamp"},
      {id == "level_c2_north_graveyard", "Graveyard"},
      {id.find("_swamp_lord") != id.npos, "SwampLord"},
      {id == Is::villageLocationID, "GloamfenCamp"},
      {id == "level_gloamfen_04_dungeon1", "Dungeon"},
      {gloamfen && Is::IsDungeonLevel(id), "GloamfenDungeon"},
      {id == Is::gloamfenFirstLocationID, "GloamfenStart"},
      {id == Is::gloamfenStoneBossLocationID, "GloamfenBoss"},
      {gloamfen, Is::IsInteriorLevel(id) ? "Interior" : "Gloamfen"},
      {Is::IsDungeonLevel(id), "Dungeon"},
      {Is::IsLabyrinthLevel(id), "Labyrinth"},
      {Is::IsRoadLevel(id), "Road"},
      {Is::IsHalloweenSurvivalLevel(id), "SurvivalHalloween"},
      {Is::IsSurvivalLevel(id), "Survival"},
      {Is::IsTavernLevel(id), "Tavern"},
      {Is::IsInteriorLevel(id), "Interior"},
      {Is::IsChapter2(id) && id != Is::chapter2EnterLocationID, "Forest2"},
      {Is::IsChapter3(id), "Forest3"},
  };
  for (auto [fits, kind] : rules)
    if (fits) return kind;
  return "Forest";
}

}  // namespace rpg::GameHelpers
