#include "app/app.h"

#include "app/game_state.h"
#include "app/scene_flow.h"
#include "characters/creatures/enemy_animation_names.h"
#include "characters/hero/in_hand_item.h"
#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "data/plain_items.h"
#include "engine/coroutiner.h"
#include "engine/load_balancing.h"
#include "engine/platform.h"
#include "engine/platform_store.h"
#include "engine/resource_helper.h"
#include "engine/sound/music_manager.h"
#include "engine/sound/sound.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "engine/space/layers.h"
#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "foundation/file_utils.h"
#include "foundation/locale.h"
#include "game/events/tq_events.h"
#include "game/game.h"
#include "game/identifiers.h"
#include "game/shop.h"
#include "game/spawns_data.h"
#include "input/vibration.h"
#include "levels/shaders.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/audio/audio_mixer.h"
#include "runtime/dungeon/dungeon_settings.h"
#include "runtime/input/devices.h"
#include "runtime/render/graphics.h"
#include "services/analytics/stat.h"
#include "services/shop.h"
#include "services/social/social.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/build_settings.h"
#include "shell/saves/save_archive.h"
#include "shell/saves/saves.h"
#include "shell/saves/unknown_things.h"
#include "shell/server_config.h"
#include "shell/services/tq_logger.h"
#include "shell/settings.h"
#include "stage/game_item_object.h"
#include "ui/framework/ui.h"
#include "ui/hud/hud.h"

