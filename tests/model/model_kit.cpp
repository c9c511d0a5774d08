/*
 * Sets up one to three peers in a single process, each with its own Game, and gives the tests
 * short ways to act on them and read them. The constructor starts a device for each peer with
 * StartDevice, which fills the tables and calls Start to connect a Game to the party, the saves
 * and the rules. Helpers work on the current peer, which On selects and OnEach changes for a
 * while. Events travel only when the party runs, so helpers that read or save settle the queues
 * first. The log is common to all peers, and a line that a test leaves in it makes the test fail.
 */
#include "model_kit.h"
#include "game/events/fights.h"
#include "game/events/items.h"

#include "foundation/record_json.h"
#include "foundation/store/helpers.h"
#include "game/location/markers.h"
#include "game/shop.h"
#include "game/spawns_data.h"
#include "game/storage/data_provider.h"
#include "game/storage/data_provider_temp.h"
#include "kit/game_data.h"
#include "net/coop_trust.h"

namespace model_test {

namespace {

// The index is the number of the peer that plays the hero. Peer 0, with ann, is the master.
constexpr std::string_view kHeroIDs[] = {"ann", "bob", "cat"};

// Small tables with round figures, on which the expected texts of the tests depend: a changed
// price, slot count or health changes their sums. In the drops table a row with an empty id
// continues the drop above it.
void SetTables() {
  kit::SetTable("heroes", R"(id, upgrade, experience, points, health, damage, armor
hero_one, 1,    0, 0, 100, 2, 0
hero_one, 2, 1000, 2, 120, 3, 0)");
  kit::SetTable("backpacks", "id, slot_count, sc\nBackpack, 4\nBackpack, 6, 10\nCampChest, 5");
  kit::SetTable("weapons", R"(id, upgrade, damage, sc
weapon_stick, 1, 3
weapon_club,  1, 8, 50
weapon_club,  2, 12, 20)");
  kit::SetTable("hats", "id, upgrade, armor, sc\nhat_cap, 1, 2, 10\nhat_pot, 1, 5, 40");
  kit::SetTable("shields", "id, upgrade, block\nshield_lid, 1, 40");
  kit::SetTable("items", R"(id, type, value, svalue, sc
item_sc
item_wood,,,,10
item_skin,,,,10
item_torch
item_apple,       heal, 7
item_potion_heal, heal, 30,, 20
item_bomb,     explode,   , inter_bomb
item_snare,       trap,   , hp_snare
item_defense_fence, trap, , hp_defense_fence
item_quest_ring)");
  kit::SetTable("enemies", R"(id, health, experience, drop, company
enemy_wolf,    20, 10, drop_wolf
enemy_ghoul,   20
enemy_ogre,  1000,   ,          , 0.5)");
  kit::SetTable("hp", "id, health, experience\nhp_tree, 30, 1\nhp_grave1, 40\nhp_snare, 10\nhp_defense_fence, 10");
  kit::SetTable("interactables", R"(id, type, duration, cooldown, needed_item, give_item, value, health
inter_chest, onetime, 0.5
inter_torch, torch
inter_well,  healing_point,,,,, 20
inter_box,   transportable
inter_zone,  trigger
inter_npc,   npc
inter_altar,      , 0.5,, item_wood, item_skin
inter_door,  door,,, item_quest_ring
inter_bomb,  bomb,, 3,,, 70, 1
inter_train, train,,,,, 2, 100)");
  kit::SetTable("drops", R"(id, prob, sub_prob, always, item, count, count2
drop_wolf,  1,  , 1, item_wood,   2, 2
         ,   , 1,  , weapon_club, 1, 1
drop_chest, 1,  , 1, item_sc,     2, 2
drop_hoard, 1,  , 1, item_sc,    60, 60
          ,  ,  , 1, item_skin,   1, 1
drop_rare,  1, 1,  , item_apple,  1, 1)");
  kit::SetTable("drop_items", "item, next_drop, next_drop2\nitem_apple, 5, 5");
}

// The only skill, with a single level that costs 2 wood and 1 coin.
constexpr std::string_view kSkills = R"({"skills": {"RoundAttack": {"levels": [
  {"hero_level": 1, "upgradeCost": {"item_wood": 2, "item_sc": 1}}]}}})";
