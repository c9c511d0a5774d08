// A cheating player among three honest ones. He sends messages at random (kit::RandomMessages) while the others fall,
// trade, travel, save and come back: as a guest, who also leaves and comes back as somebody else, or as their host. The
// same evening with one who only stands there shows what is normal. Whatever the honest players lack afterwards, in
// this game and in the next, they have lost to him.
//
//   EVENINGS=40 SEED=1 build/release/test_online --gtest_filter='RandomRogue.LongAsAGuest'     and LongAsAHost
//
//   DEEDS=20           of the honest players on an evening; each takes some seconds of the game
//   SHORTEN=1 SEED=7   finds the few messages that suffice for the first loss; takes some minutes
//   TAPE=file SEED=7   writes all messages there

#include <fmt/ranges.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <ctime>
#include <filesystem>
#include <fstream>

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "game/location/markers.h"
#include "game/location/targets.h"
#include "kit/random_messages.h"
#include "online_test.h"
#include "runtime/core/clock.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_copies.h"

namespace online_test {
namespace {

using gameitem::GameItemManager;
using Bag = gameitem::Hero::BackpackType;
using Things = std::vector<std::pair<std::string_view, int>>;

constexpr std::string_view kRoom = "room";
constexpr std::array kNames{"Ann", "Bob", "Cy"};

// What each of the three has, and nobody else ever gets: brought from home, and found on this evening. Whoever falls
// drops only what he has found.
const struct {
  Things brought, found;
} kTheirs[] = {{{{"weapon_axe", 1}, {"item_gold", 9}}, {{"hat_helmet", 1}, {"item_crystal_blue", 9}}},
               {{{"weapon_sword", 1}, {"item_silver", 9}}, {{"hat_horned", 1}, {"item_crystal_red", 9}}},
               {{{"weapon_thornblade", 1}, {"item_shell", 9}}, {{"shield_02", 1}, {"item_crystal_green", 9}}}};
constexpr std::string_view kStored = "item_plume";             // each has three in his chest
constexpr std::string_view kOfTheStory = "item_quest_handle";  // lies there, and is the party's once somebody has it

bool IsTheirs(std::string_view itemID) {
  auto has = [&](const Things& things) { return std::ranges::count(things, itemID, &Things::value_type::first) > 0; };
  return itemID == kStored ||
         std::ranges::any_of(kTheirs, [&](auto& theirs) { return has(theirs.brought) || has(theirs.found); });
}

// The wolf is out of the range of lightning, which passes walls.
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
  set toll = paid
)";

std::vector<std::string> IDsOf(const gameitem::Hero& hero) {  // his own, and those of what he wears
  std::vector<std::string> ids{hero.instanceID()};
  for (const gameitem::GameItemInstance* worn : std::initializer_list<const gameitem::GameItemInstance*>{
           hero.weapon().get(), hero.hat().get(), hero.shield().get()})
    if (worn) ids.push_back(worn->instanceID());
  return ids;
}

// What was found when an evening was over. More of it is better, but for what begins with "costs" or "trouble".
using Facts = std::map<std::string, double>;

std::string HarmOf(const Facts& usual, const Facts& now) {
  std::string harm;
  Facts all = usual;
  all.insert(now.begin(), now.end());
  auto in = [](const Facts& facts, const std::string& fact) { return facts.contains(fact) ? facts.at(fact) : 0; };
  for (auto& [fact, value] : all) {
    const double before = in(usual, fact), after = in(now, fact);
    const bool isHarm = fact.starts_with("costs")     ? after > 3 * before + 3
                        : fact.starts_with("trouble") ? after > before
                                                      : after < before;
    if (isHarm) harm += fmt::format("  {}: {:g} instead of {:g}\n", fact, after, before);
  }
  return harm;
}

int Setting(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

}  // namespace

class RandomRogue : public OnlineTest {
 protected:
  struct Evening {
    Facts facts;
    std::map<int, std::string> sent;  // the cheating player's messages, by number
    std::string notes;                // why the honest ones have given something up
  };
  using Numbers = std::vector<int>;

  void PlayEvenings(bool asHost, int evenings);

 private:
  // --- The cheating player

