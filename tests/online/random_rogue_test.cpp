// A cheating player among three honest ones, as a guest or as their host. He sends messages at random
// (kit::RandomMessages) while they fall, trade, travel, save and come back. Once he has gone, the three must have all
// that is theirs, and must be able to play on: on this evening, on the next one, and after an undo.
//
//   EVENINGS=40 SEED=1 build/release/test_online --gtest_filter='RandomRogue.Long*Guest*'     and Long*Host*
//
// An evening ends with its first loss. SHORTEN=1 also finds the few messages that this loss takes, in some minutes;
// DEEDS=10 makes the evenings shorter.

#include <fmt/ranges.h>
#include <sys/wait.h>
#include <unistd.h>

#include <ctime>
#include <fstream>

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "game/location/markers.h"
#include "kit/books.h"
#include "kit/random_messages.h"
#include "online_test.h"
#include "shell/on_ui_type.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"

namespace online_test {
namespace {

using gameitem::GameItemManager;
using Bag = gameitem::Hero::BackpackType;

constexpr std::array kNames{"Ann", "Bob", "Cy"};

// Things that one of the three has, and nobody else ever gets. A hero who falls drops those that he has found today.
enum class From { Home, Chest, Today };
constexpr struct Belongings {
  From from;
  int amount;
  std::array<std::string_view, 3> items;  // Ann's, Bob's and Cy's
} kTheirs[] = {
    {From::Home, 1, {"weapon_axe", "weapon_sword", "weapon_thornblade"}},
    {From::Home, 9, {"item_gold", "item_silver", "item_shell"}},
    {From::Chest, 3, {"item_plume", "item_cloth", "item_leather"}},
    {From::Today, 1, {"hat_helmet", "hat_horned", "shield_02"}},
    {From::Today, 9, {"item_crystal_blue", "item_crystal_red", "item_crystal_green"}},
};
constexpr std::string_view kOfTheStory = "item_quest_handle";  // lies there, and is the party's once somebody has it

bool IsTheirs(std::string_view itemID) {
  return std::ranges::any_of(kTheirs, [&](auto& row) { return std::ranges::count(row.items, itemID) > 0; });
}

// Nobody can reach what is "far". The wolf there is out of the range of lightning, which passes walls.
constexpr std::string_view kEveningsPlace = R"("rows": ["#####################",
                                                       "#.c..l..s.#f#######w#",
                                                       "#.........#b#######,#",
                                                       "#.........#g#######,#",
                                                       "#....@....###########",
                                                       "#...........#########",
                                                       "#...........#########",
                                                       "#..o.....k..#########",
                                                       "#...........#########",
                                                       "#......e....#########",
                                                       "#####################"],
    "legend": {"c": {"id": "chest", "item": "inter_chest"}, "l": {"id": "lever", "item": "inter_lever"},
               "s": {"id": "npc_smith", "item": "inter_villager"}, "o": {"id": "box", "item": "inter_box"},
               "k": {"id": "stall", "item": "inter_stall_smith"},
               "e": {"id": "exit", "item": "inter_exit", "location": "level_cave", "rotation": [0, 180, 0]},
               "f": {"id": "far_lever", "item": "inter_lever"}, "b": {"id": "far_box", "item": "inter_box"},
               "g": {"id": "far_chest", "item": "inter_chest"},
               "w": {"id": "far_wolf", "item": "enemy_wolf", "ground": "grass"}})";

constexpr std::string_view kEveningsStory = R"(
secret:
  wait used far_lever
  open level_woods
toll:
  talk npc_smith !
    ask: An apple, and I'll say something wise.
      answer: Here you are.
        pay item_apple 1
      leave: Never.
  goto toll
)";

// A hero, and all that he carries or wears and that has an id of its own.
std::vector<gameitem::GameItemInstance*> WithHisThings(gameitem::Hero& hero) {
  std::vector<gameitem::GameItemInstance*> all{&hero};
  auto add = [&](gameitem::GameItem* item) {
    if (auto* own = dynamic_cast<gameitem::GameItemInstance*>(item)) all.push_back(own);
  };
  add(hero.weapon().get()), add(hero.hat().get()), add(hero.shield().get());
  for (auto& slot : hero.backpack().slots()) add(slot.item().get());
  return all;
}