constexpr std::string_view kSpawns = R"({"spawns": {
  "spawn_wolf": {"spawnLevels": [{"items": [{"itemID": "enemy_wolf", "itemIDDun": "enemy_ghoul", "prob": 1}]}]},
  "spawn_box": {"spawnLevels": [{"items": [{"itemID": "inter_box", "prob": 1}]}]}}})";

// Every level of these tests looks like this.
constexpr std::string_view kLocation = R"({
  "startPosition": {"p": {"x": 1}},
  "startPositions": [null, {"p": {"x": 2}}],
  "objects": {
    "wolf":   {"iid": "enemy_wolf", "t": {"p": {"x": 10}}},
    "ogre":   {"iid": "enemy_ogre", "t": {"p": {"x": 10}}, "ia": true},
    "tree":   {"iid": "hp_tree", "t": {"p": {"x": 11}}},
    "chest":  {"iid": "inter_chest", "t": {"p": {"x": 12}},
               "b": {"$type": "rpg.location.Interactable_OneTime, thornquill", "d": "drop_chest"}},
    "torch":  {"iid": "inter_torch", "t": {"p": {"x": 13}}},
    "well":   {"iid": "inter_well", "t": {}},
    "box":    {"iid": "inter_box", "t": {"p": {"x": 14}}},
    "zone":   {"iid": "inter_zone", "t": {}},
    "smith":  {"iid": "inter_npc", "t": {"p": {"x": 15}}},
    "altar":  {"iid": "inter_altar", "t": {}},
    "door":   {"iid": "inter_door", "t": {}},
    "train":  {"iid": "inter_train", "t": {}},
    "den":    {"iid": "locobj_spawn", "t": {"p": {"x": 16}}, "bs": {"st": "spawn_wolf"}},
    "north":  {"iid": "locobj_dummy", "t": {"p": {"x": 3}}},
    "resurrect_pos": {"iid": "locobj_dummy", "t": {"p": {"x": 4}}}}})";

// Gives every level id the same scene, so a journey changes the id and the state but not the
// objects in the data. For an id that isn't a level the text is empty.
class Locations : public EmptyDataReader {
  std::string LoadString(std::string_view id) const override {
    return Game::IsLevel(id) ? std::string(kLocation) : std::string();
  }
};

// Each call makes a separate store. Every device gets its own for saves, while one for quests is
// shared by all peers.
std::shared_ptr<IDataProviderExt> NewProvider() {
  return std::make_shared<DataProvider>(std::make_shared<DataProvider_Temp>(), std::make_shared<DataSerializer_Json>());
}

// Adds one item to a list separated by spaces. Five characters, the length of "item_", are cut
// only where asItem() finds something, so item_wood becomes "wood" and weapon_club stays whole. An
// amount of 1 isn't written: five woods give "wood*5", one gives "wood".
void Append(std::string& text, const GameItem& item, int amount) {
  text += text.empty() ? "" : " ";
  text += item.itemID().substr(item.asItem() ? 5 : 0) + (amount == 1 ? "" : fmt::format("*{}", amount));
}

}  // namespace

// What a level's scene does for the model: it shows each death, and tells the other peers of this one's drops.
class ModelTest::Scene : public rt::Object, public std::enable_shared_from_this<Scene> {
 public:
  explicit Scene(Game& game) : m_game(game) { GameEvents::Subscribe<&Scene::OnDead, &Scene::OnDropped>(this); }