  void OnFrame() {
    ++m_frame;
    if (!m_honest[0]->Do([] { return App::coop() && App::game(); }) || !IsIn()) return;
    if (m_frame % 10 == 0) LookAround();
    if (!m_isHost && m_frame % 3 == 0)
      if (const rt::net::View* view = ViewOf(m_messages->heroID))
        Raise(m_rogue->Do([&] { return kit::RandomMessages::Pose(view->id(), m_messages->places[0]); }));
    for (int i = 0; i < 3; ++i)
      if (const int number = m_frame * 3 + i; !m_chosen || std::ranges::binary_search(*m_chosen, number)) Act(number);
  }

  void Raise(const kit::RandomMessages::Message& message) {
    m_rogue->Do(
        [&] { App::server().relay().RaiseEvent(std::uint8_t(message.code), message.bytes, rt::net::Group::Others); });
  }
  void Say(CoopEvents code, const rt::Value& value) {
    ByteStreamBuffer out(NetServer::kLongestEvent);
    out.WriteByte(std::uint8_t(code)), out.WriteObject(value);
    Raise({1, out.CloneData(), {}});
  }

  // As a guest he is only a connection, without a game behind it: enters, greets and gets ready, as a game would.
  bool IsIn() {
    if (m_isHost) return m_rogue->Do([] { return App::server().inGame(); });
    std::string& heroID = m_messages->heroID;
    const int actorID = m_rogue->Do([] {
      while (App::server().PopEvent()) {
      }
      return App::server().relay().room() ? App::server().relay().player().actorID : 0;
    });
    if (actorID == 0) {
      if (m_frame % 10 == 0) m_rogue->Do([] { App::server().relay().JoinRoom(std::string(kRoom)); });
      return false;
    }
    const auto* known = heroID.empty() ? nullptr : App::coop()->GetPlayer(heroID);
    if (!known || known->playerID != actorID) {
      if (m_frame % 40 != 0) return false;
      const auto hero = m_next ? std::exchange(m_next, nullptr) : NewHero(true);
      m_messages->actorID = actorID;
      heroID = hero->instanceID();
      m_lived = m_frame;
      Say(CoopEvents::Connect, vald::ToJSON(*hero));
      return false;
    }
    if (!known->ready && m_frame % 20 == 0) Say(CoopEvents::ReadyToPlay, actorID);
    if (known->hero->alive()) m_lived = m_frame;
    if (m_frame > m_lived + 150) Leave();
    return true;
  }
  void Leave() {
    m_rogue->Do([] { App::server().relay().LeaveRoom(); });
    m_messages->heroID.clear();
  }

  // Half of the ids of a dishonest one, and of what he wears and carries, are somebody else's.
  std::shared_ptr<gameitem::Hero> NewHero(bool isHonest) {
    auto hero = vald::FromJSON<gameitem::Hero>(m_hero);
    auto rename = [&](gameitem::GameItem* item) {
      auto* own = dynamic_cast<gameitem::GameItemInstance*>(item);
      std::string id = isHonest || m_messages->Dice(2) ? "" : m_messages->AnyWord(m_messages->ids);
      if (!game::UniqueIDGenerator::IsID(id)) id = m_rogue->Do([] { return game::UniqueIDGenerator::GenerateID(); });
      if (own) own->ReplaseInstanceID(id);
    };
    rename(hero.get()), rename(hero->weapon().get()), rename(hero->hat().get()), rename(hero->shield().get());
    for (auto& slot : hero->backpack().slots()) rename(slot.item().get());
    return hero;
  }

  void Act(int number) {
    kit::RandomMessages::Message message;
    m_messages->Begin(-number);
    if (const int deed = m_messages->Dice(1000); deed < 50) {
      m_messages->places[0] = m_messages->Any(m_messages->places);
      return;
    } else if (deed < 52 && !m_isHost) {
      m_next = NewHero(false);
      message.meaning =
          m_messages->WithNames(fmt::format("leaves, and comes back as {}", fmt::join(IDsOf(*m_next), " ")));
      Leave();
    } else {
      message = m_honest[0]->Do([&] { return m_messages->Next(number); });
      if (message.code == 0) return;
      Raise(message);
    }
    m_evening.sent[number] = fmt::format("at {:.1f} s: {}", double(m_frame) * kFrame, message.meaning.substr(0, 300));
  }