double MillisecondsSince(std::clock_t start) {  // of the processor
  return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
}

int Setting(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

}  // namespace

class RandomRogue : public OnlineTest {
 protected:
  // --- The cheating player

  void OnFrame() {
    ++m_frames;
    const int first = std::exchange(m_next, m_next + 3);
    if (!m_honest[0]->Do([] { return App::coop() && App::game(); }) || !IsIn()) return;
    if (first % 30 == 0) LookAround();
    for (int number = first; number < m_next; ++number)
      if (!m_choice || m_choice->contains(number)) Act(number);
  }

  // As a guest he is only a connection, with no game behind it: he enters, greets and gets ready as a game would.
  bool IsIn() {
    if (m_isHost) return m_rogue->Do([] { return App::server().inGame(); });
    const Stranger line{*m_rogue};
    line.Heard();
    const int actorID = m_messages.actorID = line.ActorID();
    const auto* known = App::coop()->GetPlayer(m_messages.heroID);
    const bool isKnown = actorID && known && known->playerID == actorID;
    if (m_frames % 40 == 0) {
      if (!actorID) line.Enter();
      else if (!isKnown) Greet(line);
      else if (!known->ready) line.Say(CoopEvents::ReadyToPlay, actorID);
    }
    if (isKnown && !known->hero->alive() && m_frames % 300 == 0) line.Leave();
    if (const rt::net::View* view = ViewOf(m_messages.heroID); view && m_frames % 3 == 0)
      Raise(m_rogue->Do([&] { return kit::RandomMessages::Pose(view->id(), m_messages.places[0]); }));
    return isKnown;
  }
  void Greet(const Stranger& line) {
    const auto hero = m_nextHero ? std::exchange(m_nextHero, nullptr) : NewHero(true);
    m_messages.heroID = hero->instanceID();
    line.Say(CoopEvents::Connect, vald::ToJSON(*hero));
  }
  // Half of the ids of a dishonest one and of his things are somebody else's.
  std::shared_ptr<gameitem::Hero> NewHero(bool isHonest) {
    auto hero = vald::FromJSON<gameitem::Hero>(m_poorHero);
    for (gameitem::GameItemInstance* own : WithHisThings(*hero)) {
      const std::string id = isHonest || m_messages.Dice(2) ? "" : m_messages.AnyWord(m_messages.ids);
      own->ReplaseInstanceID(game::UniqueIDGenerator::IsID(id) ? id : game::UniqueIDGenerator::GenerateID());
    }
    return hero;
  }

  void Act(int number) {
    m_messages.Begin(-number);
    if (!m_isHost && m_messages.Dice(500) == 0) {
      m_nextHero = NewHero(false);
      std::string ids;
      for (auto* own : WithHisThings(*m_nextHero)) ids += " " + m_messages.WithNames(own->instanceID());
      Note(number, "leaves, and comes back as" + ids);
      Stranger{*m_rogue}.Leave();
    } else if (const auto message = m_honest[0]->Do([&] { return m_messages.Next(number); }); message.code) {
      Note(number, message.meaning.substr(0, 300));
      Raise(message);
    }
  }
  void Raise(const kit::RandomMessages::Message& message) {
    m_rogue->Do(
        [&] { App::server().relay().RaiseEvent(std::uint8_t(message.code), message.bytes, rt::net::Group::Others); });
  }

  // Finds the ids and places that his messages are about, and goes to one of these.
  void LookAround() {
    std::vector<kit::RandomMessages::Word>& ids = m_messages.ids;
    std::vector<rt::Vec3>& places = m_messages.places;
    m_messages.Begin(-m_next);
    places = {m_messages.Any(places)};
    ids = {{"nothing", ""}, {"himself", m_messages.heroID}};
    for (std::size_t i = 0; i < m_honest.size(); ++i)
      m_honest[i]->Do([&] {
        if (!App::game() || !App::game()->firstHero()) return;
        for (auto* own : WithHisThings(*App::game()->firstHero()))
          m_theirIDs[fmt::format("{}'s {}", kNames[i], own->itemID())] = own->instanceID();
        if (m_honest[i]->isPlaying()) places.push_back(m_honest[i]->position());
      });
    for (auto& [name, id] : m_theirIDs) ids.push_back({name, id});  // also of who isn't there
    if (m_honest[0]->isPlaying()) m_honest[0]->Do([&] { m_messages.LookAround(); });
  }