 private:
  // Nothing is drawn here, so a death counts as shown at once. A fall is left out and gets no such
  // event.
  void OnDead(const rpg::ev::S2S_Dead& e) {
    if (e.data() != DamageType::Fall) TQEvents::SendS2S_DeathShown(e.receiver(), e.data());
  }
  // Runs on the peer where the drop was made. Without other players, or without the sendOther
  // flag, nobody needs to be told.
  void OnDropped(const rpg::ev::S2S_ItemDropped& e) {
    if (!e->sendOther || !m_game.multiplayer()) return;
    // Item and amount are read from the object on the ground, and only the position is taken from
    // the event.
    auto* drop = m_game.location()->GetBehavior<rpg::location::Drop>(e.receiver());
    if (!drop) return;  // picked up already
    TQEvents::ItemDroppedParams p{.amount = drop->dropAmount, .position = e->position};
    // Fills either the whole item or just its id: in the event texts a club appears as gameItem
    // and wood as entityID.
    TQEvents::SetGameItemParameter(drop->dropItem, p.gameItem, p.itemID);
    if (!drop->meantFor.empty()) p.flags = TQEvents::ItemDroppedParams::Gift;
    TQEvents::SendA2O_ItemDropped(e.receiver(), p);
  }

  Game& m_game;
};

// --- Starting

ModelTest::ModelTest(int peers, GameMode mode) : party(peers), quests(NewProvider()), m_mode(mode), m_devices(peers) {
  // All devices must be started before time runs, because the frames step every member of the
  // party.
  OnEach([&] { StartDevice(); });
  Wait(1);  // creatures are immune at first
  // Events of the start are thrown away, so the first Sent of a test shows only what the test
  // caused. Errors are checked before the log is cleared, or they would be lost.
  OnEach([&] { Sent(); });
  EXPECT_EQ(log.errors(), Lines{});
  log.Clear();
}

ModelTest::~ModelTest() {
  EXPECT_EQ(log.lines(), Lines{}) << "a test takes the lines that it expects";
  // Each device is emptied while its own peer is the current one.
  OnEach([&] { here() = {}; });
}

// Two local heroes share one peer. The second joins after the location is loaded, and the events
// of his arrival are discarded.
CouchTest::CouchTest() : ModelTest(1, GameMode::Couch) {
  game().AddHero(NewHero("bob"), true);
  Sent();
}

// The order matters: tables come before the game data that is started from them, the saves before
// Start, which takes its providers from them, and the heroes before the location is loaded.
void ModelTest::StartDevice() {
  SetTables();
  kit::StartGameData();
  // The peer is copied into the function and the counter lives in it, so ids from two peers never
  // coincide. The first item made on peer 1 is "i1-000001EC000000000".
  rpg::gameitem::GameItemManager::Init(
      [peer = m_current, n = 0]() mutable { return fmt::format("i{}-{:06}EC000000000", peer, ++n); });
  Shop::SetShopItems("market", {"item_wood", "weapon_club"});
  here().saves = NewProvider();
  Start(std::make_shared<Game>());

  game().AddHero(NewHero(std::string(kHeroIDs[m_current])), true);
  // The heroes of the other peers are added as well, but not as local ones.
  for (int peer = 0; peer < std::ssize(m_devices); ++peer)
    if (peer != m_current) game().AddHero(NewHero(std::string(kHeroIDs[peer])), false);
  game().EnterLocation("level_camp");
  game().LoadCurrentLocation();
}