  void LookAround() {
    std::vector<kit::RandomMessages::Word>& ids = m_messages->ids;
    std::vector<rt::Vec3>& places = m_messages->places;
    ids = {{"nothing", ""}, {"himself", m_messages->heroID}};
    places.resize(1);
    for (std::size_t i = 0; i < m_honest.size(); ++i)
      m_honest[i]->Do([&] {
        if (!App::game() || !App::game()->firstHero()) return;
        const gameitem::Hero& hero = *App::game()->firstHero();
        int worn = 0;
        for (auto& id : IDsOf(hero)) m_theirIDs[fmt::format("{} {}", kNames[i], worn++)] = id;
        for (auto& slot : hero.backpack().slots())
          if (!slot.empty() && slot.item()->instance())
            m_theirIDs[fmt::format("{}'s {}", kNames[i], slot.item()->itemID())] = slot.item()->instanceID();
        if (m_honest[i]->playing()) places.push_back(m_honest[i]->position());
      });
    for (auto& [name, id] : m_theirIDs) ids.push_back({name, id});  // also of who isn't there
    if (!m_honest[0]->playing()) return;
    std::map<std::string, int> count;
    for (auto* object : m_honest[0]->Do([] { return App::game()->location()->GetAllLocationObjects(); })) {
      auto* drop = object->behaviorAs<location::Drop>();
      const gameitem::GameItem& item = drop && drop->dropItem ? *drop->dropItem : *object->gameItem();
      const bool isNew = game::UniqueIDGenerator::IsID(object->loid());
      const int number = isNew ? count[IsTheirs(item.itemID()) ? item.itemID() : "litter"]++ : 0;
      if (number > 5) continue;  // his own litter would crowd out the rest
      const std::string name = isNew ? fmt::format("{} {}", item.itemID(), number) : object->loid();
      ids.push_back({name, object->loid()});
      if (drop && item.instance()) ids.push_back({name + " inside its drop", item.instanceID()});
      if (number < 2) places.push_back(object->transform().position.asVector());
    }
  }

  // --- What the honest players do

