// What the code can do, the shipped game shows somewhere; and where the code can send a party, there is a place.

#include <map>
#include <set>

#include "characters/creatures/tree_events.h"
#include "data/game_item_manager.h"
#include "data/global_params.h"
#include "data/localization.h"
#include "game/game_levels.h"
#include "game/identifiers.h"
#include "game/location/location_object.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "quests/script/script.h"
#include "runtime/core/files.h"
#include "runtime/core/text.h"
#include "runtime/scene/world.h"
#include "runtime/tree/composites.h"
#include "runtime/tree/plan.h"
#include "runtime/tree/tree_asset.h"
#include "shell/location_texts.h"
#include "stage/object_creator.h"
#include "world/hazards/hazards.h"

namespace {

using namespace rpg;
using rt::Resources;
using Names = std::set<std::string, std::less<>>;

// The kinds that nothing in the game uses, and why.
const std::map<std::string, std::string> kHomeless{
    {"Axe", "no rule throws one"},
    {"Beam", "the Sexton's lantern lights a whole lane"},
    {"HIO_GameResource", "no action of a hero mines one"},
    {"ResourceObject", "resources lie about as drops: the model can't place one by itself"},
    {"GameItemObjectTransformWatcher", "every location object that moves tells its place itself"},
    {"NetServer", "the code makes it, for a session"},
    {"NetServerView", "what moves is told by a TransformSync, which also smooths it"},
    {"Transform", "every object has one"},
    {"AudioListener", "the code makes the ears"},
    {"BehaviorTree", "AutoBehaviorTree makes it"},
    {"CoroutinerInstance", "the code makes it, for routines without an owner"},
    {"View", "the code makes it, on what the peers share"},
    {"TransformSync", "the code makes it, on what the peers share"},
    {"Undergrowth", "the ground makes it, of a tile's small plants"},

    {"AdParams", "nothing is advertised"},
    {"Item", "the shop's catalogue is made of the tables"},
    {"MoneyInspector", "the prices stand in the tables"},
    {"VideoPlayer", "there are no films"},
    {"VideoPlayerEvents", "there are no films"},
    {"DebugWindow", "players get none"},
    {"SocialMenu", "the gestures lie on two rings, without menus below them"},
    {"UICulling", "no list is so long that its rows must be switched off"},
    {"UINavigation", "controls find their neighbours by themselves"},
    {"UINavigationFocus", "a window names what it selects"},
    {"ScrollRectEnsureVisible", "a window's _AutoScroll does it"},
    {"ToggleEvents", "the code listens to its toggles"},
    {"ToggleTransmitionEvents", "a theme's skin shows a toggle's state"},
    {"AnimationEventRouter", "an animator stands on the root, which hears its clips itself"},
    {"AnimatorStateActions", "clips call what belongs to a state"},
    {"FixedJoint", "the hero makes it, to push a block"},
    {"RandomForce", "debris is particles"},
    {"RuntimePrefabInstance", "a template can hold another one"},
    {"ParticlesUpdater", "no particles fly over a paused level"},

    {"FindFleePoint", "EnemyFlee runs its search, and no other task walks to a point"},
    {"GetAliveEnemiesCount", "nothing fills a list of creatures; the tasks that summon count their own"},
    {"GetDirection", "no task takes a direction"},
    {"GetDirectionToST", "no task takes a direction"},
    {"GetBehaviour", "no task takes the agent that it finds"},
    {"HasPath", "the tasks that walk watch their own way"},
    {"GetRemainingDistance", "the tasks that walk watch their own way"},
    {"GetAreasAtPoint", "EnemyWatchForNavmeshMasks gives the same, without a search"},
    {"HasAnyTarget2", "wants the detector on the creature's root, where its body is; the trees use HasAnyTarget"},
    {"TriggerActions_OnTrigger", "the trees ask their own trigger, or a detector"},
    {"InstantiateGameItem", "makes a thing on one peer only; PutOnLocation makes it for all"},
    {"Failure", "no branch of a tree is there to fail"},
};

// What the code makes by itself, wherever the party is.
constexpr std::string_view kAlwaysThere[] = {
    "Core/", "Heroes/",      "Pets/",          "LocObjects/locobj_", "InHandItems/", "Weapons/",           "Hats/",
    "UI/",   "Effects/Hero", "Effects/Freeze", "Shields/",           "GlobalParams", "Effects/loosed_item"};
constexpr std::string_view kSpawnTables = "Core/Spawns.json";

std::string_view PathOf(std::string_view file) {
  return file.substr(0, file.find('.'));
}

// All that can be reached from the scenes, by following each path, item id, wave list and spawn table that a file
// names.
class ShippedGame {
 public:
  ShippedGame() {
    for (const std::string& file : Resources::ListFiles())
      if (file.ends_with(".json") || file.ends_with(".tree") || file.ends_with(".script"))
        m_files[std::string(file.starts_with("Survivals/") ? rt::BaseName(PathOf(file)) : PathOf(file))].push_back(
            file);
    m_files.erase(std::string(PathOf(kSpawnTables)));

    for (const std::string& scene : rt::World::sceneList()) Follow(scene);
    for (std::string_view start : kAlwaysThere)
      for (const std::string& file : Resources::ListFiles(start)) Follow(PathOf(file));
  }

