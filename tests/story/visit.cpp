#include "visit.h"
#include "game/events/items.h"
#include "game/events/story.h"

#include "agreement.h"
#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "kit/shared_state.h"
#include "places.h"
#include "runtime/audio/audio_source.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"
#include "services/social/social.h"
#include "shell/on_ui_type.h"
#include "shell/saves/saves.h"

namespace story {

using rpg::game::Game;
using PointType = rpg::gameitem::Hero::PointType;

namespace {

int SlotOf(const Player& player, std::string_view itemID) {
  const auto& slots = player.hero().backpack().slots();
  auto slot = std::ranges::find_if(slots, [&](auto& one) { return !one.empty() && one.item()->itemID() == itemID; });
  return slot == slots.end() ? -1 : int(slot - slots.begin());
}

// A hero like that player's, under ids of its own.
std::string Double(const Player& player) {
  return player.Do([&] {
    const rpg::gameitem::Hero& hero = player.hero();
    std::string copy = vald::ToJSON(hero);
    auto rename = [&](const rpg::gameitem::GameItem* item) {
      if (!item || !item->instance()) return;
      const std::string id = rpg::game::UniqueIDGenerator::GenerateID();
      for (std::size_t at; (at = copy.find(item->instanceID())) != copy.npos;) copy.replace(at, id.size(), id);
    };
    for (const rpg::gameitem::GameItem* item : std::initializer_list<const rpg::gameitem::GameItem*>{
             &hero, hero.weapon().get(), hero.hat().get(), hero.shield().get()})
      rename(item);
    for (auto& slot : hero.backpack().slots()) rename(slot.item().get());
    return copy;
  });
}

int Setting(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

}  // namespace

Party::Party() {
  seed = std::uint32_t(Setting("SEED", int(seed)));
  couchPlayers = Setting("COUCH_PLAYERS", couchPlayers);
  onlinePlayers = Setting("ONLINE_PLAYERS", onlinePlayers);
  Prepare([this] {
    auto look = [this, peer = &rt::Peer::current(), agreement = Agreement()]() mutable {
      if (m_walks && &leader().machine().peer() == peer) agreement.OnFrame(leader());
    };
    rt::World::current().RegisterStep(rt::World::Stage::Draw, look);
  });
  if (Setting("MOUSE", 0)) TakeTheMouse();
  if (Setting("GAMEPAD", 0)) m_hands = Hands::Gamepad;
}

// --- coming there

void Party::Equip(Player& player, const Outfit& outfit) {
  rt::Peer::Scope scope(player.machine().peer());
  Game& game = *App::game();
  for (Player* each : players) {  // every peer has its own record of the hero
    auto hero = each->Do([&] { return App::game()->GetHero(player.heroID()); });
    rt::Peer::Scope theirs(each->machine().peer());
    while (hero->level() < outfit.level) hero->AddExperience(hero->GetNextLevelExperience());
    while (const int left = hero->unusedPoints()) hero->UsePoint(left % 2 ? PointType::Health : PointType::Damage);
    hero->SetHealth(float(hero->maxHealth()));
  }
  for (auto [itemID, amount, upgrade] : outfit.items) {
    if (Game::IsQuestItem(itemID)) {
      game.AddQuestItem(itemID);
      continue;
    }
    auto item = rpg::gameitem::GameItemManager::CreateGameItem(itemID);
    auto gear = std::dynamic_pointer_cast<rpg::gameitem::UpgradableGameItem>(item);
    if (gear) gear->SetUpgradeIndex(gear->upgradeParameterName(), upgrade - 1);
    game.PutToBackpack(player.heroID(), item, amount);
    if (gear && SlotOf(player, itemID) >= 0)
      rpg::game::TQEvents::SendS2S_EquipItem(player.heroID(), item->instanceID());
    Frames(2);
  }
  if (App::isMaster())  // as a script does it: one of them also changes the heroes' heads
    for (auto [name, value] : outfit.variables)
      rpg::game::TQEvents::SendM2M_SetQuestVariable({std::string(name), std::string(value)});
  Frames(2);
  for (std::string_view place : outfit.open) game.gameVariables()->OpenLevel(place);
}

Player& Party::Arrive(const Visit& visit, Company company) {
  const bool isFirst = visit.place == Game::tutorialLocationID;
  const std::string before =
      isFirst ? std::string(visit.place) : Place(R"("rows": ["#####", "#.@.#", "#...#", "#####"])");
  players = company == Company::Couch    ? PlayOnCouch(before, couchPlayers, m_hands)
            : company == Company::Online ? PlayOnline(before, onlinePlayers)
                                         : std::vector{&Play(before, m_hands)};
  if (!isFirst) {
    Outfit outfit = visit.outfit;
    outfit.open.insert(outfit.open.end(), {Game::campLocationID, visit.place});
    outfit.items.insert(outfit.items.begin(), {"weapon_shovel"});
    for (Player* player : players) Equip(*player, outfit);
    if (App::isMaster()) App::game()->SetDifficulty(difficulty);
    App::LoadMap();
    for (Player* player : players) Until("the map", [&] { return player->onMap(); });
    App::LoadLevel(std::string(visit.place));
    for (Player* player : players) Until("the arrival", [&] { return player->isPlaying(); });
    if (company == Company::Alone) Continue();
  }
  if (company == Company::Online) WatchTheGuests();
  EXPECT_EQ(leader().locationID(), visit.place);
  Regroup();
  return leader();
}

void Party::Compare(Player& guest) {
  if (Setting("STALL", 0) == 0) kit::KeepComparing(leader(), guest);  // else they differ for as long
}

void Party::WatchTheGuests() {
  const double lag = Setting("LAG", 0) / 1000.0, loss = Setting("LOSS", 0) / 100.0;  // half on each one's line
  for (int i = 0; i < std::ssize(players); ++i) line(i) = {.delay = lag / 2, .jitter = lag / 6, .loss = loss / 2};
  for (Player* guest : players)
    if (guest != &leader()) Compare(*guest);
  constexpr double kPause = 30;  // seconds from one stall to the next
  if (const double stall = Setting("STALL", 0); stall > 0)
    afterFrame = [=, this, time = 0.0]() mutable {
      time += kFrame;
      for (int i = 0; i < std::ssize(players); ++i)
        line(i).cut = std::fmod(time, kPause) > kPause - stall && int(time / kPause) % std::ssize(players) == i;
    };
}

void Party::Continue() {
  Restart(machine());
  leader().Press("_Single/Slot0");
  UntilShown();
}

void Party::Finish(const Visit& visit, Company company) {
  Arrive(visit, company);
  for (Player* player : players) player->alert = true;  // whether a person wins is asked by the whole story
  m_expectsFriend = company == Company::Online && players.size() < 4;  // a fifth isn't admitted
  PlayThrough(visit);
  Wait(3 * float(Setting("STALL", 0)));  // who was behind has followed by then
  EXPECT_FALSE(m_expectsFriend) << "the walk has no worst moment";
  if (std::ranges::all_of(players, [](Player* player) { return player->Do(&App::isInMainMenu); })) return;  // an ending
  for (Player* player : players) EXPECT_EQ(player->locationID(), leader().locationID()) << "nobody is left behind";
  auto variables = [] {  // a new scene brings them to the guests
    return vald::ToJSON(
        App::game()->gameVariables()->GetLevelVariables(rpg::game::GameVariables::GLOBAL_QUEST_VARIABLES));
  };
  for (Player* player : players) EXPECT_EQ(player->Do(variables), variables());
}

void Party::TakeTheMouse() {
  m_hands = Hands::MouseAlone;
  unevenFrames = true;
}

void Party::FinishWithTheMouseAlone(const Visit& visit) {
  TakeTheMouse();
  // The first seed is bad luck: with it the player loses the siege eight times or more, with the next six at most four.
  if (&visit == &kVillageBesieged) ++seed;
  Finish(visit, Company::Alone);
}

void Party::PlayThrough(const Visit& visit) {
  auto habits = [&] { return std::tie(leader().spared, leader().avoided, leader().sidesteps, leader().usesSkill); };
  const std::tuple<std::vector<std::string>, std::string, bool, bool> usual = habits();
  for (int falls = 0;; ++falls) {
    try {
      if (!App::isSingle() && !leader().hero().alive()) WakeTheLeader();
      m_walks = true;
      std::optional<rt::Peer::Scope> scope;  // a walk reads what its leader sees
      if (&leader().machine() != &machine()) scope.emplace(leader().machine().peer());
      visit.walk(*this);
      m_walks = false;
      return;
    } catch (const std::exception&) {
      m_walks = false;
      auto stands = [](Player* player) { return !player->isPlaying() || player->hero().alive(); };
      const bool lost = std::ranges::none_of(players, stands) || leader().Sees("_RestartButton");  // or the siege is
      if (falls == 8 || !(lost || (!App::isSingle() && !stands(&leader())))) throw;
      fmt::print("{}: fell at ({:.0f}, {:.0f}) with {} potions, and tries again\n", visit.place, leader().position().x,
                 leader().position().z, leader().Has("item_potion_heal"));
      leader().Rest();
      habits() = usual;
      if (App::isCoop() || !lost) continue;
    }
    TryAgain(*this);
    // What was drunk on the way is gone. A person buys more before he tries again; the way to the stall isn't played.
    if (const int missing = 4 - leader().Has("item_potion_heal"); missing > 0)
      App::game()->PutToBackpack(leader().heroID(), rpg::gameitem::GameItemManager::CreateGameItem("item_potion_heal"),
                                 missing);
    App::Save();  // as the way back from the stall does
  }
}

// A friend lights a fire. Once all have fallen, all get up again.
void Party::WakeTheLeader() {
  for (Player* waker : players) try {
      if (!waker->hero().alive() || leader().hero().alive()) continue;
      std::string fire = waker->Nearest("inter_hearth");
      if (fire.empty()) {
        fire = waker->Nearest("inter_torch");
        if (!waker->Has("item_torch")) waker->PickUp("torch");
      }
      waker->Use(fire);
    } catch (const std::exception&) {  // and leaves it to the next one
    }
  leader().Until("the hero to be revived", [&] { return leader().hero().alive(); });
  Regroup();
}

void Party::FinishInterrupted(const Visit& visit) {
  m_interrupts = true;
  Finish(visit, Company::Alone);
  EXPECT_FALSE(m_interrupts) << "the walk has no worst moment";
}

// --- for walks

Player& Party::JoinEquipped() {
  const std::string hero = Double(*players.back());
  Player& late = Launch();
  late.Do(
      [&] { App::SaveHero(vald::FromJSON<rpg::gameitem::Hero>(hero).get(), App::CreateSaveProvider(0).get(), false); });
  UntilShown();
  // The network's clock jumps while he enters: a player whose line is cut at that moment would be out.
  Until("whole lines", [&] {
    for (int i = 0; i < std::ssize(players); ++i)
      if (line(i).cut) return false;
    return true;
  });
  Rejoin(late);
  return late;
}

bool Party::WorstMoment() {
  if (std::exchange(m_expectsFriend, false)) {
    Player& late = JoinEquipped();
    players.push_back(&late);
    Compare(late);
    late.Follow(leader());
  }
  if (!std::exchange(m_interrupts, false)) return false;
  const std::string place = leader().locationID();
  App::SaveGame();
  Continue();
  EXPECT_EQ(leader().locationID(), place);
  return true;
}

void Party::Regroup() {
  for (Player* other : players)
    if (other != &leader()) other->Follow(leader());
}

void Party::GoThrough(std::string_view loid) {
  leader().GoThrough(loid);
  if (leader().isPlaying()) Regroup();
}

void Party::Gather() {
  leader().Fight(7);
  leader().PickUpAll();
}

void Party::Dig(std::string_view loid) {
  Player& player = leader();
  player.WalkTo(loid, 0.5f);
  player.Fight(8);
  player.WalkTo(loid, 0.5f);
  player.Tap(ControlType::Dig);
  player.Wait(3.5f);
  player.PickUpAll();
}

void Party::Wear(std::string_view itemID) {
  const int slot = SlotOf(leader(), itemID);
  if (slot < 0) return;
  leader().Tap(ControlType::Inventory);
  PressEach({fmt::format("Carried/Slot{}", slot), "Equip"});
  leader().Tap(ControlType::Cancel);
  Frames(3);
}

void Party::PressEach(std::initializer_list<std::string_view> paths) {
  for (std::string_view path : paths) {
    leader().Press(path);
    Frames(3);
  }
}

void Party::Trade(std::string_view stall, const std::function<void()>& deals) {
  auto isOpen = [] { return App::onUI() != rpg::OnUIType::None; };
  leader().Use(stall);
  leader().Until("the shop window", isOpen);
  if (App::onUI() == rpg::OnUIType::OnDialog) {  // a friend has pushed him over to whoever stands beside them
    leader().Listen();
    leader().Use(stall);
    leader().Until("the shop window", isOpen);
  }
  Wait(0.6f);  // a shop that a click has opened ignores earlier presses
  deals();
  leader().Tap(ControlType::Cancel);
  Frames(3);
}

void Party::SellTheFinds(std::initializer_list<std::string_view> itemIDs) {
  leader().Tap(ControlType::TabRight);
  for (std::string_view find : itemIDs)
    if (leader().Has(find) > 1) PressEach({fmt::format("{}/SellAll", find)});
    else if (leader().Has(find)) PressEach({fmt::format("{}/Sell", find), "Confirm"});
  leader().Tap(ControlType::TabLeft);
}

std::string Party::InHand(const Player& player) {
  return machine().Do([&] { return App::game()->InHand(player.heroID()); });
}

rpg::game::GameVariables& Party::LevelVariables() {
  return *machine().Do([] { return App::game()->gameVariables(); });
}

int Party::StepsTo(std::string_view achievement) {
  return int(App::social()->social().GetAchivement(achievement)->currentValue);
}

bool Party::Plays(std::string_view clip) {
  return std::ranges::any_of(rt::World::current().All<rt::AudioSource>(), [&](rt::AudioSource* source) {
    return source->IsPlayingClip(rt::Resources::Load<rt::AudioClip>(clip));
  });
}

}  // namespace story
