#pragma once

#include "data/experience_data.h"
#include "data/fog_of_war_data.h"
#include "data/global_params.h"
#include "foundation/store/store.h"
#include "game/hero/hero.h"

namespace rpg::game {

class IDataProvider;
class IDataReader;
class SpawnsData;

// The model of one running game.
class Game {
 public:
  // All that the application hands over when a game starts.
  struct InitData {
    GameMode gameMode{};
    bool master = false;  // this peer decides what all share
    std::function<IGameDifficulty&(GameDifficulty difficulty)> getDifficulty;

    std::shared_ptr<const gameitem::Hero::SkillsData> skillsData;
    std::shared_ptr<const vald::store::IStoreItems> storeItems;
    std::shared_ptr<const ExperienceData> experienceData;
    std::shared_ptr<const SpawnsData> spawnData;

    // By location id: what the content has, and what the save slot has
    std::shared_ptr<const IDataReader> locationProvider;
    std::shared_ptr<IDataProvider> locationStateProvider;
    std::shared_ptr<const IDataReader> questProvider;
    std::shared_ptr<IDataProvider> questStateProvider;

    std::function<int(std::string_view heroID, std::string_view itemID)> getItemAmount;  // also of a remote hero
    std::function<void(std::string_view heroID, std::string_view loid)> onTakenToHand;
    std::function<std::string(std::string_view alias)> getIDFromAlias;
  };

  // One registered hero. Not stored.
  struct HeroData {
    using Holdings = rt::OrderedMap<std::string, int>;  // instance id -> amount

    std::string heroID;
    std::shared_ptr<gameitem::Hero> hero;
    bool local = false;  // played on this device
    vald::store::Store store;

    // On the current location
    rt::OrderedMap<std::string, float> damages;  // dealt, by the target's loid
    std::shared_ptr<Holdings> initialLoot;       // on arriving, and what was bought since; none before that
    std::shared_ptr<Holdings> loot;              // at the last placing or save; at first the same as initialLoot
    int score = 0;                               // the experience of a survival game
    bool onFallDeath = false;
    bool deathShown = false;
    std::shared_ptr<ITransformation> addToLocationTransform;  // where a hero that came between locations will stand

    HeroData() { damages.reserve(128); }
    void AddDamage(std::string_view id, float damage) { damages[id] += damage; }
    float GetDamage(std::string_view id) const;  // 0 for what it hasn't hurt
  };

  using LocationData = game::LocationData;
  class StoreStorage;

  // The party holds these, never a backpack.
  static bool IsQuestItem(std::string_view itemID) { return itemID.starts_with("item_quest_"); }
  static bool IsQuestItem(const std::shared_ptr<gameitem::GameItem>& gi) { return gi && IsQuestItem(gi->itemID()); }
};

}  // namespace rpg::game
