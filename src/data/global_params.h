#pragma once

#include "data/kinds.h"
#include "runtime/core/curve.h"
#include "runtime/scene/component.h"

namespace rt {
class AudioClip;
class AudioMixer;
class Shader;
}  // namespace rt

namespace rpg {

// The game's tuning, on the template "GlobalParams", and its fixed names. The parameters are read only; content writes
// a member `heroSpeed` as "_HeroSpeed". Times are seconds.
class GlobalParams : public rt::Component {
  RT_CLASS(GlobalParams, rt::Component)
 public:
  // How the map of a location is drawn.
  struct Map {
    RT_STRUCT(Map)
    rt::Color backColor{0, 0, 0, 1};
    rt::Matrix4 sepiaColorMatrix;
    rt::Ref<rt::Shader> shader, fogOfWarShader;
    rt::Ref<rt::SceneObject> fogOfWarPlayer;
  };

  struct WorldMap {
    RT_STRUCT(WorldMap)
    float heroSpeed = 0, shipSpeed = 0;
    float roadEventProb = 0.7f, encounterProb = 0.3f, treasureProb = 0.3f;
  };

  struct Game {
    RT_STRUCT(Game)

    struct GameDifficulty {
      RT_STRUCT(GameDifficulty)
      std::string name;
      float enemyHealthMultiplier = 1, enemyDamageMultiplier = 1, enemySpawnMultiplier = 1;
      // For one player, two, ...
      std::vector<float> coopEnemyHealthMultiplier{1, 1, 1, 1}, coopEnemyDamageMultiplier{1, 1, 1, 1};
      std::vector<float> coopEnemySpawnMultiplier{1, 1, 1, 1}, coopCrystalDropMultiplier{1, 1, 1, 1};
      float healerMultiplier = 1, priceMultiplier = 1, enemyXPMultiplier = 1;
      bool saveBossHP = false;  // after a defeat, the boss starts the next try with the health that he had left
      game::LootWhenDie lootWhenDie = game::LootWhenDie::Drop;
      bool showGuidePointer = true, canBeChanged = true;

      // A player count below 1 reads as 1, and one above the list as the list's last entry.
      float GetCoopEnemyHealthMultiplier(int playerCount) const;
      float GetCoopEnemyDamageMultiplier(int playerCount) const;
      float GetCoopEnemySpawnMultiplier(int playerCount) const;
      float GetCoopCrystalDropMultiplier(int playerCount) const;
    };

    rt::Color objectClickHighlightColor{1, 1, 1, 1}, damageHighlightColor{1, 1, 1, 1};
    float objectClickHighlightDuration = 0.2f, damageHighlightDuration = 0.2f;
    rt::Color uiDisabledColor{0, 0, 0, 0};
    float skillLightingMaxDistance = 5;
    std::array<GameDifficulty, 3> difficulties;  // easy, normal, hard
    rt::Curve defaultSpawnCurve;                 // the heroes' level -> the share of spawn points that are filled

    float swampSpeedMultiplier = 0.4f;
    float drownSpeed = 0.1f, drownDamageDepthPercent = 0.4f, drownDieDepthPercent = 0.7f;
    int drownDamage = 10;
    float drownDamageInterval = 0.7f;

    float dungeonWallMinAlpha = 0, dungeonWallMaxAlphaDist = 0;
    float dungeonWallAlphaZShift = 0, dungeonWallAlphaSwitchDuration = 0;
    float dungeonWallFadeDelay = 0, dungeonWallFadeDuration = 0, dungeonWallHeroCastRadius = 0;

    int navMeshTileSize = 32;
    float navMeshVoxelSize = 0.5f;  // a share of the agent's radius

    rt::Ref<rt::SceneObject> default3DAudioSource, near3DAudioSource, far3DAudioSource;  // templates that play a sound
    rt::Ref<rt::AudioClip> dropSound;

    const GameDifficulty& GetDifficulty(game::GameDifficulty difficulty) const;  // the normal one for any other
  };

  // How heroes show through walls.
  struct XRayMaterials {
    RT_STRUCT(XRayMaterials)
    rt::Color color{0.5f, 0.5f, 0.5f, 1};
    float minDist = 1, maxDist = 5;
  };

  struct OutlineMaterials {
    RT_STRUCT(OutlineMaterials)
    float width = 0.0015f;
  };

  struct Lights {
    RT_STRUCT(Lights)
    float maxIntensity = 1;
    rt::Color ambient{0, 0, 0, 1};
  };

  struct Shop {
    RT_STRUCT(Shop)
    // The item ids that each trader deals in
    std::vector<std::string> smithItems, hucksterItems, workerItems, boilerItems, dealerItems, pumpkinSellerItems;
    std::vector<std::string> royalSmithItems, witchItems, citadelWorkerItems, citadelSmithItems;
    int hairCount = 0, glassesCount = 0, maskCount = 0, bodyCount = 0;  // the looks that a hero can choose from
  };

  struct Sound {
    RT_STRUCT(Sound)
    struct Music {
      RT_STRUCT(Music)
      std::vector<rt::Ref<rt::AudioClip>> gameMusic, dungeonMusic, interiorMusic;
    };
    rt::Ref<rt::AudioMixer> mixer;
    std::vector<Music> chapters;
    rt::Ref<rt::AudioClip> mainMenuMusic, worldMapMusic;
  };

  Map _Map;
  WorldMap _WorldMap;
  Game _Game;
  XRayMaterials _XRayMaterials;
  OutlineMaterials _OutlineMaterials;
  Lights _Lights, _LightsStoryComplete, _LightsDungeon;
  Shop _Shop;
  Sound _Sound;

  static void Init();  // does nothing when the parameters are loaded already
  static void Reload();
  static bool loaded();
  static const GlobalParams& instance();  // has the default values above until they are loaded
  static const Game& game() { return instance()._Game; }
  static const Map& map() { return instance()._Map; }
  static const WorldMap& wordlMap() { return instance()._WorldMap; }
  static const Shop& shop() { return instance()._Shop; }
  static const Sound& sound() { return instance()._Sound; }

  static constexpr std::string_view gameName = "Thornquill", shortGameName = "thornquill";

  static constexpr std::string_view mainMenuSceneName = "MainMenu";
  static constexpr std::string_view chooseUserSceneName = "choose_user";
  static constexpr std::string_view xboxSignInSceneName = "xbox_signin";
  static constexpr std::string_view startupSceneName = "startup";
  static constexpr std::string_view introSceneName = "intro";
  static constexpr std::string_view finalSceneName = "final1";
  static constexpr std::string_view finalGFSceneName = "final_gf";
  static constexpr std::string_view comingSoonSceneName = "coming_soon";

  static constexpr std::string_view MAP_PARAMS_SAVE_NAME = "world_map";
  static constexpr std::string_view EXPERIENCE_PATH = "Core/Experience";
  static constexpr std::string_view HERO_SKILLS_PATH = "Core/HeroSkills";
  static constexpr std::string_view SPAWNS_PATH = "Core/Spawns";
  static constexpr std::string_view ALIASES_PATH = "Core/Aliases";
  static constexpr std::string_view LOCATIONS_PATH = "Locations/";
  static constexpr std::string_view DEEP_LINK_EVENT = "thornquill://event?";

  static constexpr int MAX_PLAYERS = 4, DIFFICULTY_COUNT = 3;
  static constexpr int PERMANENT_TARGET_HEALTH = 200;
  static constexpr float TARGET_SCALE = 2.1f;
};

namespace game {
using IGameDifficulty = const GlobalParams::Game::GameDifficulty;
}

}  // namespace rpg