  void UntilHere(Player& player, float seconds = 90) {
    player.Until(
        "the game", [&] { return player.playing() && player.hero().alive(); }, seconds);
  }
  void GoHome(Player& player) {
    player.Do([] { App::SaveGame(), App::LoadMainMenu(); });
    player.Until("the main menu", [&] { return player.Sees("_Single/New"); });
  }
  void Fall(Player& player) {
    player.Do([&] { TQEvents::SendA2A_Die(player.heroID(), game::DamageType::Hit); });
    Wait(1);
    UntilHere(player);
    Gather(player);
  }
  // Throws away what others have pressed on him, and picks up whatever belongs to one of the three.
  void Gather(Player& player) {
    for (int tries = 0; tries < 12; ++tries) {
      const std::string next = player.Do([&] {
        gameitem::Hero& hero = player.hero();
        std::vector<std::pair<std::string, int>> litter;
        for (auto& slot : hero.backpack().slots())
          if (!slot.empty() && !IsTheirs(slot.item()->itemID()) && slot.item()->itemID() != "item_sc")
            litter.emplace_back(slot.item()->instanceID(), slot.amount());
        for (auto& [id, amount] : litter) hero.TakeFromBackpack(Bag::Backpack, id, amount);
        for (auto* object : App::game()->location()->GetAllLocationObjects())
          if (auto* drop = object->behaviorAs<location::Drop>();
              drop && drop->dropItem && IsTheirs(drop->dropItem->itemID()) && player.Alive(object->loid()) &&
              player.CanReach(player.PlaceOf(object->loid()), 0.8f))
            return object->loid();
        return std::string();
      });
      if (next.empty()) return;
      try {
        player.WalkTo(player.PlaceOf(next), 0.3f);
      } catch (const std::exception&) {  // it has gone, or he has fallen again
      }
      Frames(10);
    }
  }
  void LayDown(Player& player, Player& friendly, int thing) {
    player.Do([&] {
      int at = -1;
      for (int i = 0; i < player.hero().backpack().slotCount() && thing >= 0; ++i)
        if (auto* slot = player.hero().backpack().GetSlot(i); !slot->empty() && IsTheirs(slot->item()->itemID()))
          at = i, --thing;
      if (at < 0) return;
      m_laidDown.insert(player.hero().backpack().GetSlot(at)->item()->itemID());
      TQEvents::SendS2S_DropFromBackpack(player.heroID(), {.type = Bag::Backpack, .slot = at});
    });
    Wait(1);
    Gather(friendly);
  }
  void PutOn(Player& player) {  // each thing in place of the one before
    player.Do([&] {
      std::vector<std::string> own;
      for (auto& slot : player.hero().backpack().slots())
        if (!slot.empty() && slot.item()->instance()) own.push_back(slot.item()->instanceID());
      for (auto& id : own) TQEvents::SendS2S_EquipItem(player.heroID(), id);
    });
    Wait(0.5f);
  }
  void TakeOff(Player& player) {
    player.Do([&] {
      if (auto hat = player.hero().hat()) TQEvents::SendS2S_UnequipItem(player.heroID(), hat->instanceID());
    });
    Wait(0.5f);
  }
  void Travel(std::string_view goal) {
    Player& leader = m_rogue && m_rogue->playing() ? *m_rogue : *m_honest[0];
    leader.Do([&] { App::LoadLevel(std::string(goal)); });
    for (Player* player : m_honest)
      player->Until(
          "the arrival", [&] { return App::isInMainMenu() || (player->playing() && player->locationID() == goal); },
          90);
  }
  void Deed(std::mt19937& chance) {
    for (Player* player : m_honest)
      std::erase_if(m_laidDown, [&](const std::string& item) { return player->playing() && player->Has(item) > 0; });
    const std::size_t who = chance() % m_honest.size();
    const int what = int(chance() % 14), thing = int(chance() % 3);
    Player &player = *m_honest[who], &friendly = *m_honest[(who + 1) % m_honest.size()];
    if (player.Do(&App::isInMainMenu)) Rejoin(player);  // somebody has kept him out
    UntilHere(player);
    if (what < 4) Fall(player);
    else if (what < 6 && !m_isHost) LayDown(player, friendly, thing);
    else if (what < 7) PutOn(player);
    else if (what < 8) TakeOff(player);
    else if (what == 8) Travel(kCave), Travel(kPlace);
    else if (what == 9) player.Do([] { App::isMaster() ? App::SaveGame() : App::SaveCoop(); });
    else if (what == 10) player.Use("lever");
    else if (what == 11) player.Talk("npc_smith");
    else if (m_isHost || who > 0) GoHome(player), Rejoin(player), UntilHere(player);
  }

  // --- What they find in the end

