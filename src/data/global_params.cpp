#include "data/global_params.h"

#include "engine/resource_helper.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/audio/audio_mixer.h"
#include "runtime/render/material.h"

RT_DESCRIBE(rpg::GlobalParams) {
  RT_EDITOR(_Map, _WorldMap, _Game, _XRayMaterials, _OutlineMaterials, _Lights, _LightsStoryComplete, _LightsDungeon,
            _Shop, _Sound);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, Map) {
  type.editor("_BackColor", &Map::backColor)
      .editor("_SepiaColorMatrix", &Map::sepiaColorMatrix)
      .editor("_Shader", &Map::shader)
      .editor("_FogOfWarShader", &Map::fogOfWarShader)
      .editor("_FogOfWarPlayer", &Map::fogOfWarPlayer);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, WorldMap) {
  type.editor("_HeroSpeed", &WorldMap::heroSpeed)
      .editor("_ShipSpeed", &WorldMap::shipSpeed)
      .editor("_RoadEventProb", &WorldMap::roadEventProb)
      .editor("_EncounterProb", &WorldMap::encounterProb)
      .editor("_TreasureProb", &WorldMap::treasureProb);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, Game) {
  type.editor("_ObjectClickHighlightColor", &Game::objectClickHighlightColor)
      .editor("_ObjectClickHighlightDuration", &Game::objectClickHighlightDuration)
      .editor("_DamageHighlightColor", &Game::damageHighlightColor)
      .editor("_DamageHighlightDuration", &Game::damageHighlightDuration)
      .editor("_UIDisabledColor", &Game::uiDisabledColor)
      .editor("_SkillLightingMaxDistance", &Game::skillLightingMaxDistance)
      .editor("_Difficulties", &Game::difficulties)
      .editor("_DefaultSpawnCurve", &Game::defaultSpawnCurve)
      .editor("_SwampSpeedMultiplier", &Game::swampSpeedMultiplier)
      .editor("_DrownSpeed", &Game::drownSpeed)
      .editor("_DrownDamageDepthPercent", &Game::drownDamageDepthPercent)
      .editor("_DrownDieDepthPercent", &Game::drownDieDepthPercent)
      .editor("_DrownDamage", &Game::drownDamage)
      .editor("_DrownDamageInterval", &Game::drownDamageInterval)
      .editor("_DungeonWallMinAlpha", &Game::dungeonWallMinAlpha)
      .editor("_DungeonWallAlphaDist", &Game::dungeonWallMaxAlphaDist)
      .editor("_DungeonWallAlphaZShift", &Game::dungeonWallAlphaZShift)
      .editor("_DungeonWallAlphaSwitchDuration", &Game::dungeonWallAlphaSwitchDuration)
      .editor("_DungeonWallFadeDelay", &Game::dungeonWallFadeDelay)
      .editor("_DungeonWallFadeDuration", &Game::dungeonWallFadeDuration)
      .editor("_DungeonWallHeroCastRadius", &Game::dungeonWallHeroCastRadius)
      .editor("_NavMeshTileSize", &Game::navMeshTileSize)
      .editor("_NavMeshVoxelSize", &Game::navMeshVoxelSize)
      .editor("_Default3DAudioSource", &Game::default3DAudioSource)
      .editor("_Near3DAudioSource", &Game::near3DAudioSource)
      .editor("_Far3DAudioSource", &Game::far3DAudioSource)
      .editor("_DropSound", &Game::dropSound);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams::Game, GameDifficulty) {
  type.editor("_Name", &GameDifficulty::name)
      .editor("_EnemyHealthMultiplier", &GameDifficulty::enemyHealthMultiplier)
      .editor("_EnemyDamageMultiplier", &GameDifficulty::enemyDamageMultiplier)
      .editor("_EnemySpawnMultiplier", &GameDifficulty::enemySpawnMultiplier)
      .editor("_CoopEnemyHealthMultiplier", &GameDifficulty::coopEnemyHealthMultiplier)
      .editor("_CoopEnemyDamageMultiplier", &GameDifficulty::coopEnemyDamageMultiplier)
      .editor("_CoopEnemySpawnMultiplier", &GameDifficulty::coopEnemySpawnMultiplier)
      .editor("_CoopCrystalDropMultiplier", &GameDifficulty::coopCrystalDropMultiplier)
      .editor("_HealerMultiplier", &GameDifficulty::healerMultiplier)
      .editor("_PriceMultiplier", &GameDifficulty::priceMultiplier)
      .editor("_EnemyXPMultiplier", &GameDifficulty::enemyXPMultiplier)
      .editor("_SaveBossHP", &GameDifficulty::saveBossHP)
      .editor("_LootWhenDie", &GameDifficulty::lootWhenDie)
      .editor("_ShowGuidePointer", &GameDifficulty::showGuidePointer)
      .editor("_CanBeChanged", &GameDifficulty::canBeChanged);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, XRayMaterials) {
  type.editor("_Color", &XRayMaterials::color)
      .editor("_MinDist", &XRayMaterials::minDist)
      .editor("_MaxDist", &XRayMaterials::maxDist);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, OutlineMaterials) {
  type.editor("_Width", &OutlineMaterials::width);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, Lights) {
  type.editor("_MaxIntensity", &Lights::maxIntensity).editor("_Ambient", &Lights::ambient);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, Shop) {
  type.editor("_SmithItems", &Shop::smithItems)
      .editor("_HucksterItems", &Shop::hucksterItems)
      .editor("_WorkerItems", &Shop::workerItems)
      .editor("_BoilerItems", &Shop::boilerItems)
      .editor("_DealerItems", &Shop::dealerItems)
      .editor("_PumpkinSellerItems", &Shop::pumpkinSellerItems)
      .editor("_RoyalSmithItems", &Shop::royalSmithItems)
      .editor("_WitchItems", &Shop::witchItems)
      .editor("_CitadelWorkerItems", &Shop::citadelWorkerItems)
      .editor("_CitadelSmithItems", &Shop::citadelSmithItems)
      .editor("_HairCount", &Shop::hairCount)
      .editor("_GlassesCount", &Shop::glassesCount)
      .editor("_MaskCount", &Shop::maskCount)
      .editor("_BodyCount", &Shop::bodyCount);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams, Sound) {
  type.editor("_Mixer", &Sound::mixer)
      .editor("_Chapters", &Sound::chapters)
      .editor("_MainMenuMusic", &Sound::mainMenuMusic)
      .editor("_WorldMapMusic", &Sound::worldMapMusic);
}