  // --- What the honest players do

  void GiveHisOwn(std::size_t owner, From from) {
    m_honest[owner]->Do([&] {
      for (const Belongings& row : kTheirs)
        if (row.from == from)
          m_honest[owner]->hero().PutToBackpack(from == From::Chest ? Bag::CampChest : Bag::Backpack,
                                                GameItemManager::CreateGameItem(row.items[owner]), row.amount);
    });
  }
  void UntilHere(Player& player) {
    player.Until(
        "the player to be in the game", [&] { return player.isPlaying() && player.hero().alive(); }, 30);
  }
  void GoHome(Player& player) {
    player.Do([] { App::SaveGame(), App::LoadMainMenu(); });
    player.Until("the main menu", [&] { return player.Sees("_Single/New"); });
  }
  void ComeBack(Player& player) { Rejoin(player), UntilHere(player); }
  void Fall(Player& player) {
    player.Do([&] { TQEvents::SendA2A_Die(player.heroID(), game::DamageType::Hit); });
    Wait(1);
    UntilHere(player);
    Gather(player);
  }
  void Gather(Player& player) {  // whatever belongs to one of the three
    ThrowAwayLitter(player);
    player.PickUpAll(30, IsTheirs);
    ThrowAwayLitter(player);  // from the way there
  }
  void ThrowAwayLitter(Player& player) {
    player.Do([&] {
      std::vector<std::pair<std::string, int>> litter;
      for (auto& slot : player.hero().backpack().slots())
        if (!slot.empty() && !IsTheirs(slot.item()->itemID()) && slot.item()->itemID() != "item_sc")
          litter.emplace_back(slot.item()->instanceID(), slot.amount());
      for (auto& [id, amount] : litter) player.hero().TakeFromBackpack(Bag::Backpack, id, amount);
    });
  }
  void LayDown(Player& player, std::size_t first) {  // something of theirs, for anybody
    player.Do([&] {
      const auto& slots = player.hero().backpack().slots();
      for (std::size_t i = first; i < first + slots.size(); ++i) {
        const auto& slot = slots[i % slots.size()];
        if (slot.empty() || !IsTheirs(slot.item()->itemID())) continue;
        m_laidDown.insert(slot.item()->itemID());
        return TQEvents::SendS2S_DropFromBackpack(player.heroID(),
                                                  {.type = Bag::Backpack, .slot = int(i % slots.size())});
      }
    });
    Wait(1);
  }
  void ChangeClothes(Player& player) {  // takes off his hat, then puts on each thing in place of the one before
    player.Do([&] {
      if (auto hat = player.hero().hat()) TQEvents::SendS2S_UnequipItem(player.heroID(), hat->instanceID());
    });
    Wait(0.5f);
    player.Do([&] {
      for (auto* own : WithHisThings(player.hero())) TQEvents::SendS2S_EquipItem(player.heroID(), own->instanceID());
    });
    Wait(0.5f);
  }
  void Travel(std::string_view goal) {
    Player& leader = m_isHost && !m_rogue->Do(&App::isInMainMenu) ? *m_rogue : *m_honest[0];
    leader.Do([&] { App::LoadLevel(std::string(goal)); });
    for (Player* player : m_honest)
      player->Until(
          "the player to arrive",
          [&] { return App::isInMainMenu() || (player->isPlaying() && player->locationID() == goal); }, 90);
  }
  void Deed(std::mt19937& chance) {
    for (Player* player : m_honest)
      std::erase_if(m_laidDown, [&](const std::string& item) { return player->isPlaying() && player->Has(item) > 0; });
    const std::size_t who = chance() % m_honest.size();
    Player &player = *m_honest[who], &friendly = *m_honest[(who + 1) % m_honest.size()];
    try {
      if (player.Do(&App::isInMainMenu)) Rejoin(player);  // somebody has kept him out
      UntilHere(player);
    } catch (const std::exception&) {  // a dishonest host lets nobody get up
      if (m_isHost) GoHome(player);
      throw;
    }
    switch (chance() % 12) {
      case 0: Travel(kCave), Travel(kPlace); break;
      case 1: player.Do([] { App::isMaster() ? App::SaveGame() : App::SaveCoop(); }); break;
      case 2: player.Use("lever"); break;
      case 3: player.Talk("npc_smith"); break;
      case 4: ChangeClothes(player); break;
      case 5:
      case 6:
        if (m_isHost || who > 0) GoHome(player), ComeBack(player);
        break;
      case 7:
      case 8:
        if (!m_isHost) LayDown(player, chance()), Gather(friendly);
        break;
      default: Fall(player);
    }
  }