  Names kinds;   // classes with their bases, and modes of traps
  Names levels;  // whatever looks like the id of one

 private:
  void Follow(std::string_view name) {
    if (!m_followed.emplace(name).second) return;
    if (game::GameLevels::IsLevel(name)) levels.emplace(name);
    if (auto files = m_files.find(name); files != m_files.end())
      for (const std::string& file : files->second) Read(file);
    if (const rt::Json* table = m_spawns.Get("spawns")->Get(name)) FollowWords(table->Write());
    if (gameitem::GameItem::GetGameItemType(name) == gameitem::GameItem::Type::None) return;
    if (auto item = gameitem::GameItemManager::CreateGameItem(name)) {
      game::Transformation anywhere;
      if (location::LocationObject object(item, anywhere); object.behavior()) Note(object.behavior()->type());
      Follow(item->GetPrefabPath());
    }
  }

  void FollowWords(std::string_view text) {
    auto inName = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '/'; };
    for (auto end = text.begin(); end != text.end();) {
      auto start = std::find_if(end, text.end(), inName);
      end = std::find_if_not(start, text.end(), inName);
      Follow({start, end});
    }
  }

  void Read(const std::string& file) {
    std::string text;
    Resources::Read(file, text);
    if (file.ends_with(".script")) {
      auto script = questsystem::Script::Translate(rt::BaseName(PathOf(file)), rt::WithoutByteOrderMark(text));
      for (auto& [id, graph] : script.graphs)
        for (auto& node : graph->nodes()) Note(node->type());
      for (auto& mention : script.mentions) Follow(mention.id);
      return;
    }
    rt::Asset* asset = Resources::LoadFile(file);
    if (auto* objects = dynamic_cast<rt::ObjectAsset*>(asset)) Note(objects->root());
    if (auto* tree = dynamic_cast<rt::TreeAsset*>(asset))
      for (const rt::tree::Node& root : tree->plan->roots) Note(root);
    FollowWords(text);
  }

  void Note(const rt::Type& type) {
    for (const rt::Type* kind = &type; kind; kind = kind->base) kinds.insert(kind->name);
  }
  void Note(const rt::tree::Node& node) {
    Note(node.pattern->type());
    for (const rt::tree::Node& child : node.children) Note(child);
  }
  void Note(const rt::SceneObject& root) {
    for (rt::Component* component : root.GetAllInChildren<rt::Component>()) Note(component->type());
    for (auto* trap : root.GetAllInChildren<gameobject::Trap>()) kinds.insert(rt::EnumName(trap->_Mode) + " trap");
  }

  std::map<std::string, std::vector<std::string>, std::less<>> m_files;  // by the name that others know them by
  rt::Json m_spawns = Resources::ReadJson(kSpawnTables);
  Names m_followed;
};

// Scene objects, their behaviours in the model, tasks of trees and nodes of quests.
Names KindsOfTheCode() {
  Names kinds;
  for (const rt::Type* type : rt::allTypes()) {
    if (type->name.starts_with("test.") || type->name.starts_with("creatures_test.")) continue;
    if (type->Is(rt::TypeOf<rt::Component>()) || type->Is(rt::TypeOf<location::Behavior>()) ||
        type->Is(rt::TypeOf<rt::tree::Task>()) || type->Is(rt::TypeOf<questsystem::Node>()))
      kinds.insert(type->name);
  }
  for (auto& [mode, number] : rt::TypeOf<gameobject::Trap::Mode>().enumerators) kinds.insert(mode + " trap");
  return kinds;
}