RT_DESCRIBE_NESTED(rpg::GlobalParams::Sound, Music) {
  type.editor("_GameMusic", &Music::gameMusic)
      .editor("_DungeonMusic", &Music::dungeonMusic)
      .editor("_InteriorMusic", &Music::interiorMusic);
}

namespace rpg {

namespace {

struct GlobalParamsState {
  rt::Ref<GlobalParams> loaded;
  GlobalParams defaults;
};
rt::PerPeer<GlobalParamsState> s_params;

float MultiplierFor(const std::vector<float>& multipliers, int playerCount) {
  return multipliers.empty() ? 1 : multipliers[std::clamp(playerCount, 1, int(multipliers.size())) - 1];
}

}  // namespace

void GlobalParams::Init() {
  if (!s_params->loaded) Reload();
}

void GlobalParams::Reload() {
  s_params->loaded = vald::engine::ResourceHelper::Load<GlobalParams>("GlobalParams");
}

bool GlobalParams::loaded() {
  return bool(s_params->loaded);
}

const GlobalParams& GlobalParams::instance() {
  return s_params->loaded ? *s_params->loaded : s_params->defaults;
}

game::IGameDifficulty& GlobalParams::Game::GetDifficulty(game::GameDifficulty difficulty) const {
  if (difficulty == game::GameDifficulty::Easy) return difficulties[0];
  return difficulties[difficulty == game::GameDifficulty::Hard ? 2 : 1];
}

float GlobalParams::Game::GameDifficulty::GetCoopEnemyHealthMultiplier(int playerCount) const {
  return MultiplierFor(coopEnemyHealthMultiplier, playerCount);
}

float GlobalParams::Game::GameDifficulty::GetCoopEnemyDamageMultiplier(int playerCount) const {
  return MultiplierFor(coopEnemyDamageMultiplier, playerCount);
}

float GlobalParams::Game::GameDifficulty::GetCoopEnemySpawnMultiplier(int playerCount) const {
  return MultiplierFor(coopEnemySpawnMultiplier, playerCount);
}

float GlobalParams::Game::GameDifficulty::GetCoopCrystalDropMultiplier(int playerCount) const {
  return MultiplierFor(coopCrystalDropMultiplier, playerCount);
}

}  // namespace rpg