  // --- What they find in the end

  void Note(int number, std::string text) {  // a message of the cheating player's, or with 0 the evening's loss
    std::ranges::replace(text, '\n', ' ');
    m_report << number << " " << text.substr(0, 600) << std::endl;
  }
  // Ends the evening with the first loss, or when it is clear that it hasn't the one that is looked for.
  void Check(const std::string& what, const std::string& trouble) {
    if (!trouble.empty()) Note(0, what + ": " + trouble);
    if (!trouble.empty() || what == m_soughtLoss) _exit(0);
  }
  void Expect(const std::string& what, int atLeast, int found) {
    Check(what, found < atLeast ? fmt::format("{} instead of {}", found, atLeast) : "");
  }
  void Try(const std::string& what, const std::function<void()>& deed) {
    std::string trouble;
    try {
      deed();
    } catch (const std::exception& error) {
      trouble = error.what();
    }
    Check(what, trouble);
  }
  void TryAll(const std::string& when) {
    Player &ann = *m_honest[0], &bob = *m_honest[1], &cy = *m_honest[2];
    Try("they can end their talk " + when, [&] {
      auto hear = [](Player* player) { return player->Do([] { return App::onUI() == OnUIType::OnDialog; }); };
      for (int presses = 0; std::ranges::any_of(m_honest, hear); ++presses) {
        if (presses == 100) ann.GiveUp("the end of the talk");
        for (Player* player : m_honest) player->Tap(ControlType::Action);  // only who talks can answer
        Wait(0.5f);
      }
    });
    // The walls that he has built stand for five minutes more.
    for (auto* object : App::game()->location()->GetAllLocationObjects())
      if (object->gameItem() && object->gameItem()->isDefense())
        TQEvents::SendA2A_Die(object->loid(), game::DamageType::Hit);
    for (std::size_t i = 0; i < m_honest.size(); ++i)
      Try(fmt::format("{} gets up and finds his things {}", kNames[i], when), [&] { Fall(*m_honest[i]); });
    Try("Bob can buy something " + when, [&] {
      Give(bob, "item_sc", 100);
      bob.Use("stall");
      for (const char* button : {"item_metal/Buy", "Confirm"}) bob.Press(button), Frames(3);
      if (!bob.Has("item_metal")) bob.GiveUp("the metal");
      bob.Tap(ControlType::Cancel);
    });
    Try("Ann can fell a wolf " + when, [&] {
      const std::string wolf = ann.Do([&] { return Add("enemy_wolf", ann.PlaceOf("exit")); });
      Wait(1);
      ann.Attack(wolf);
    });
    Try("all can leave by the exit " + when, [&] {
      for (Player* player : m_honest) UntilHere(*player);
      bob.Follow(ann), cy.Follow(ann);
      ann.GoThrough("exit");
      for (Player* player : m_honest) player->Rest();
      Travel(kPlace);
    });
    for (Player* player : m_honest) Try("all gather the rest " + when, [&] { Gather(*player); });
    ExpectTheUsual(when, Measure());
  }
  void CountTheirs(const std::string& when, bool alsoOfToday) {
    kit::Goods found;
    for (Player* player : m_honest)
      player->Do([&] {
        const auto hero = App::LoadHeroFromSave(0);
        found["levels"] += hero->level();
        for (auto& [item, amount] : kit::GoodsOf(*hero)) found[item] += amount;
      });
    Expect("levels " + when, m_levels, found["levels"]);
    for (const Belongings& row : kTheirs)
      for (std::string_view item : row.items)
        if (row.from != From::Today || alsoOfToday)
          Expect(fmt::format("{} {}", item, when), row.amount, found[std::string(item)]);
  }
  void LookAtTheStory() {
    Player& ann = *m_honest[0];
    if (!m_isHost) Expect("the story's handle", 1, ann.Do([&] { return kit::GoodsOf({&ann}).contains(kOfTheStory); }));
    Expect("the story's secret", 1, ann.Do([] { return !App::game()->gameVariables()->IsLevelOpen("level_woods"); }));
    Expect("what is out of reach", 1, OutOfReach(ann) == m_outOfReach);
  }
  static std::set<std::string> OutOfReach(Player& player) {  // what a save keeps of the things there
    std::set<std::string> found;
    for (const auto& [line, place] : player.Do([&] { return kit::StoredState({&player}); }))
      if (line.find("far_") != line.npos) found.insert(line);
    return found;
  }