namespace App {

using namespace rpg;
using namespace vald::engine;

namespace {

struct Start {
  bool begun = false, failed = false;
};
rt::PerPeer<Start> s_start;

void FillShops() {
  const GlobalParams::Shop& shop = GlobalParams::shop();
  game::Shop::SetShopItems("smith", shop.smithItems);
  game::Shop::SetShopItems("huckster", shop.hucksterItems);
  game::Shop::SetShopItems("worker", shop.workerItems);
  game::Shop::SetShopItems("boiler", shop.boilerItems);
  game::Shop::SetShopItems("dealer", shop.dealerItems);
  game::Shop::SetShopItems("pumpkinSeller", shop.pumpkinSellerItems);
  game::Shop::SetShopItems("royalSmith", shop.royalSmithItems);
  game::Shop::SetShopItems("witch", shop.witchItems);
}

constexpr std::string_view kUnreadableContentMessage =
    "The game can't start: its tables or its parameters can't be read. No save has been touched.";

// Whether the templates that every game is built of can be read.
bool CanReadCoreTemplates() {
  const auto files = rt::Resources::ListFiles("Core/");
  const auto templates = std::ranges::count_if(files, [](auto& file) { return file.ends_with(".object.json"); });
  return std::ssize(rt::Resources::List("Core", rt::TypeOf<rt::SceneObject>())) == templates;
}

bool LoadGameData() {
  GameParamManager::Init();
  gameitem::GameItemManager::Init(&game::UniqueIDGenerator::GenerateID);
  Shop::Init();
  vald::utils::Locale::Init();
  GlobalParams::Init();
  FillShops();
  const auto aliases = LoadParams<Aliases>(GlobalParams::ALIASES_PATH);
  if (aliases) data().aliases = *aliases;
  const auto hero = GameParamManager::GetHero("hero_incognito");
  // The game can't start without all of these. Loads every file even if one fails, so that the log names each one with
  // a mistake.
  const bool whole[] = {GameParamManager::loaded(),
                        GlobalParams::loaded(),
                        hero && hero->upgradeCount() > 0,
                        bool(aliases),
                        bool(LoadParams<gameitem::Hero::SkillsData>(GlobalParams::HERO_SKILLS_PATH)),
                        bool(LoadParams<game::ExperienceData>(GlobalParams::EXPERIENCE_PATH)),
                        bool(LoadParams<game::SpawnsData>(GlobalParams::SPAWNS_PATH))};
  return std::ranges::find(whole, false) == std::end(whole);
}

void StartSound() {
  const GlobalParams::Game& params = GlobalParams::game();
  Sound::Init(GlobalParams::sound().mixer.get(),
              {params.default3DAudioSource, params.near3DAudioSource, params.far3DAudioSource});
  MusicManager::Init(Sound::musicGroup());
}

void StartServer() {
  data().server = &rt::World::current().Create("@NetServer").Add<NetServer>();
  server().Init(gameVersion().networkVersion());
  server().reportJoinedGame = &STAT::OnJoinedCoopGame;
  game::TQEvents::sendEvent.Bind([server = data().server](std::string_view receiver, auto type, rt::Value&& data) {
    // Checks that the server still exists: objects that are destroyed at shutdown send events, too.
    if (server) server->SendGameEvent(receiver, type, std::move(data));
  });
}

// The ids of the saved achievements and best scores that the content lacks.
std::set<std::string> UnknownSavedTrophies(const vald::social::Social::State& saved) {
  const vald::social::Social& known = social()->social();
  std::set<std::string> unknown;
  if (saved.achievements)
    for (const auto& trophy : *saved.achievements)
      if (trophy && trophy->currentValue > 0 && !known.GetAchivement(trophy->gameID)) unknown.insert(trophy->gameID);
  if (saved.leaderboards)
    for (const auto& board : *saved.leaderboards)
      if (board && board->value > 0 && !known.GetLeaderboard(board->gameID)) unknown.insert(board->gameID);
  return unknown;
}

// A player who signs in gets the id and the name that the games service has.
void StartSocial() {
  rt::Value state = dataProvider().Load<rt::Value>(SOCIAL_SUBPATH);
  if (!state.Shared<vald::social::Social::State>() && dataProvider().Exist(SOCIAL_SUBPATH)) OnDamagedEntry();
  data().social = std::make_shared<Social>();
  data().socialState = [] { return social()->GetState(); };
  data().changeAchievement = [](std::string_view id, double steps) { social()->social().ChangeSteps(id, steps); };
  social()->Init({}, state, [](const std::string& error) {
    if (!error.empty()) return;
    server().SetPlayerID(social()->social().player()->id);
    server().SetPlayerName(social()->social().player()->name);
  });
  if (auto saved = state.Shared<vald::social::Social::State>())
    ReportUnknownIDs(UnknownSavedTrophies(*saved), *dataProvider().GetSubprovider("account"));
}

// The wall, tower or other item that a hero carries in his hands, ready to be placed; else null. Between two locations
// it is back in the backpack.
std::shared_ptr<gameitem::GameItem> FindCarriedItem(std::string_view heroID) {
  auto* figure = game()->onLocation() ? gameobject::GameItemObject::GetByLOID(std::string(heroID)) : nullptr;
  auto* held = figure ? figure->object().GetInChildren<gameobject::InHandItem>() : nullptr;
  if (!held) return nullptr;
  for (auto& ware : gameitem::GameItemManager::GetAllGameItems()) {
    auto* item = dynamic_cast<gameitem::Item*>(ware.get());
    if (item && item->itemSValue() == held->gameItem()->itemID()) return ware;
  }
  return nullptr;
}

// Sets the callbacks through which the lower layers of the code query the running game.
void SetLowerLayerCallbacks() {
  data().carriedItem = &FindCarriedItem;
  rt::Graphics::SetCloseHandler(&MayClose);
  server().isLocalHero = [](std::string_view heroID) { return game() && game()->IsLocalHero(heroID); };
  server().actorOfHero = [](std::string_view heroID) {
    const Coop::IPlayer* player = coop() ? coop()->GetPlayer(heroID) : nullptr;
    return player ? std::optional(player->playerID) : std::nullopt;
  };
  Vibration::SetLocalHeroIndex([](const std::string& id) { return game() ? game()->GetLocalHeroIndex(id) : -1; });
  GameObjectNavMeshAreaMask::SetLocator([](const std::string& loid) {
    game::ITransformation* place = game() ? game()->GetHeroTransform(loid) : nullptr;
    return place ? std::optional(place->position.asVector()) : std::nullopt;
  });
}

}  // namespace

void Init() {
  if (std::exchange(s_start->begun, true)) return;
  Coroutiner::SetKeepInstance(true);
  TQLogger::Init();
  Platform::Init();
  FileUtils::Init();
  LoadBalancing::Init();
  vald::utils::PlatformStore::SetRequestReviewURL(Platform::desktop() ? BuildSettings::Get("TQ_STORE_URL") : "");
  data().isTouchMode = !Platform::desktop();
  InitCommon();
  if (!CanReadCoreTemplates()) return QuitWithError(kUnreadableContentMessage);
  BindStates();
  STAT::Init();
  // Steps run in the order in which they are registered. Devices::current registers the one that reads the devices, and
  // GameInput::Init the one in which players control windows. In between, ChooseInput gives a window back to a player
  // who touches his device again, so that this press already counts. If a press may only close the window of an absent
  // player, no control in that window receives it.
  rt::Devices::current();
  rt::World::current().RegisterStep(rt::World::Stage::Devices, [] {
    ui::UI::ChooseInput();
    if (GameParams* playing = gameParams(); playing && playing->hud && playing->hud->isFriendClosing())
      GameInput::IgnorePresses();
  });
  GameInput::Init();
  GameInput::SetWindowInputListener(&rpg::ui::UI::SetInput);
  rt::dungeonSettings->doorwayTolerance = 0.2f;
  Layers::Init();
  NavMeshAreas::Init();
  NavMeshHelpers::Init();
  bt::EnemyAnimationNames::Init();

  // Doesn't start without the tables: heroes would load without their items, and be saved like that.
  if (!LoadGameData()) return QuitWithError(kUnreadableContentMessage);

  InitGameSave();
  Shaders::Init();
  StartSound();
  ResourceHelper::Create("Core/Main");
  StartServer();
  SetLowerLayerCallbacks();
  if (!data().stateMachine.hasNewState()) GameSaveSync();
}

void QuitWithError(std::string_view why) {
  Error(why);
  s_start->failed = true;
  rt::World::current().Quit();
}

bool hasFailed() {
  return s_start->failed;
}

void Reinit(vald::ByteView saves) {
  OpenArchive(saves);
  InitSettings();
  server().SetPlayerID(settings().playerID);
  server().SetPlayerName(settings().playerName);
  StartSocial();
  GameInput::Reinit(settings().input);
  LoadMainMenu();
}

}  // namespace App