// Connects a Game, new or loaded from a save, to the current peer. The caller adds heroes and
// loads the location afterwards. Tables, saves and the counter of item ids aren't touched, so they
// carry on through a restart.
void ModelTest::Start(std::shared_ptr<Game> made) {
  // Finds the player of a hero by the peer's number. The result is empty for a hero who has no
  // peer of his own, such as bob in the couch test.
  auto actorOfHero = [this](std::string_view heroID) -> std::optional<int> {
    for (int peer = 0; peer < std::ssize(m_devices); ++peer)
      if (kHeroIDs[peer] == heroID) return party[peer].server->netPlayerID();
    return {};
  };
  auto catalogue = std::make_shared<vald::store::helpers::StoreItems>();
  auto goods = rpg::gameitem::GameItemManager::GetAllGameItems();
  catalogue->SetGoods({goods.begin(), goods.end()});

  // Asks the device where the hero is local, since the copies on other peers don't hold his items.
  // A device that isn't started yet has no game and is skipped, and with no owner found the amount
  // is 0.
  auto getItemAmount = [this](std::string_view heroID, std::string_view itemID) {
    for (Device& device : m_devices)
      if (auto owner = device.game ? device.game->GetLocalHero(heroID) : nullptr)
        return owner->backpack().GetAmount(itemID);
    return 0;
  };
  kit::Party::Member& member = party[m_current];

  here().game = std::move(made);
  // The states of locations and of quests go to the same part of the saves and are told apart by
  // their endings alone.
  game().Init({
      .gameMode = m_mode,
      .master = m_current == 0,
      .getDifficulty = std::bind_front(&rpg::GlobalParams::Game::GetDifficulty, &rules),
      .skillsData = vald::FromJSON<Hero::SkillsData>(kSkills),
      .storeItems = catalogue,
      .experienceData = vald::FromJSON<ExperienceData>(R"({"experience": {"xp_small": 60}})"),
      .spawnData = vald::FromJSON<SpawnsData>(kSpawns),
      .locationProvider =
          std::make_shared<DataReader>(std::make_shared<Locations>(), std::make_shared<DataSerializer_Json>()),
      .locationStateProvider = saves().GetSubprovider("locations", MakeEndingAppender(".locationstate")),
      .questProvider = quests,
      .questStateProvider = saves().GetSubprovider("locations", MakeEndingAppender(".queststate")),
      .getItemAmount = getItemAmount,
      .onTakenToHand = [this](auto heroID, auto loid) { takenToHand.push_back(fmt::format("{} {}", heroID, loid)); },
      .getIDFromAlias = [](std::string_view alias) { return "npc_" + std::string(alias); },
      .masterActor = member.server->masterID(),
      .actorOfHero = actorOfHero,
      .isGFCitadelDisableSavesOn = [this] { return besieged; },
  });
  here().scene = std::make_shared<Scene>(game());

  // The functions hold the Device itself, not the current peer, so a later On doesn't redirect
  // them, and after a restart they find the new game. The list of devices must not grow or shrink
  // while they exist.
  member.step = [&device = here()](float dt) { device.game->Update(dt); };
  member.server->isLocalHero = [&device = here()](auto heroID) { return device.game->IsLocalHero(heroID); };
  member.server->actorOfHero = actorOfHero;
  // The member's events are judged with the same master and the same owners of heroes that the
  // game was given.
  member.maySend = [&device = here(), actorOfHero, master = member.server->masterID()](const IEvent& e) {
    return rpg::MaySend(e, master, actorOfHero);
  };
}

// The stick gets an id made from the hero's, such as "ann.stick". Each peer makes its own copy of
// every hero, and numbered ids would differ between them. The tests also use this id to name the
// stick.
std::shared_ptr<Hero> ModelTest::NewHero(std::string heroID) {
  auto made = std::make_shared<Hero>("hero_one", heroID);
  auto stick = std::static_pointer_cast<rpg::gameitem::Weapon>(Make("weapon_stick"));
  stick->ReplaseInstanceID(heroID + ".stick");
  made->PutToBackpack(kMain, stick, 1);
  return made;
}

// --- Playing

void ModelTest::On(int peer) {
  // The scope of the former peer ends before the next begins, so the two never overlap.
  m_current = peer;
  m_scope.reset();
  m_scope.emplace(party[peer].peer);
}

// Runs the action on every peer in order and then returns to the one that was current, so it can
// be used in the middle of a test.
void ModelTest::OnEach(const std::function<void()>& action) {
  int before = m_current;
  for (int peer = 0; peer < std::ssize(m_devices); ++peer) {
    SCOPED_TRACE(fmt::format("on peer {}", peer));
    On(peer);
    action();
  }
  On(before);
}

// Four frames a second of 0.25 s each. The product is cut to a whole number, so less than a
// quarter of a second runs no frame and only settles the queues.
void ModelTest::Wait(float seconds) {
  party.Frames(int(seconds * 4), 0.25f);
  Settle();
}