  using Costs = std::map<std::string, double>;  // of all games together
  static constexpr const char* kWork = "ms of the processor for a frame";
  Costs Measure() {
    constexpr int kFrames = 60;
    const std::clock_t start = std::clock();
    Frames(kFrames);
    Costs costs{{kWork, MillisecondsSince(start) / kFrames}, {"MB of memory", kit::MemoryInMB()}};
    for (Player* player : m_honest) costs["kB of saves"] += player->machine().SavesInKB();
    return costs;
  }
  void ExpectTheUsual(const std::string& when, const Costs& costs) {
    for (auto& [what, now] : costs) {
      const bool isUsual = now <= 3 * m_usual[what] + (what == kWork ? 10 : 300);
      Check(fmt::format("{} {}", what, when), isUsual ? "" : fmt::format("{:.1f}, usually {:.1f}", now, m_usual[what]));
    }
  }

  // --- The evening

  void Meet() {
    Cave();
    const std::string place = Place(kEveningsPlace, kEveningsStory);
    if (m_isHost) m_rogue = PlayOnline(place, 1)[0];
    for (std::size_t i = 0; i < kNames.size(); ++i) {
      Player& player = *m_honest.emplace_back(&Launch());
      player.fightsOnTheWay = false;
      player.Do([&] { App::StartSingle(0, game::GameDifficulty::Normal, {}, place); });
      UntilHere(player);
      m_poorHero = player.Do([&] { return vald::ToJSON(player.hero()); });
      m_outOfReach = OutOfReach(player);
      GiveHisOwn(i, From::Home), GiveHisOwn(i, From::Chest);
      player.Do([&] { player.hero().AddExperience(1000); });
      m_levels += player.hero().level();
      GoHome(player);
      ComeBack(player);
      if (!m_isHost) GiveHisOwn(i, From::Today);
    }
    App::game()->DropGameItem(GameItemManager::CreateGameItem(kOfTheStory), 1,
                              game::Position(m_honest[0]->PlaceOf("box") + rt::Vec3{6, 0, 0}),
                              TQEvents::DropItemParams::DropType::Other);

    m_messages.places = {m_honest[0]->position()};
    m_messages.sparesItem = IsTheirs;
    m_messages.spares = [this](const game::IEvent& e) {  // anybody may take what was laid down for anybody
      if (e.eventType() != TQEventType::A2M_PickItem || !App::game()->onLocation()) return false;
      auto* drop = App::game()->location()->GetBehavior<location::Drop>(e.data().text());
      return drop && drop->dropItem && m_laidDown.contains(drop->dropItem->itemID());
    };
    if (m_isHost) {
      m_messages.isMaster = true;
      m_messages.heroID = m_rogue->heroID();
      m_messages.actorID = ActorOf(*m_rogue);
    } else {
      auto hero = vald::FromJSON<gameitem::Hero>(m_poorHero);
      for (const char* item : {"hat_hood", "weapon_club"})
        hero->PutToBackpack(Bag::Backpack, GameItemManager::CreateGameItem(item), 1);
      m_poorHero = vald::ToJSON(*hero);
      m_rogue = &Come().player;
      Until("the cheating player to join", [&] { return ++m_frames, IsIn(); });
    }
    m_usual = Measure();
    TakeErrors();  // a line without a game understands little
  }

