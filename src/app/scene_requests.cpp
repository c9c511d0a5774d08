#include "app/scene_flow.h"
#include "engine/object_helper.h"
#include "engine/scene_helper.h"
#include "foundation/log.h"
#include "game/game.h"
#include "input/game_input.h"
#include "net/coop.h"
#include "runtime/core/clock.h"
#include "runtime/core/memory.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/image.h"
#include "shell/app_data.h"
#include "shell/game_starts.h"
#include "shell/location_texts.h"
#include "shell/saves/saves.h"
#include "shell/saves/story_complete_data.h"
#include "stage/game_item_object.h"
#include "stage/object_creator.h"
#include "ui/menus/loading.h"

namespace App {

using namespace rpg;
using Levels = game::GameLevels;
using vald::engine::ObjectHelper;

namespace {

struct Ending {
  std::string_view variable;            // set by a quest
  std::string_view locationAfterwards;  // the location that the party is in afterwards
  std::string_view scene;
  bool gloamfen;
  bool (*isShownInsteadOf)(std::string_view sceneName);  // whether the ending is shown instead of the requested scene
};

constexpr Ending kEndings[] = {
    {"on_story_complete", Levels::swampLocationID, GlobalParams::finalSceneName, false, Levels::IsLevel},
    {"gf_on_story_complete", Levels::villageLocationID, GlobalParams::finalGFSceneName, true,
     [](std::string_view scene) {
       return scene != GlobalParams::mainMenuSceneName && scene != GlobalParams::finalGFSceneName;
     }},
};

struct Flow {
  rt::Ref<ui::Loading> loading;
  std::string loadingType;
  bool hasFallenBackToCamp = false;  // FallBack has tried the camp since the last scene that ran