// Puts the item straight into the backpack of the current peer's first hero. The Sent below
// discards all events waiting on this peer, so look at those of an earlier step before calling
// this.
std::shared_ptr<GameItem> ModelTest::Give(std::string_view itemID, int amount, int slot) {
  std::shared_ptr<GameItem> item = Make(itemID);
  EXPECT_TRUE(game().firstHero()->PutToBackpack(kMain, item, amount, slot)) << itemID;
  Sent();
  return item;
}

void ModelTest::Hit(std::string_view attacker, std::string target, float damage) {
  // Chosen first, because the next statement moves the target's name away.
  DamageType type = target == "tree" ? DamageType::Hit : DamageType::Poison;
  TQEvents::SendA2A_Hit(attacker, {.target = std::move(target), .damageType = type, .damage = damage});
  Settle();
}

// Moves the current peer alone. Waiting events are settled and the state is saved before the
// location changes, so both still belong to the old one. A map needs no loading. The second at the
// end is for creatures, which are immune at first.
void ModelTest::Travel(std::string locationID, std::string enterID) {
  Settle();
  game().SaveCurrentLocationState();
  game().EnterLocation(std::move(locationID), std::move(enterID));
  if (!game().currentLocationMap()) {
    EXPECT_TRUE(game().LoadCurrentLocation());
  }
  Wait(1);
}

// Game and hero are saved apart, so the hero has to be added again before the location is loaded.
// Only the first hero comes back. EnterLocation isn't called, so the loaded Game must know where
// it was.
void ModelTest::SaveAndRestart() {
  Settle();
  game().SaveCurrentLocationState(game().firstHeroID());
  ASSERT_TRUE(saves().Save("game", game()) && saves().Save("hero", game().firstHero()));
  // Subscriptions of the old game and scene are removed before the new ones are made, or both
  // would answer the same events.
  GameEvents::Clear();
  Start(saves().Load<Game>("game"));
  game().AddHero(saves().Load<Hero>("hero"), true);
  ASSERT_TRUE(game().LoadCurrentLocation());
  Wait(1);
}

// --- Looking

Lines ModelTest::Sent(std::initializer_list<std::string_view> starts) {
  // Takes all events of the current peer and returns those that start with one of the given texts.
  // The others are gone too, so ask for everything you need in one call. Lines that begin with "<"
  // are never returned.
  Settle();
  Lines lines = party[m_current].TakeEvents();
  std::erase_if(lines, [&](const std::string& line) {
    return line.starts_with('<') || std::ranges::none_of(starts, [&](auto start) { return line.starts_with(start); });
  });
  return lines;
}

// Returns and clears the common log, whichever peer is current. Every line is expected to contain
// "> " after its frame number, since the cut is measured from there.
Lines ModelTest::TakeLog() {
  Settle();
  Lines lines = log.lines();
  log.Clear();
  for (std::string& line : lines) line.erase(0, line.find("> ") + 2);  // the number of the frame
  return lines;
}

// Lists the items in the order of the slots and skips empty ones, so the text doesn't show where
// the gaps are.
std::string ModelTest::Carried(std::string_view heroID, Hero::BackpackType type) {
  std::string text;
  for (IBackpackSlot& slot : hero(heroID).GetBackpack(type)->slots())
    if (!slot.empty()) Append(text, *slot.item(), slot.amount());
  return text;
}

// Keeps the order of the location's objects, which Ground shares, so the first id here belongs to
// the first item there.
Lines ModelTest::DropLoids() {
  Lines loids;
  for (auto& [loid, object] : location().objects)
    if (object->behaviorAs<rpg::location::Drop>()) loids.push_back(loid);
  return loids;
}

// Each drop has its own entry and equal ones aren't added up: two single woods read "wood wood", a
// pile of two reads "wood*2".
std::string ModelTest::Ground() {
  std::string text;
  for (const std::string& loid : DropLoids()) {
    auto* drop = location().GetBehavior<rpg::location::Drop>(loid);
    Append(text, *drop->dropItem, drop->dropAmount);
  }
  return text;
}

}  // namespace model_test