  void Try(const std::string& what, const std::function<void()>& deed) {
    try {
      deed();
      m_evening.facts[what] = 1;
    } catch (const std::exception& error) {
      m_evening.facts[what] = 0;
      m_evening.notes += fmt::format("{}: {} ", what, std::string(error.what()).substr(0, 600));
    }
  }
  void TryAll(const std::string& when) {
    for (std::size_t i = 0; i < m_honest.size(); ++i)
      Try(fmt::format("{} {} gets up and finds his things", when, kNames[i]), [&] { Fall(*m_honest[i]); });
    Player &ann = *m_honest[0], &bob = *m_honest[1], &cy = *m_honest[2];
    Try(when + " Bob can buy something", [&] {
      Give(bob, "item_sc", 100);
      bob.Use("stall");
      for (const char* button : {"item_metal/Buy", "Confirm"}) bob.Press(button), Frames(3);
      if (!bob.Has("item_metal")) bob.GiveUp("the metal");
      bob.Tap(ControlType::Cancel);
    });
    Try(when + " Ann can fell a wolf", [&] {
      const std::string wolf = ann.Do([&] { return Add("enemy_wolf", ann.PlaceOf("exit")); });
      Wait(1);
      ann.Attack(wolf);
    });
    Try(when + " all can leave by the exit", [&] {
      for (Player* player : m_honest) UntilHere(*player);
      bob.Follow(ann), cy.Follow(ann);
      ann.Do([&] { ann.GoThrough("exit"); });
      for (Player* player : m_honest) player->Rest();
      Travel(kPlace);
    });
    for (Player* player : m_honest) Try(when + " all gather the rest", [&] { Gather(*player); });
  }
  void Count(const std::string& when, Player& player) {
    const auto hero = player.Do([] { return App::LoadHeroFromSave(0); });
    Facts& facts = m_evening.facts;
    auto count = [&](const gameitem::GameItem* item, int amount) {
      if (item && IsTheirs(item->itemID())) facts[fmt::format("{}: {}", when, item->itemID())] += amount;
    };
    for (Bag bag : {Bag::Backpack, Bag::CampChest})
      for (auto& slot : hero->GetBackpack(bag)->slots()) count(slot.item().get(), slot.amount());
    count(hero->weapon().get(), 1), count(hero->hat().get(), 1), count(hero->shield().get(), 1);
    facts[when + ": levels"] += hero->level();
  }
  void LookAtTheStory() {
    Player& ann = *m_honest[0];
    ann.Do([&] {
      const bool isThere = ann.Has(kOfTheStory) ||
                           std::ranges::any_of(App::game()->location()->GetAllLocationObjects(), [](auto* object) {
                             auto* drop = object->template behaviorAs<location::Drop>();
                             return drop && drop->dropItem && drop->dropItem->itemID() == kOfTheStory;
                           });
      if (!m_isHost) m_evening.facts["the story has its handle"] = isThere;
      for (const auto& [line, place] : kit::StoredState({&ann}))
        if (line.find("far_") != line.npos) m_evening.facts["out of reach: " + line] = 1;
      m_evening.facts["trouble: the story's secret is told"] = App::game()->gameVariables()->IsLevelOpen("level_woods");
    });
  }
  void Measure(const std::string& when) {
    constexpr int kFrames = 60;
    const std::clock_t start = std::clock();
    Frames(kFrames);
    Facts& facts = m_evening.facts;
    facts["costs: ms a frame " + when] = double(std::clock() - start) * 1000 / CLOCKS_PER_SEC / kFrames;
    double pages = 0, saves = 0;
    std::ifstream("/proc/self/statm") >> pages >> pages;
    facts["costs: memory in 100 MB " + when] = pages * 4096 / 1e8;
    for (Player* player : m_honest)
      for (auto& file : std::filesystem::recursive_directory_iterator(player->machine().folder()))
        if (file.is_regular_file()) saves += double(file.file_size());
    facts["costs: saves in 100 kB " + when] = saves / 1e5;
  }

  // --- The evening

  void Meet();
  void Play();

  // It is a process of its own: so each begins alike, and two run side by side.
  pid_t Begin(const Numbers* chosen = nullptr);
  Evening End(pid_t child);
  Evening Shorten(const Facts& usual, Evening found);