  // For LeaveEndlessLoading, in seconds: the time since the last loading screen, and the total length of the loading
  // screens since the player last had time to leave.
  double secondsSinceLoading = 0, totalLoadingSeconds = 0;
};
rt::PerPeer<Flow> s_sceneFlow;

void Load(std::string_view sceneName, State state) {
  LoadCleanUpScene({std::string(sceneName), state});
}

// Resets the bindings first: the next user's settings have their own.
void LoadWithoutUser(std::string_view sceneName, State state) {
  GameInput::Reinit(nullptr);
  Load(sceneName, state);
}

void LoadHub(std::string_view locationID, bool resurrectPoint) {
  if (resurrectPoint && game() && game()->currentLocationID() == locationID) game()->ClearCurrentLocationSavePos();
  LoadLevel(std::string(locationID), std::string(resurrectPoint ? Levels::campLocationResurrectEnterID : ""));
}

// The ending that a quest has triggered, else null. Always null for guests: they may have got the variable with the
// master's game, but they only follow the master.
const Ending* DueEnding() {
  if (!game() || !data().slotHoldsGame) return nullptr;
  for (const Ending& ending : kEndings)
    if (game()->gameVariables()->GetGlobalQuestVariable_Bool(ending.variable)) return &ending;
  return nullptr;
}

// Sends the party home, and gives the trophy to the owner of the game. The variable is reset only after the save, so
// that a player who quits before the ending will still see it.
void EndStory(const Ending& ending) {
  ChangeLocation(std::string(ending.locationAfterwards), {});
  Save();
  game()->gameVariables()->SetGlobalQuestVariable(ending.variable, {});
  SaveStoryCompleteData(game()->princessProtected(), ending.gloamfen);
}

// The chapter's loading screen if this change of scene begins a chapter; else empty. Players who continue a saved game
// there have seen it already.
std::string_view ChapterScreenFor(std::string_view pictureID, std::string_view sceneName) {
  if (!game() || !game()->currentLocationEntered()) return {};
  game::GameVariables& progress = *game()->gameVariables();
  if (pictureID == Levels::tutorialLocationID && !progress.IsLevelOpen(Levels::campLocationID)) return "Chapter1";
  if (sceneName != Levels::mapLocationID || state() == State::MainMenu) return {};
  const std::string& from = game()->previousLocationID();
  if (from == Levels::chapter2EnterLocationID && progress.IsLevelOpen(Levels::chapter2FirstLocationID))
    return "Chapter2";
  if (from == Levels::chapter3EnterLocationID && progress.IsLevelOpen(Levels::chapter3FirstLocationID))
    return "Chapter3";
  return {};
}

}  // namespace

void SaveStoryCompleteData(bool princessProtected, bool gloamfen) {
  if (!game()) return;
  const std::string_view entry = gloamfen ? GF_STORY_COMPLETE_DATA_NAME : STORY_COMPLETE_DATA_NAME;
  auto idOf = [](const auto& item) { return item ? std::string(item->itemID()) : std::string(); };
  StoryCompleteData story{.princessSaved = princessProtected};
  for (const auto& hero : game()->heroes()) {
    const Coop::IPlayer* player = coop() ? coop()->GetPlayer(hero->instanceID()) : nullptr;
    story.heroes.push_back({idOf(hero->equippedHat()), idOf(hero->weapon()), idOf(hero->equippedShield()),
                            player ? player->coopID : 0, hero->customisation,
                            hero->backpackGameItem()->upgradeIndex()});
  }
  if (!GetStoryCompleteData(gloamfen)) SaveCustomData(entry, story);
  // Also stores it in the slot. When a backup replaces the slot, the player loses only a trophy that this slot has won.
  if (currentSave() && !currentSave()->Exist(entry)) currentSave()->Save(entry, story);
  SaveToFile();
}

void LoadCleanUpScene(SceneParams param) {
  ClearSceneGameObjects();
  if (const Ending* ending = DueEnding()) {
    EndStory(*ending);
    if (ending->isShownInsteadOf(param.sceneName)) return LoadNonGameScene(std::string(ending->scene));
  }

  bool leavesForMap = param.sceneName == Levels::mapLocationID && game() && !game()->previousLocationID().empty();
  std::string pictureID = leavesForMap ? game()->previousLocationID() : param.sceneName;
  std::string_view kind;
  if (pictureID == GlobalParams::introSceneName || pictureID == GlobalParams::comingSoonSceneName) kind = "Forest";
  else if (kind = ChapterScreenFor(pictureID, param.sceneName); !kind.empty())
    param.minLoadingTime = SceneParams::MIN_CHAPTER_LOADING_DURATION;
  else if (Levels::IsLevel(pictureID)) kind = GameHelpers::GetLocationImage(pictureID);

  CreateLoading(kind);
  if (s_sceneFlow->loading && pictureID == GlobalParams::introSceneName)
    s_sceneFlow->loading->ShowPlace(Levels::tutorialLocationID);
  if (s_sceneFlow->loading && kind == GameHelpers::GetLocationImage(pictureID))  // not for a chapter's screen
    s_sceneFlow->loading->ShowPlace(leavesForMap ? Levels::mapLocationID : pictureID);
  data().stateMachine.SetState(State::LoadCleanUpScene,
                               LoadCleanUpSceneParams{std::move(param), rt::Clock::current().frame});
}

// --- Scenes outside the game

void LoadMainMenu() {
  Load(GlobalParams::mainMenuSceneName, State::MainMenu);
  if (coop()) coop()->Leave();
}

void LoadChooseUser() {
  LoadWithoutUser(GlobalParams::chooseUserSceneName, State::ChooseUser);
}

void LoadXboxSignIn() {
  LoadWithoutUser(GlobalParams::xboxSignInSceneName, State::XboxSignIn);
}

void LoadNonGameScene(std::string sceneName) {
  Load(sceneName, State::NonGameScene);
  if (coop()) coop()->OnLoadScene(sceneName);
}

// --- Locations

void LoadTutorial() {
  Load(Levels::tutorialLocationID, State::Game);
}

void LoadLevel(std::string locationID, std::string enterID, State state) {
  if (locationID.empty()) return;
  // Checks the name before anything is saved: otherwise the save would say that the party is there.
  if (!game() || !IsSceneNameValid(locationID)) return FallBack(fmt::format("there is no way to {:?}", locationID));
  ChangeLocation(locationID, enterID);
  Save();
  const bool toEnding = DueEnding();
  Load(locationID, state);
  if (toEnding) return;  // the ending is shown instead, and the other players know about it
  // Doesn't announce a dungeon that is still to be generated: OnDungeonGenerated does that.
  if (coop() && !game()->regenerateCurrentLocation()) coop()->OnLoadLevel(locationID, enterID);
}

void LoadLevel(std::string locationID, std::string enterID) {
  if (locationID != GlobalParams::comingSoonSceneName) return LoadLevel(locationID, enterID, State::Game);
  UpdateGameBeforeSave();
  SaveGame();
  Load(locationID, State::NonGameScene);
}

void LoadMap() {
  LoadLevel(std::string(Levels::mapLocationID), {}, State::Map);
}

void LoadCamp(bool resurrectPoint) {
  LoadHub(Levels::campLocationID, resurrectPoint);
}

void LoadTavern(bool resurrectPoint) {
  LoadHub(Levels::tavernLocationID, resurrectPoint);
}

void LoadSwamp(bool resurrectPoint) {
  LoadHub(Levels::swampLocationID, resurrectPoint);
}

void LoadVillage(bool resurrectPoint) {
  LoadHub(Levels::villageLocationID, resurrectPoint);
}

void LoadCurrentLocation() {
  std::string id = game()->currentLocationID();
  if (id.empty() && isMaster()) {
    game()->EnterLocation(std::string(Levels::tutorialLocationID));
    id = isCoop() ? Levels::tutorialLocationID : GlobalParams::introSceneName;
  }
  if (id == GlobalParams::startupSceneName) id = GlobalParams::introSceneName;
  if (!Levels::IsLevel(id)) return Load(id, State::NonGameScene);
  LoadLevel(id, game()->currentEnterID(), id == Levels::mapLocationID ? State::Map : State::Game);
}

bool IsSceneNameValid(std::string_view name) {
  return std::ranges::count(vald::engine::SceneHelper::GetAllScenes(), name) > 0;
}

void ClearSceneGameObjects() {
  for (auto* bound : rt::World::current().All<gameobject::GameItemObject>()) ObjectHelper::Destroy(bound);
}

// --- When a scene can't be had

void FallBack(std::string_view why) {
  vald::LOG::ErrorF("App: {0}", why);
  // A survival game has no camp; and a guest would be there without the others.
  bool hasCamp = game() && currentSaveIndex() >= 0 && data().slotHoldsGame;
  if (hasCamp && !std::exchange(s_sceneFlow->hasFallenBackToCamp, true)) {
    LoadCamp(true);
    const std::string& failed = game()->previousLocationID();
    // Deletes its saved state, so that the dungeon is generated anew.
    if (Levels::IsRandomLevel(failed)) GetLocationStateProvider(*currentSave())->Delete(failed);
    return;
  }
  Notify("scene_failed");
  LoadMainMenu();
}

void OnSceneReached() {
  s_sceneFlow->hasFallenBackToCamp = false;
  if (coop()) coop()->OnSceneReached();
}

// --- The loading screen

void CreateLoading(std::string_view kind) {
  if (s_sceneFlow->loading && s_sceneFlow->loadingType == kind) return;
  DestroyLoading();
  s_sceneFlow->loading = ObjectCreator::CreateLoading<ui::Loading>(kind);
  s_sceneFlow->loadingType = kind;
  rt::Graphics::SetLoading(true);
  rt::Resources::SetLoading(true);
}

// Unloads the picture of a loading screen: each location has its own, and each takes two megabytes.
static void UnloadPictures(const ui::Loading& shown) {
  auto* made = rt::Resources::Load<rt::SceneObject>("UI/Loading" + s_sceneFlow->loadingType);
  const auto* own = made ? made->Get<ui::Loading>() : nullptr;
  for (const ui::Loading* loading : {&shown, own})
    if (loading && loading->_Picture) rt::Resources::Unload(loading->_Picture->_Texture.get());
  rt::Resources::Unload(made);  // also the template: otherwise its next copy would have no picture
}

void DestroyLoading() {
  if (s_sceneFlow->loading) {
    UnloadPictures(*s_sceneFlow->loading);
    rt::Graphics::SetLoading(false);
    rt::Resources::SetLoading(false);
  }
  ObjectHelper::Destroy(std::exchange(s_sceneFlow->loading, nullptr));
  rt::ReturnFreedMemory();  // takes a moment, which nobody notices behind the loading screen
}

bool isLoadingShown() {
  return bool(s_sceneFlow->loading);
}

// Takes a guest to the main menu when he has seen hardly anything but loading screens for minutes. He can't leave while
// one is shown, and a dishonest host can load one place after another.
void LeaveEndlessLoading() {
  constexpr double kTimeToLeave = 5, kMaxLoadingSeconds = 180;  // seconds
  Flow& flow = *s_sceneFlow;
  const double seconds = std::min<double>(vald::GameTime::realDeltaTime(), 1);
  flow.secondsSinceLoading = flow.loading ? 0 : flow.secondsSinceLoading + seconds;
  if (flow.loading) flow.totalLoadingSeconds += seconds;
  if (!coop() || isMaster() || flow.secondsSinceLoading > kTimeToLeave) flow.totalLoadingSeconds = 0;
  if (flow.totalLoadingSeconds < kMaxLoadingSeconds) return;
  flow.totalLoadingSeconds = 0;
  FallBack("the host loads one place after another, and none is shown");
}

void ShowWhoIsMissing(const SceneParams& sp) {
  constexpr double kSecondsAfterDeadline = 1;  // seconds
  if (!s_sceneFlow->loading || !coop() || sp.timeLeft() > -kSecondsAfterDeadline) return;
  std::vector<std::string> names;
  for (const Coop::IPlayer* player : coop()->players())
    if (isMaster() ? !player->ready : player == coop()->GetMasterPlayer()) names.push_back(player->name);
  if (names.empty() && isMaster()) return;
  if (isMaster()) return s_sceneFlow->loading->ShowWaitingFor(names);
  // Lets a guest leave while he waits: a dishonest master may never be ready, or not even be one of the players.
  const IInputActions& input = *GameInput::singlePlayerInput();
  s_sceneFlow->loading->ShowWaitingFor(names, input.GetBindingName(ControlType::Cancel, input.lastUsed()));
  if (input.cancel().down()) LoadMainMenu();
}

}  // namespace App
