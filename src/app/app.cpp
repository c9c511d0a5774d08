#include "app/app.h"

#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "data/global_params.h"
#include "data/localization.h"
#include "engine/coroutiner.h"
#include "engine/platform.h"
#include "engine/resource_helper.h"
#include "foundation/file_utils.h"
#include "foundation/game_time.h"
#include "foundation/locale.h"
#include "foundation/thread_helper.h"
#include "game/events/tq_events.h"
#include "game/identifiers.h"
#include "game/shop.h"
#include "game/storage/data_provider.h"
#include "net/net_server.h"
#include "runtime/ui/font.h"
#include "shell/app_data.h"
#include "shell/services/aliases.h"
#include "shell/services/asset_data_reader.h"
#include "shell/services/game_version.h"
#include "shell/services/tq_logger.h"

using namespace rpg;
using namespace vald::engine;

namespace {

constexpr std::string_view kFirstScene = "courtyard";

struct State {
  bool initialized = false;
};
rt::PerPeer<State> s;

void LoadAliases() {
  game::DataReader assets(std::make_shared<AssetDataReader>(), std::make_shared<game::DataSerializer_Json>());
  if (auto aliases = assets.Load<Aliases>(GlobalParams::ALIASES_PATH)) App::data().aliases = *aliases;
}

void StockShops() {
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

void StartServer() {
  App::data().server = &rt::World::current().Create("@NetServer").Add<NetServer>();
  rpg::game::TQEvents::sendEvent.Bind(
      [server = App::data().server](std::string_view receiver, auto type, rt::Value&& data) {
        if (server)
          server->SendGameEvent(receiver, type, std::move(data));  // objects that end with the program still send
      });
}

}  // namespace

void App::Init() {
  if (std::exchange(s->initialized, true)) return;
  Coroutiner::SetKeepInstance(true);
  TQLogger::Init();
  Platform::Init();
  FileUtils::Init();
  Plugins::Init();

  GameParamManager::Init();
  gameitem::GameItemManager::Init(&game::UniqueIDGenerator::GenerateID);
  vald::utils::Locale::Init();
  GlobalParams::Init();
  LoadAliases();
  StockShops();

  ResourceHelper::Create("Core/Main");
  StartServer();
  SetLanguage(vald::utils::Locale::languageFull());
  TQLogger::StartLoadScene(kFirstScene);
  rt::World::current().LoadScene(kFirstScene);
}

void App::SetLanguage(std::string_view language) {
  auto* font = ResourceHelper::Load<rt::Font>(fmt::format("Game/Fonts/{}", language), true);
  Localization::Init(std::string(language),
                     {{"uk", "ru"}, {"ua", "ru"}, {"et", "ru"}, {"lv", "ru"}, {"lt", "ru"}, {"zh-HK", "hk"}}, font);
}

void App::OnBeginFrame() {
  TQLogger::SetCurrentFrame();
  Platform::Update();
  vald::GameTime::Update(false);
  ThreadHelper::Run();
  ProcessMultiplayerEvents();
  server().SendEvents();
}

void App::ProcessMultiplayerEvents() {
  server().ProcessEvents();
}

void App::OnApplicationQuit() {
  FileUtils::Deinit();
}