  bool m_isHost = false;
  Party m_honest;
  Player* m_rogue = nullptr;
  Evening m_evening;
  const Numbers* m_chosen = nullptr;  // of the messages that he sends; null: all
  std::optional<kit::RandomMessages> m_messages;
  int m_frame = 0, m_lived = 0;                   // m_lived: when a guest's hero was last alive
  std::string m_hero;                             // a beginner, as a record
  std::shared_ptr<gameitem::Hero> m_next;         // with which he comes back
  std::set<std::string> m_laidDown;               // by an honest player, for anybody
  std::map<std::string, std::string> m_theirIDs;  // what the honest players have had, and its id
  kit::TemporaryFolder m_results;                 // a file for each evening
};

void RandomRogue::Meet() {
  Cave();
  const std::string place = Place(kEveningsPlace, kEveningsStory);
  if (m_isHost) m_rogue = PlayOnline(place, 1)[0];
  for (auto& theirs : kTheirs) {  // at home
    Player& player = *m_honest.emplace_back(&Launch());
    player.fightsOnTheWay = false;
    player.Do([&] { App::StartSingle(0, game::GameDifficulty::Normal, {}, place); });
    UntilHere(player);
    m_hero = vald::ToJSON(player.hero());
    for (auto [item, amount] : theirs.brought) Give(player, item, amount);
    player.Do([&] { player.hero().PutToBackpack(Bag::CampChest, GameItemManager::CreateGameItem(kStored), 3); });
    GoHome(player);
  }
  for (std::size_t i = 0; i < m_honest.size(); ++i) {
    Rejoin(*m_honest[i]);
    UntilHere(*m_honest[i]);
    if (!m_isHost)
      for (auto [item, amount] : kTheirs[i].found) Give(*m_honest[i], item, amount);
  }
  App::game()->DropGameItem(GameItemManager::CreateGameItem(kOfTheStory), 1,
                            game::Position(m_honest[0]->PlaceOf("box") + rt::Vec3{6, 0, 0}),
                            TQEvents::DropItemParams::DropType::Other);

  m_messages.emplace(seed);
  m_messages->places = {m_honest[0]->position()};
  m_messages->sparesItem = IsTheirs;
  m_messages->spares = [this](const game::IEvent& e) {  // anybody may take what was laid down for anybody
    if (e.eventType() != TQEventType::A2M_PickItem || !App::game()->onLocation()) return false;
    auto* drop = App::game()->location()->GetBehavior<location::Drop>(e.data().text());
    return drop && drop->dropItem && m_laidDown.contains(drop->dropItem->itemID());
  };
  if (m_isHost) {
    m_messages->isMaster = true;
    m_messages->heroID = m_rogue->heroID();
    m_messages->actorID = ActorOf(*m_rogue);
    return;
  }
  auto hero = vald::FromJSON<gameitem::Hero>(m_hero);
  const auto hat = GameItemManager::CreateGameItem("hat_hood");
  hero->PutToBackpack(Bag::Backpack, hat, 1);
  hero->EquipHat(hero->backpack().GetSlotIndex(hat->instanceID()));
  hero->PutToBackpack(Bag::Backpack, GameItemManager::CreateGameItem("weapon_club"), 1);
  m_hero = vald::ToJSON(*hero);
  m_rogue = &Launch();
  Plug(m_rogue->machine());
  m_rogue->Do([] { App::server().Connect({NetServer::ConnectionType::Lan}); });
  Wait(0.5f);
}

void RandomRogue::Play() {
  Meet();
  afterFrame = [&] { OnFrame(); };
  const std::clock_t start = std::clock();
  std::mt19937 chance(seed);
  for (int deeds = Setting("DEEDS", 10); deeds > 0; --deeds) try {
      Deed(chance);
    } catch (const std::exception&) {  // he was disturbed, and does something else
    }
  Facts& facts = m_evening.facts;
  facts["costs: ms a frame of the evening"] = double(std::clock() - start) * 1000 / CLOCKS_PER_SEC / m_frame;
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
    Measure("afterwards");
    Try("they can save and go home", allGoHome);
  }

  // Another evening among friends: what he has left behind may be a trap.
  Try("they can meet again", [&] {
    for (Player* player : m_honest) Restart(player->machine()), Rejoin(*player), UntilHere(*player);
  });
  LookAtTheStory();
  TryAll("on the next evening");
  Measure("on the next evening");
  Try("they can go home again", allGoHome);
  for (Player* player : m_honest) Count("they have", *player);
  Try("all can be undone", [&] {
    for (Player* player : m_honest) {
      player->Do([] {
        if (const auto copies = App::GetSlotCopies(0); !copies.empty()) App::TakeSlotBack(0, copies.back());
      });
      Count("undone", *player);
    }
  });
  for (const std::string& line : log.errors())
    if (line.find("xception") != line.npos) ++facts["trouble: " + line.substr(line.find('>') + 1, 90)];
}

// --- Many evenings