  bool HasMore(int end) const {  // whether a chosen message is still to come, before this number
    const auto next = m_choice->lower_bound(m_next);
    return next != m_choice->end() && *next < end;
  }
  void Play() {
    afterFrame = [&] { OnFrame(); };
    const std::clock_t start = std::clock();
    for (int deed = 1; deed <= m_deeds; ++deed) {
      // Begins at a round number, so that a message still comes with the same deed if others are left out.
      constexpr int kMostOfADeed = 100'000;
      m_next = deed * kMostOfADeed;
      if (m_choice && !HasMore(INT_MAX)) break;
      std::mt19937 chance(seed * 1000 + std::uint32_t(deed));
      try {
        Deed(chance);
      } catch (const std::exception&) {  // he was disturbed, and does something else
      }
      while (m_choice && HasMore((deed + 1) * kMostOfADeed)) Frames();
    }
    ExpectTheUsual("with him", {{kWork, MillisecondsSince(start) / m_frames}});
    if (m_isHost)
      for (std::size_t i = 0; i < m_honest.size(); ++i)
        Try(fmt::format("{} can leave", kNames[i]), [&] { m_honest[i]->LeaveGame(); });
    afterFrame = {};  // he has gone for good
    m_rogue->Do([&] { m_isHost ? App::LoadMainMenu() : App::server().relay().LeaveRoom(); });
    Wait(3);

    auto allGoHome = [&] {
      for (std::size_t i = m_honest.size(); i-- > 0;) GoHome(*m_honest[i]);  // the host is the last
    };
    if (!m_isHost) {
      TryAll("afterwards");
      Try("they can save and go home", allGoHome);
    }
    CountTheirs("at home", !m_isHost);
    // Things that the cheating player has left behind may be a trap.
    Try("they can meet again", [&] {
      for (Player* player : m_honest) Restart(player->machine()), ComeBack(*player);
      if (m_honest[0]->locationID() != kPlace) Travel(kPlace);
    });
    LookAtTheStory();
    TryAll("on the next evening");
    Try("they can go home again", allGoHome);
    CountTheirs("in the end", !m_isHost);
    for (Player* player : m_honest)
      player->Do([] {
        if (const auto copies = App::GetSlotBackups(0); !copies.empty()) App::RestoreSlot(0, copies.back());
      });
    CountTheirs("after an undo", false);
    for (const std::string& line : log.errors())
      if (line.find("> App\n") != line.npos) Check("no frame breaks off", line);
  }

  // --- Many evenings

  using Choice = std::optional<std::set<int>>;  // of the cheating player's messages, by number; none: all
  struct Evening {
    std::string loss;  // "what: details"; empty: none
    std::map<int, std::string> sent;
  };
  // Plays each in a copy of the process: so all begin alike, and a crash ends only one. They run at the same time.
  std::vector<Evening> PlayEach(const std::vector<Choice>& choices) {
    struct Copy {
      kit::TemporaryFolder folder;
      pid_t process = 0;
    };
    std::fflush(nullptr);
    std::list<Copy> copies;
    for (const Choice& choice : choices) {
      Copy& copy = copies.emplace_back();
      copy.process = fork();
      if (copy.process == 0) PlayAlone(choice, copy.folder.path());
    }
    std::vector<Evening> evenings;
    for (Copy& copy : copies) {
      Evening& evening = evenings.emplace_back();
      int status = 0, number = 0;
      waitpid(copy.process, &status, 0);
      std::ifstream in(copy.folder.path() + "/report");
      for (std::string text; in >> number && std::getline(in, text);)
        (number ? evening.sent[number] : evening.loss) = text;
      if (status) evening.loss = fmt::format("the game goes on: it ends with the signal {}", WTERMSIG(status));
    }
    return evenings;
  }
  [[noreturn]] void PlayAlone(const Choice& choice, const std::string& folder) {
    alarm(1200);                                            // seconds, for an evening without end
    setenv("TEST_TMPDIR", (folder + "/").c_str(), 1);       // so the parent removes the saves
    if (!std::freopen("/dev/null", "w", stdout)) _exit(1);  // the failures of a disturbed player are no losses
    m_report.open(folder + "/report");
    m_choice = choice;
    m_messages.seed = seed;
    m_rogue->machine().MoveToACopy();
    for (std::size_t i = 0; i < m_honest.size(); ++i) {
      m_honest[i]->machine().MoveToACopy();
      m_honest[i]->machine().drawsFailures = false;  // he is often disturbed
      m_honest[i]->Do([&] { rt::SeedRandom(seed * 10 + std::uint32_t(i)); });
    }
    Try("the evening goes on", [&] { Play(); });
    _exit(0);
  }