class ShippedGameTest : public kit::PeerTest {
 protected:
  ShippedGameTest() { kit::StartGameData(); }
};

TEST_F(ShippedGameTest, EveryClassIsUsedOrListedWithReason) {
  ShippedGame shipped;
  Names unexplained;
  std::map<std::string, std::string> reasons = kHomeless;
  for (const std::string& kind : KindsOfTheCode())
    if (!shipped.kinds.contains(kind) && !reasons.erase(kind.substr(kind.rfind('.') + 1))) unexplained.insert(kind);
  for (const std::string& kind : unexplained) ADD_FAILURE() << "nothing in the game uses " << kind;
  for (auto& [kind, reason] : reasons) ADD_FAILURE() << kind << " is not homeless, though \"" << reason << '"';
}

// A misspelt event would never be heard, and nobody would say so.
TEST_F(ShippedGameTest, EveryEventAwaitedByBehaviourTreesIsSent) {
  for (const std::string& file : Resources::ListFiles("Trees/")) {
    std::string text;
    Resources::Read(file, text);
    for (const rt::tree::Node& root : dynamic_cast<rt::TreeAsset&>(*Resources::LoadFile(file)).plan->roots)
      if (auto* on = dynamic_cast<const rt::tree::On*>(root.pattern.get())) {
        bool byATask = text.find(on->_Event) != text.rfind(on->_Event);  // which names it, too
        EXPECT_TRUE(byATask || std::ranges::count(TreeEvents::all, on->_Event)) << file << ": " << on->_Event;
      }
  }
}

TEST_F(ShippedGameTest, EveryTravelDestinationHasScene) {
  using Is = game::GameLevels;
  Names asked = ShippedGame().levels;  // by exits, scripts, markers, roads and buttons
  for (std::string_view byTheCode :
       {Is::campLocationID, Is::tavernLocationID, Is::swampLocationID, Is::villageLocationID, Is::mapLocationID,
        Is::tutorialLocationID, Is::chapter2EnterLocationID, Is::chapter2FirstLocationID, Is::chapter3EnterLocationID,
        Is::chapter3FirstLocationID, Is::gloamfenFirstLocationID, Is::gloamfenStoneBossLocationID,
        Is::HALLOWEEN_LOCATION_ID, GlobalParams::startupSceneName, GlobalParams::mainMenuSceneName,
        GlobalParams::introSceneName, GlobalParams::finalSceneName, GlobalParams::finalGFSceneName,
        GlobalParams::comingSoonSceneName})
    asked.emplace(byTheCode);
  for (const std::string& name : asked)
    EXPECT_TRUE(std::ranges::count(rt::World::sceneList(), name, &rt::BaseName)) << name;

  for (std::string_view hub : {Is::campLocationID, Is::tavernLocationID, Is::swampLocationID, Is::villageLocationID}) {
    rt::Json record = Resources::ReadJson(fmt::format("Locations/{}.location.json", hub));
    EXPECT_TRUE(record.Path(fmt::format("objects.{}", Is::campLocationResurrectEnterID))) << hub;
  }
}

// An online player can give a hero or a thing any id that the game could have generated: no object of a location may
// have such an id.
TEST_F(ShippedGameTest, PlacedObjectsHaveNoGeneratedIds) {
  int things = 0;
  for (const std::string& scene : rt::World::sceneList()) {
    if (!scene.starts_with("Locations/")) continue;
    rt::Json record = Resources::ReadJson(scene + ".location.json");
    const rt::Json* objects = record.Path("objects");
    if (!objects) continue;
    for (const auto& [loid, object] : *objects->GetIf<rt::Json::Object>()) {
      EXPECT_FALSE(game::UniqueIDGenerator::IsID(loid)) << scene << ": " << loid;
      ++things;
    }
  }
  EXPECT_GT(things, 500);
}

TEST_F(ShippedGameTest, EveryLocationHasNameAndPictures) {
  for (const std::string& scene : rt::World::sceneList()) {
    if (!scene.starts_with("Locations/")) continue;
    SCOPED_TRACE(scene);
    std::string_view id = rt::BaseName(scene), picture = GameHelpers::GetLocationImage(id);
    EXPECT_NE(Localization::GetSubstitution(id), "");
    EXPECT_TRUE(ObjectCreator::CreateLocationImage(picture));
    EXPECT_TRUE(Resources::Load<rt::SceneObject>(fmt::format("UI/Loading{}", picture)));
  }
}

}  // namespace