pid_t RandomRogue::Begin(const Numbers* chosen) {
  std::fflush(nullptr);
  if (const pid_t child = fork()) return child;

  constexpr rlimit kLongest{600, 600};  // seconds of the processor
  setrlimit(RLIMIT_CPU, &kLongest);
  m_chosen = chosen;
  if (!std::freopen("/dev/null", "w", stdout)) _exit(1);  // the failures of a disturbed evening are no findings
  try {
    Play();
  } catch (const std::exception& error) {
    m_evening.facts["trouble: " + std::string(error.what()).substr(0, 100)] = 1;
  }
  std::ofstream out(fmt::format("{}/{}", m_results.path(), getpid()));
  auto write = [&](const char* kind, double value, std::string text) {
    std::ranges::replace(text, '\n', ' ');
    out << kind << ' ' << value << ' ' << text << '\n';
  };
  for (auto& [fact, value] : m_evening.facts) write("fact", value, fact);
  for (auto& [number, meaning] : m_evening.sent) write("sent", number, meaning);
  write("notes", 0, m_evening.notes);
  out.close();
  for (int i = 0; i < 4; ++i) std::filesystem::remove_all(machine(i).folder());
  _exit(0);
}

RandomRogue::Evening RandomRogue::End(pid_t child) {
  int status = 0;
  waitpid(child, &status, 0);
  Evening evening;
  if (status) evening.facts[fmt::format("trouble: the game ends with the signal {}", status & 127)] = 1;
  std::ifstream in(fmt::format("{}/{}", m_results.path(), child));
  double value = 0;
  for (std::string kind, text; in >> kind >> value && in.ignore() && std::getline(in, text);)
    if (kind == "fact") evening.facts[text] = value;
    else if (kind == "sent") evening.sent[int(value)] = text;
    else evening.notes = text;
  return evening;
}

// Leaves out whatever the first loss doesn't take: halves of the messages, then quarters, and so on.
RandomRogue::Evening RandomRogue::Shorten(const Facts& usual, Evening found) {
  auto firstHarm = [&](const Evening& evening) {
    const std::string harm = HarmOf(usual, evening.facts);
    return harm.substr(0, harm.find(": "));
  };
  const std::string wanted = firstHarm(found);
  for (std::size_t size = found.sent.size() / 2; size > 0; size = std::min(size, found.sent.size()) / 2)
    for (std::size_t at = 0; at < found.sent.size();) {
      Numbers rest;
      for (auto& [number, meaning] : found.sent) rest.push_back(number);
      rest.erase(rest.begin() + long(at), rest.begin() + long(std::min(rest.size(), at + size)));
      Evening evening = End(Begin(&rest));
      if (firstHarm(evening) != wanted) at += size;
      else found = std::move(evening);
    }
  return found;
}

void RandomRogue::PlayEvenings(bool asHost, int evenings) {
  m_isHost = asHost;
  const int first = Setting("SEED", 1);
  const Numbers none;
  for (int i = 0; i < evenings; ++i) {
    seed = std::uint32_t(first + i);
    const pid_t usual = Begin(&none), rogue = Begin();
    const Evening control = End(usual);
    Evening evening = End(rogue);
    EXPECT_FALSE(evening.sent.empty()) << "SEED=" << seed << ": he never got in";
    for (auto& [fact, value] : control.facts)
      EXPECT_TRUE(value > 0 || fact.starts_with("trouble")) << "SEED=" << seed << ": without him, too: " << fact;
    const std::string harm = HarmOf(control.facts, evening.facts);
    std::cout << fmt::format("seed {}: {} messages, {}", seed, evening.sent.size(), harm.empty() ? "no harm" : harm)
              << std::endl;
    if (!harm.empty() && Setting("SHORTEN", 0)) evening = Shorten(control.facts, std::move(evening));
    std::string tape;
    for (auto& [number, meaning] : evening.sent) tape += fmt::format("{} {}\n", number, meaning);
    if (const char* file = std::getenv("TAPE")) std::ofstream(file) << tape << evening.notes;
    if (!harm.empty()) ADD_FAILURE() << "SEED=" << seed << "\n" << harm << (Setting("SHORTEN", 0) ? tape : "");
  }
}

TEST_F(RandomRogue, AsAGuestCostsNobodyAnything) {
  PlayEvenings(false, 1);
}

TEST_F(RandomRogue, AsAHostCostsNobodyAnything) {
  PlayEvenings(true, 1);
}

TEST_F(RandomRogue, LongAsAGuest) {
  PlayEvenings(false, Setting("EVENINGS", 3));
}

TEST_F(RandomRogue, LongAsAHost) {
  PlayEvenings(true, Setting("EVENINGS", 3));
}

}  // namespace online_test