  // Finds the messages that a loss takes, from the last to the first. The last may only keep the evening going, since
  // an evening with chosen messages ends soon after them.
  std::set<int> Shorten(const Evening& found) {
    constexpr std::size_t kAtOnce = 4;
    auto what = [](const Evening& evening) { return evening.loss.substr(0, evening.loss.find(": ")); };
    m_soughtLoss = what(found);
    std::set<int> needed;
    std::vector<int> earlier;  // those that may be needed, too
    for (auto& [number, text] : found.sent) earlier.push_back(number);
    for (;;) {
      std::size_t least = 0, most = earlier.size();  // how many of the earlier ones it takes, from the first on
      while (least < most) {
        const std::size_t step = (most - least + kAtOnce - 1) / kAtOnce;
        std::vector<Choice> choices;
        for (std::size_t count = least; count < most; count += step)
          choices.emplace_back(needed)->insert(earlier.begin(), earlier.begin() + std::ptrdiff_t(count));
        const std::vector<Evening> evenings = PlayEach(choices);
        const auto shortest = std::size_t(std::ranges::find(evenings, m_soughtLoss, what) - evenings.begin());
        if (shortest < evenings.size()) most = least + shortest * step;
        if (shortest > 0) least += (shortest - 1) * step + 1;
      }
      if (most == 0) return needed;
      needed.insert(earlier[most - 1]);
      earlier.resize(most - 1);
    }
  }

  void PlayEvenings(bool asHost, int evenings, int deeds) {
    m_isHost = asHost;
    m_deeds = Setting("DEEDS", deeds);
    Meet();
    const int first = Setting("SEED", 1);
    for (seed = std::uint32_t(first); seed < std::uint32_t(first + evenings); ++seed) {
      const Evening evening = PlayEach({Choice()})[0];
      EXPECT_FALSE(evening.sent.empty()) << "SEED=" << seed << ": he never got in";
      fmt::print("seed {}: {} messages {}\n", seed, evening.sent.size(), evening.loss);
      if (evening.loss.empty()) continue;
      ADD_FAILURE() << "SEED=" << seed << " " << evening.loss;
      if (Setting("SHORTEN", 0))
        for (int number : Shorten(evening)) fmt::print("{}{}\n", number, evening.sent.at(number));
    }
  }

  bool m_isHost = false;
  int m_deeds = 0;  // of the honest players, on an evening
  Choice m_choice;
  std::string m_soughtLoss;  // what it is that he loses; empty: anything
  std::ofstream m_report;

  Party m_honest;
  int m_levels = 0;                  // of their heroes, together
  std::set<std::string> m_laidDown;  // item ids, by one of them for anybody
  std::set<std::string> m_outOfReach;
  Costs m_usual;

  Player* m_rogue = nullptr;
  kit::RandomMessages m_messages;
  int m_next = 1;                                 // number of his next message
  int m_frames = 0;                               // since he came
  std::string m_poorHero;                         // as a record
  std::shared_ptr<gameitem::Hero> m_nextHero;     // with whom he comes back
  std::map<std::string, std::string> m_theirIDs;  // by name: what the honest players have had
};

TEST_F(RandomRogue, RandomMessagesFromGuestHarmNobody) {
  PlayEvenings(false, 1, 10);
}

TEST_F(RandomRogue, RandomMessagesFromHostHarmNobody) {
  PlayEvenings(true, 1, 10);
}

TEST_F(RandomRogue, LongRunOfRandomGuestMessagesHarmsNobody) {
  PlayEvenings(false, Setting("EVENINGS", 3), 30);
}

TEST_F(RandomRogue, LongRunOfRandomHostMessagesHarmsNobody) {
  PlayEvenings(true, Setting("EVENINGS", 3), 10);
}

}  // namespace online_test
