#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "app/app.h"
#include "app/notice_board.h"
#include "data/game_item_manager.h"
#include "data/localization.h"
#include "foundation/saves/game_save.h"
#include "game/events/things.h"
#include "game/hero/new_heroes.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "kit/fake_games_service.h"
#include "kit/full_disk.h"
#include "runtime/core/files.h"
#include "runtime/scene/world.h"
#include "runtime/ui/text.h"
#include "services/social/social.h"
#include "shell/build_settings.h"
#include "shell/saves/slot_backups.h"
#include "shell/saves/story_complete_data.h"
#include "shell/settings.h"
#include "small_world.h"

namespace {

namespace fs = std::filesystem;

struct SavesTest : SmallWorldTest {
  const std::string file = folder.path() + "/thornquill_save";

  // Slots 0 and 1. The last save of slot 1 is marked 2, the one before it 1.
  SavesTest() {
    Launch();
    for (int slot : {0, 1}) App::StartSingle(slot, {}, {}, "level_woods");
    for (int mark : {1, 2}) Save(mark);
    End();
  }
  static bool Save(int mark) {
    game().firstHero()->customisation.hair = mark;
    return App::Save();
  }
  static int mark() { return App::HasSave(1) ? App::LoadHeroFromSave(1)->customisation.hair : 0; }

  Lines copies() const {
    Lines all;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder.path()))
      if (entry.path().extension().string().find('-') != std::string::npos) all.push_back(rt::ReadFile(entry.path()));
    return all;
  }
  bool IsKept(const std::string& bytes) const { return std::ranges::count(copies(), bytes) > 0; }
};

TEST_F(SavesTest, DamagedSaveIsRepairedReportedAndBackedUp) {
  const std::string good = rt::ReadFile(file), previous = rt::ReadFile(rt::PreviousFilePath(file));
  auto flipped = [&](std::size_t at) { return std::string(good).replace(at, 1, 1, char(good[at] ^ 1)); };
  const struct {
    std::string bytes, notice;
    int mark;
  } cases[] = {
      {"", "save_restored", 1},
      {good.substr(0, good.size() - 30), "save_restored", 1},
      {flipped(good.find("saves/0/hero") + 60), "save_partly_restored", 2},
      {flipped(good.find("saves/1/hero") + 60), "save_partly_restored", 1},
      {flipped(good.rfind("saves/0/hero") + 9), "save_partly_restored", 2},  // its name
  };
  for (auto& c : cases) {
    End();
    rt::WriteFile(file, c.bytes);
    rt::WriteFile(rt::PreviousFilePath(file), previous);
    Launch();
    EXPECT_EQ(notices(), Lines{c.notice});
    EXPECT_TRUE(mark() == c.mark && App::HasSave(0));
    EXPECT_TRUE(c.bytes.empty() || IsKept(c.bytes));

    EXPECT_TRUE(App::SaveToFile());
    const std::string older = rt::ReadFile(rt::PreviousFilePath(file));
    auto zip = App::CreateZipProvider(vald::Bytes(older.begin(), older.end()));
    EXPECT_EQ(App::FindHeroSlots(*zip), (std::vector{0, 1})) << "the previous copy is whole, too";
    EXPECT_FALSE(zip->damaged());
    Launch();
    EXPECT_EQ(std::pair(mark(), notices()), std::pair(c.mark, Lines()));
  }
}

// A player copies saves into the data folder, or another machine does it by a synchronised folder.
TEST_F(SavesTest, SaveChangedOutsideGameIsBackedUpAndReported) {
  auto save = [&, saves = 0]() mutable {
    App::zipProvider().SaveString("new", std::to_string(++saves));
    EXPECT_TRUE(App::SaveToFile());
    return std::pair(copies(), notices());
  };
  Launch();
  const std::string other = rt::ReadFile(rt::PreviousFilePath(file));
  rt::WriteFile(file, rt::ReadFile(file));
  EXPECT_EQ(save(), std::pair(Lines(), Lines())) << "the same bytes";
  fs::remove(file);
  EXPECT_EQ(save(), std::pair(Lines(), Lines())) << "nothing has come";

  std::ofstream slow(file);
  slow << other.substr(0, 99) << std::flush;
  EXPECT_EQ(save(), std::pair(Lines{other.substr(0, 99)}, Lines{"save_from_elsewhere"}));
  slow << other.substr(99) << std::flush;
  EXPECT_EQ(save(), std::pair(Lines{other}, Lines{"save_from_elsewhere"}));
  EXPECT_EQ(App::FindHeroSlots(*App::CreateZipProvider(App::GetSaveData())), (std::vector{0, 1}));

  for (int i = 0; i < 20; ++i) {
    rt::WriteFile(file, std::to_string(i));
    save();
  }
  EXPECT_EQ(copies().size(), 10u);
  EXPECT_TRUE(IsKept("10") && IsKept("19"));
}

// A player copies saves into the data folder while the game stands in the main menu, and then closes it.
TEST_F(SavesTest, NextStartOpensSavesThatWereCopiedIntoIdleGame) {
  const std::string other = rt::ReadFile(rt::PreviousFilePath(file));
  Launch();
  App::SaveSettings();
  rt::WriteFile(file, other);
  App::SaveSettings();
  EXPECT_TRUE(rt::ReadFile(file) == other);
  App::settings().soundVolume = 0.25f;
  for (int i = 0; i < 2; ++i) App::SaveSettings();
  Launch();
  EXPECT_EQ(std::pair(mark(), App::settings().soundVolume), std::pair(1, 0.25f));
  EXPECT_EQ(std::pair(copies(), notices()), std::pair(Lines(), Lines()));

  // A damaged file, or one without saves, would hide his own.
  for (const std::string& useless : {std::string(), other.substr(0, other.size() / 2)}) {
    App::SaveSettings();
    rt::WriteFile(file, useless);
    App::SaveSettings();
    const std::string saved = rt::ReadFile(file);
    EXPECT_EQ(App::FindHeroSlots(*App::CreateZipProvider(vald::Bytes(saved.begin(), saved.end()))),
              (std::vector{0, 1}));
  }

  // But if he goes on with a game that the menu still shows, that is what he wants to keep.
  rt::WriteFile(file, other);
  App::SaveSettings();
  App::StartSingle(1);
  EXPECT_TRUE(Save(3));
  EXPECT_TRUE(IsKept(other));
  EXPECT_EQ(notices(), Lines{"save_from_elsewhere"});
}

// DAMAGE=/path/of/thornquill_save takes that one (beside its previous file) and damages it in 2000 places.
TEST_F(SavesTest, OneDamagedByteLosesNoHero) {
  const char* real = std::getenv("DAMAGE");
  Launch();
  for (int slot : {3, 104}) {
    Play(slot, "level_camp");
    App::SaveGame();
  }
  App::SaveGame();
  const std::string good = rt::ReadFile(real ? real : file);
  const std::string previous = rt::ReadFile(rt::PreviousFilePath(real ? real : file));
  auto heroes = [] {
    std::map<int, std::string> ids;
    for (int slot : App::FindHeroSlots(App::zipProvider()))
      if (auto hero = App::LoadHeroFromSave(slot)) ids[slot] = hero->instanceID();
    return ids;
  };
  auto open = [&](const std::string& bytes) {
    rt::WriteFile(file, bytes);
    rt::WriteFile(rt::PreviousFilePath(file), previous);
    App::OpenArchive(vald::Bytes(bytes.begin(), bytes.end()));
  };
  open(good);
  const auto all = heroes();
  ASSERT_GE(all.size(), real ? 2u : 4u);

  for (std::size_t at = 0, step = good.size() / (real ? 2000 : 150) + 1; at < good.size(); at += step) {
    SCOPED_TRACE(at);
    open(std::string(good).replace(at, 1, 1, char(good[at] ^ 4)));
    ASSERT_EQ(heroes(), all);
    const std::string fresh = App::GetSavePath(std::to_string(App::OpenSlot(-1))) + "/";
    for (const std::string& name : App::zipProvider().names()) ASSERT_FALSE(name.starts_with(fresh)) << name;
  }
  open(good);
  for (const std::string& name : App::zipProvider().names()) {
    SCOPED_TRACE(name);
    open(good);
    App::zipProvider().SaveString(name, "{ no JSON");
    vald::Bytes bytes = App::GetSaveData();
    open({bytes.begin(), bytes.end()});
    ASSERT_EQ(heroes(), all);
  }
}

TEST_F(SavesTest, NewGameIgnoresLeftoversInSlotWithoutHero) {
  Launch();
  App::dataProvider().Delete("saves/0/hero");  // damaged in both files: its world is still there
  ASSERT_TRUE(App::HasGameSave(0));
  App::StartSingle(-1, {}, {}, "level_camp");
  EXPECT_EQ(App::currentSaveIndex(), 0);
  EXPECT_FALSE(game().HasLocationSave("level_woods"));
}

TEST_F(SavesTest, SlotFromNewerVersionIsReportedAndBackedUp) {
  Launch();
  App::SaveGameInfo(rpg::GameVersion("99.0.0"), 7, *App::dataProvider().GetSubprovider("saves/1"), false);
  App::SaveToFile();
  Launch();
  EXPECT_EQ(notices(), Lines());
  const vald::Bytes bytes = App::GetSaveData();
  const std::string found(bytes.begin(), bytes.end());
  App::StartSingle(1);
  EXPECT_EQ(notices(), Lines{"save_newer"});
  const auto isCopy = [&](const fs::directory_entry& entry) {
    return entry.path().extension().string().starts_with(".newer") && rt::ReadFile(entry.path()) == found;
  };
  EXPECT_EQ(std::ranges::count_if(fs::directory_iterator(folder.path()), isCopy), 1);
}

// Content of which every file that the save needs has a mistake, or lacks a row.
struct UnknownContent : SavesTest {
  static void Cut(const std::string& file, const std::string& row) {
    std::string table;
    ASSERT_TRUE(rt::Resources::Read(file, table));
    for (std::size_t at; (at = table.find("\n" + row)) != table.npos;) table.erase(at, table.find('\n', at + 1) - at);
    rt::Resources::AddFile(file, table);
  }
  void Start(bool whole, std::string location = {}) {
    Launch([&] {
      rt::Resources::AddFile(
          "Locations/level_woods.script",
          whole ? "main:\n  wait used torch\n  wait has item_wood 900\n" : "main:\n  wiat used torch\n");
      if (whole) return;
      if (!location.empty()) return rt::Resources::AddFile("Locations/" + location + ".location.json", "{");
      Cut("Tables/game.items.csv", "item_apple");
      Cut("Tables/game.weapons.csv", "weapon_shovel");
      Cut("Tables/game.shields.csv", "shield_01");
      Cut("Tables/game.hp.csv", "hp_defense_wall");
      for (const char* file : {"Achievements/digTreasure", "Leaderboards/Graveyard"})
        rt::Resources::AddFile(fmt::format("Social/{}.asset.json", file), "{");
    });
    Play(1, whole ? location : "");
  }
  static std::string Entry(const std::string& name) { return App::dataProvider().LoadString("saves/1/" + name); }
  int copies() const {
    return int(std::ranges::count_if(fs::directory_iterator(folder.path()), [](const fs::directory_entry& entry) {
      return entry.path().extension().string().starts_with(".unknown-items");
    }));
  }
};

TEST_F(UnknownContent, IsKeptInSaveUntilGameKnowsItAgain) {
  using rpg::gameitem::GameItemManager;
  auto hero = [] { return game().firstHero(); };
  auto give = [&](const char* itemID, int amount = 1) {
    hero()->PutToBackpack(rpg::gameitem::Hero::BackpackType::Backpack, GameItemManager::CreateGameItem(itemID), amount);
  };
  Start(true);
  rpg::GameHelpers::GiveStartItemsToHero(*hero(), false);
  const std::string shovel = hero()->weapon()->instanceID(), shield = hero()->shield()->instanceID();
  give("item_apple", 3);
  game().DropGameItem(GameItemManager::CreateGameItem("item_apple"), 2, {1, 0, 1}, rpg::game::Game::DropType::Other);
  game().location()->AddRuntimeObject(GameItemManager::CreateGameItem("hp_defense_wall"), {3, 0, 3}, {}, nullptr,
                                      "wall");
  rpg::game::TQEvents::SendA2M_Interact(hero()->instanceID(), "torch");
  Step(5);
  App::social()->ProgressAchievement("digTreasure");
  App::social()->SendSurvivalScores("Graveyard", 70);
  App::SaveGame();
  const std::string quests = Entry("locations/level_woods.queststate");
  ASSERT_NE(quests.find("passed"), quests.npos);

  for (const Lines& told : {Lines{"save_unknown_items"}, Lines()}) {
    Start(false);
    EXPECT_EQ(notices(), told);
    EXPECT_EQ(copies(), 2) << "one when the account was opened, one for the slot";
    EXPECT_FALSE(hero()->HasItem(shovel) || hero()->HasItem(shield) || hero()->HasItem("item_apple"));
    give("item_wood");
    give("weapon_club");
    give("shield_02");
    for (int slot = 0; !hero()->shield(); ++slot) hero()->EquipShield(slot);
    for (int saves = 0; saves < 3; ++saves) EXPECT_TRUE(App::SaveGame());
    EXPECT_EQ(Entry("locations/level_woods.queststate"), quests);
  }

  Start(false, "level_woods");
  EXPECT_EQ(game().currentLocationID(), "level_camp") << "the place itself can't be read";
  EXPECT_TRUE(App::SaveGame());

  Start(true, "level_woods");
  EXPECT_EQ(notices(), Lines());
  EXPECT_TRUE(hero()->HasItem(shovel) && hero()->HasItem(shield));
  EXPECT_EQ(std::pair(hero()->GetItemAmount("item_apple"), hero()->GetItemAmount("item_wood")), std::pair(3, 2));
  EXPECT_EQ(hero()->backpack().slotCount(), App::LoadCreateHero(*App::CreateSaveProvider(0))->backpack().slotCount());
  EXPECT_TRUE(game().location()->Exist("wall"));
  int apples = 0;
  for (auto* object : game().location()->GetAllLocationObjects())
    if (auto* drop = object->behaviorAs<rpg::location::Drop>(); drop && drop->dropItem) apples += drop->dropAmount;
  EXPECT_EQ(apples, 2);
  EXPECT_TRUE(App::social()->IsAchievementComplete("digTreasure"));
  EXPECT_EQ(App::social()->GetLeaderboard("Graveyard")->value, 70);
}

TEST_F(UnknownContent, RemovedItemIsNotKeptInSave) {
  const std::string id = "hp_345678EC123456789";
  Start(true);
  auto club = std::dynamic_pointer_cast<rpg::gameitem::GameItemInstance>(
      rpg::gameitem::GameItemManager::CreateGameItem("weapon_club"));
  club->ReplaseInstanceID(id);
  auto backpack = rpg::gameitem::Hero::BackpackType::CampChest;
  EXPECT_TRUE(game().firstHero()->PutToBackpack(backpack, club, 1) && App::SaveGame());
  EXPECT_NE(Entry("hero").find(id), std::string::npos);
  EXPECT_TRUE(game().firstHero()->TakeFromBackpack(backpack, id, 1) && App::SaveGame());
  EXPECT_EQ(Entry("hero").find(id), std::string::npos);
}

struct SlotBackupsTest : SavesTest {
  static constexpr std::string_view kCopies = "account/copies/1/";
  SlotBackupsTest() { Launch(); }
  // Saves slot 1 with this mark, as if it were so many minutes ago, and copies it.
  static void Copy(int mark, int minutesAgo) {
    auto hero = App::LoadHeroFromSave(1);
    hero->customisation.hair = mark;
    App::SaveHero(hero.get(), App::CreateSaveProvider(1).get(), false);
    App::GameSaveInfo info = *App::GetSaveInfo(1);
    info.timeTics -= App::GameSaveInfo::Ticks(std::chrono::minutes(minutesAgo)).count();
    App::dataProvider().Save("saves/1/info", info);
    App::BackUpSlot(1);
    Rename(*Copies().rbegin(), info.timeTics);
  }
  static std::set<std::int64_t> Copies() {  // when they were made
    std::set<std::int64_t> times;
    for (const std::string& name : App::zipProvider().names())
      if (name.starts_with(kCopies)) times.insert(std::stoll(name.substr(kCopies.size())));
    return times;
  }
  static void Rename(std::int64_t time, std::int64_t newTime) {
    const std::string copy = App::zipProvider().LoadString(fmt::format("{}{}", kCopies, time));
    App::zipProvider().Delete(fmt::format("{}{}", kCopies, time));
    App::zipProvider().SaveString(fmt::format("{}{}", kCopies, newTime), copy);
  }
  static std::vector<int> MinutesAgo() {
    std::vector<int> all;
    for (const App::GameSaveInfo& copy : App::GetSlotBackups(1))
      all.push_back(
          int(std::chrono::round<std::chrono::minutes>(std::chrono::system_clock::now() - copy.saveTime()).count()));
    return all;
  }
  static int TakeBack(int position) {
    App::RestoreSlot(1, App::GetSlotBackups(1).at(position));
    return mark();
  }
};

TEST_F(SlotBackupsTest, SlotCanBeRestoredToAnyBackup) {
  for (int mark = 3; mark < 7; ++mark) Copy(mark, 1000 >> mark);
  EXPECT_EQ(MinutesAgo(), (std::vector{31, 62, 125}));  // without the present, 15 minutes ago
  const vald::Bytes before = App::GetSaveData();
  EXPECT_EQ(TakeBack(2), 3);
  EXPECT_EQ(MinutesAgo(), (std::vector{15, 31, 62}));
  EXPECT_TRUE(App::ChooseSave(App::GetSaveData(), before)) << "of two saves in a cloud";
  Launch();
  EXPECT_EQ(TakeBack(0), 6);

  App::DeleteSave(1);
  Play(1, "level_woods");
  EXPECT_TRUE(App::GetSlotBackups(1).empty()) << "of the game that was there before";
  EXPECT_TRUE(
      std::ranges::none_of(App::zipProvider().names(), [](auto& name) { return name.starts_with("account/copies"); }));
}

TEST_F(SlotBackupsTest, RestoringTooOldBackupCanBeUndone) {
  for (int mark = 3; mark < 9; ++mark) Copy(mark, 700 - 10 * mark);
  EXPECT_EQ(TakeBack(0), 7);
  EXPECT_EQ(TakeBack(0), 8);
}

TEST_F(SlotBackupsTest, AnotherBackupCanBeRestoredAfterWrongOne) {
  for (int mark = 3; mark < 7; ++mark) Copy(mark, 1000 >> mark);
  const std::int64_t night = App::GameSaveInfo::Ticks(std::chrono::hours(10)).count();
  for (std::int64_t time : Copies()) Rename(time, time - night);
  EXPECT_EQ(TakeBack(0), 5);
  EXPECT_EQ(TakeBack(1), 4);
}

// Otherwise the archive would be too large to be read again.
TEST_F(SlotBackupsTest, NoBackupIsMadeWhenSaveFileWouldBeTooLarge) {
  Copy(3, 20);
  for (std::size_t i = 0; i < rt::Archive::kMaxSize / rt::Archive::kMaxEntrySize; ++i)
    App::zipProvider().SaveString(fmt::format("account/copies/texts/{}", i),
                                  std::string(rt::Archive::kMaxEntrySize, 'x'));
  Copy(4, 10);
  EXPECT_EQ(Copies().size(), 1u);
}

// Friends play every evening. Somebody did harm last night, and the players notice it only later tonight, while a
// stranger joins every few seconds and so causes most of the backups.
TEST(SlotBackups, BackupOfPreviousSessionSurvivesManyNewerOnes) {
  using namespace std::chrono;
  using Ticks = App::GameSaveInfo::Ticks;
  std::mt19937 chance;
  std::vector<Ticks> copies;
  Ticks now = hours(100'000);
  auto play = [&](Ticks length, auto pause) {
    for (const Ticks end = now + length; now < end; now += pause()) {
      while (copies.size() >= 32) std::erase(copies, App::LeastNeededBackup(copies, now));
      copies.push_back(now);
    }
  };
  auto friends = [] { return minutes(10); };
  auto stranger = [&] { return seconds(10 + chance() % 60); };
  auto lost = [&](Ticks begin) {  // on average, and at worst
    Ticks sum(0), most(0), harm = begin;
    for (; harm < begin + hours(4); harm += minutes(1)) {
      Ticks before = Ticks::min();
      for (Ticks copy : copies)
        if (copy <= harm) before = std::max(before, copy);
      sum += harm - before;
      most = std::max(most, harm - before);
    }
    return std::pair(duration_cast<minutes>(sum).count() / 240, duration_cast<minutes>(most).count());
  };
  for (int evening = 0; evening < 40; ++evening) {
    SCOPED_TRACE(evening);
    const Ticks begin = now;
    play(hours(4), friends);
    now += hours(evening % 7 ? 20 : 200);
    std::vector<Ticks> before = copies;
    play(minutes(1), friends);
    EXPECT_LE(lost(begin), std::pair(20l, 60l)) << "as soon as a friend joins";
    play(hours(4), stranger);
    EXPECT_LE(lost(begin), std::pair(40l, 120l)) << "after four hours of strangers";
    copies = std::move(before);
  }
}

TEST_F(SlotBackupsTest, BackupOfRunningGameLeavesItsSaveUnchanged) {
  Play(1, "level_woods");
  const std::string& heroID = game().firstHeroID();
  auto slot = [] {
    Lines entries;
    for (const std::string& name : App::zipProvider().names())
      if (name.starts_with("saves/")) entries.push_back(name + App::zipProvider().LoadString(name));
    return entries;
  };
  auto atStake = [&] { return game().GetHeroData(heroID)->loot.size(); };  // what a fall doesn't cost
  const Lines saved = slot();
  const std::size_t safe = atStake();
  game().firstHero()->customisation.hair = 9;
  game().PutToBackpack(heroID, rpg::gameitem::GameItemManager::CreateGameItem("item_apple"), 3);
  game().RemoveFromLocation("shovel");
  App::BackUpRunningSlot();
  EXPECT_EQ(slot(), saved);
  EXPECT_EQ(atStake(), safe);

  App::LoadMainMenu();
  RunUntil(&App::isInMainMenu);
  EXPECT_EQ(TakeBack(0), 9);
  EXPECT_EQ(App::LoadHeroFromSave(1)->backpack().GetAmount("item_apple"), 3);
  Play(1, {});
  EXPECT_FALSE(game().location()->GetObject("shovel"));
}

// They belong to the account, but a stranger can win them for others.
TEST_F(SlotBackupsTest, AchievementsAreRestoredWithTheirBackup) {
  auto win = [&](int slot, int wolves) {
    Play(slot, "level_woods");
    while (wolves-- > 0) App::social()->ProgressAchievement("killWolves");
  };
  auto won = [] {
    const bool hammer = App::social()->IsAchievementComplete("questSmithHammer");
    return std::tuple(App::social()->social().GetAchivement("killWolves")->currentValue, hammer,
                      App::GetStoryCompleteData(false).has_value());
  };
  win(1, 3);
  App::SaveGame();
  End();
  Launch();
  Copy(3, 30);
  win(1, 40);
  App::social()->CompleteAchievement("questSmithHammer");
  App::SaveStoryCompleteData(true, false);
  win(0, 5);  // in another adventure
  App::SaveGame();
  for (int i = 0; i < 2; ++i) {
    TakeBack(0);
    EXPECT_EQ(won(), std::tuple(8, false, false));
    Launch();
    EXPECT_EQ(won(), std::tuple(8, false, false));
    TakeBack(0);
    EXPECT_EQ(won(), std::tuple(48, true, true));
  }
  Play(0, "level_woods");
  App::SaveStoryCompleteData(true, false);
  TakeBack(0);
  EXPECT_EQ(won(), std::tuple(8, false, true)) << "the other adventure has won it, too";
}

TEST_F(SlotBackupsTest, BackupsMadeByOlderVersionsCanBeRestored) {
  auto& records = App::dataProvider();
  Copy(5, 100);
  for (std::string entry : {"hero", "info"})
    records.SaveString("account/visits/3/" + entry, records.LoadString("saves/1/" + entry));
  records.SaveString("account/custom/last_visits",
                     R"([{"saveIndex":1,"room":"room","guests":true,"folder":3,"time":1767000000}])");
  Copy(6, 60);
  rt::Json info, visit = rt::Json::Object();
  rt::Json::Parse(records.LoadString("saves/1/info"), info);
  visit.Set("saveIndex", 1);
  visit.Set("room", "room");
  visit.Set("heroID", App::LoadHeroFromSave(1)->instanceID());
  visit.Set("hero", records.LoadString("saves/1/hero"));
  visit.Set("info", info);
  records.SaveString("account/custom/last_visit", visit.Write());
  Copy(7, 0);
  App::DeleteSlotBackups(1);

  EXPECT_EQ(MinutesAgo(), (std::vector{60, 100}));
  EXPECT_EQ(TakeBack(1), 5);
  EXPECT_EQ(TakeBack(1), 6);
  EXPECT_TRUE(std::ranges::none_of(App::zipProvider().names(),
                                   [](const std::string& name) { return name.find("visit") != name.npos; }));
}

TEST_F(SavesTest, UnknownAchievementsDoNotFloodLog) {
  std::string state = R"({"$type":"vald.social.Social+State","leaderboards":[],"achievements":[{})";
  for (int i = 0; i < 1000; ++i) state += ",{}";
  Launch();
  App::dataProvider().Save(App::SOCIAL_SUBPATH, state + "]}");
  App::SaveToFile();
  log.Clear();
  Launch();
  EXPECT_LT(log.lines().size(), 50u);
}

TEST_F(SavesTest, ChangedPasswordStartsNewSaveAndKeepsOldOne) {
  const std::string good = rt::ReadFile(file);
  Launch([] { rpg::BuildSettings::Set("archiveKey", "1234"); });
  EXPECT_EQ(notices(), Lines{"save_damaged"});
  auto boards = rt::World::current().All<rpg::NoticeBoard>();
  ASSERT_EQ(boards.size(), 1u);
  EXPECT_EQ(boards[0]->_Text->text(), rpg::Localization::GetUIText("save_damaged"));
  Play(-1, "level_woods");
  EXPECT_TRUE(App::currentSaveIndex() == 0 && Save(3) && IsKept(good));
  Step(100);
  EXPECT_TRUE(rt::World::current().All<rpg::NoticeBoard>().empty());
  Save(4);
  Launch();
  EXPECT_TRUE(mark() == 2 && notices() == Lines{"save_restored"});
}

TEST_F(SavesTest, MissingPasswordIsReportedAndLeavesSavesAlone) {
  Launch();
  std::string settings;
  rt::Resources::Read("settings.json", settings);
  End();
  auto without = [&](std::string_view text) { return std::string(settings).erase(settings.find(text), text.size()); };
  const std::string good = rt::ReadFile(file), previous = rt::ReadFile(rt::PreviousFilePath(file));
  const struct {
    std::string settings, notice, starts;
  } cases[] = {
      {without(","), "save_settings_broken", "Line 2 of"},    // the error names the end of the first line
      {without("\","), "save_settings_broken", "Line 2 of"},  // this text isn't closed, either
      {without("\"archiveKey\""), "save_settings_broken", "Line 3 of"},
      {without("4A4A4B5"), "save_no_password", "content/settings.json lacks"},
      {"{}", "save_no_password", "content/settings.json lacks"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.starts);
    Launch([&] { rt::Resources::AddFile("settings.json", c.settings); });
    EXPECT_EQ(notices(), Lines{c.notice});
    EXPECT_TRUE(rt::World::current().All<rpg::NoticeBoard>().at(0)->_Text->text().starts_with(c.starts));
    Play(-1, "level_woods");
    EXPECT_FALSE(Save(3) || App::SaveToFile());
    End();
    EXPECT_TRUE(rt::ReadFile(file) == good && rt::ReadFile(rt::PreviousFilePath(file)) == previous);
    EXPECT_EQ(copies(), Lines());
  }
  Launch();
  EXPECT_TRUE(mark() == 2 && notices().empty());
}

TEST_F(SavesTest, MissingSaveFallsBackToPreviousFile) {
  fs::remove(file);
  Launch();
  EXPECT_TRUE(mark() == 1 && notices() == Lines{"save_restored"});
}

TEST_F(SavesTest, CorruptEntryIsBackedUpBeforeItIsReplaced) {
  for (std::string entry :
       {"locations/level_woods.locationstate", "locations/level_woods.queststate", "hero", "game"}) {
    SCOPED_TRACE(entry);
    Launch();
    App::dataProvider().Save("saves/1/" + entry, "{ " + entry);
    App::StartSingle(1, {}, {}, "level_woods");
    RunUntil([] { return App::state() == App::State::Game; });
    EXPECT_EQ(notices(), Lines{"save_partly_damaged"});
    App::SaveGame();
    EXPECT_TRUE(std::ranges::any_of(copies(), [&](const std::string& bytes) {
      return App::CreateZipProvider(vald::Bytes(bytes.begin(), bytes.end()))->LoadString("saves/1/" + entry) ==
             "{ " + entry;
    }));
  }
}

TEST_F(SavesTest, UnreadableSaveFileIsNeverOverwritten) {
  fs::remove(file);
  fs::create_symlink(file, file);  // unlike missing rights, this stops an administrator too
  Launch();
  EXPECT_EQ(notices(), (Lines{"save_restored", "save_not_readable"}));
  Play(1, {});
  EXPECT_FALSE(Save(3));
  EXPECT_TRUE(fs::is_symlink(file));
}

TEST_F(SavesTest, FullDiskBlocksSavingUntilDamagedFileIsBackedUp) {
  const std::string cut = rt::ReadFile(file).substr(0, 500);
  rt::WriteFile(file, cut);
  fs::remove(rt::PreviousFilePath(file));
  {
    kit::FullDisk disk(400);  // room for an archive without slots, not for the copy
    Launch();
    EXPECT_FALSE(App::SaveToFile());
  }
  EXPECT_EQ(notices(), (Lines{"save_damaged", "save_failed"}));
  EXPECT_EQ(rt::ReadFile(file), cut);
  EXPECT_TRUE(App::SaveToFile() && IsKept(cut));
}

TEST_F(SavesTest, SecondInstanceIsReportedAndSavesNothing) {
  {
    rt::FileLock first(file + ".lock");
    Launch();
    EXPECT_EQ(notices(), Lines{"save_in_use"});
    Play(1, {});
    EXPECT_FALSE(Save(3));
  }
  Launch();
  EXPECT_TRUE(mark() == 2 && notices().empty());
  EXPECT_TRUE(rt::FileLock(file + ".lock").isHeldByAnother());
}

// KILLS=200 makes it the long trial.
TEST_F(SavesTest, GameKilledWhileSavingLosesNoFinishedSave) {
  const int kills = std::getenv("KILLS") ? std::atoi(std::getenv("KILLS")) : 4;
  std::mt19937 chance;
  for (int round = 0; round < kills; ++round) {
    Launch();
    ASSERT_EQ(notices(), Lines());
    App::StartSingle(1);
    int saved = mark(), ends[2];
    ASSERT_EQ(pipe(ends), 0);
    pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
      while (Save(++saved) && write(ends[1], &saved, sizeof saved) > 0) {
      }
      _exit(1);
    }
    close(ends[1]);
    EXPECT_GT(read(ends[0], &saved, sizeof saved), 0);
    usleep(chance() % 20000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    while (read(ends[0], &saved, sizeof saved) > 0) {
    }
    close(ends[0]);
    Launch();
    ASSERT_TRUE(mark() == saved || mark() == saved + 1) << mark() << " after " << saved;
  }
}

TEST_F(SavesTest, NewHeroNeverGetsIdOfSavedHero) {
  Launch();
  App::StartSingle(2, {}, {}, "level_woods");  // as slot 0 was made, from the same seed
  EXPECT_NE(game().firstHeroID(), App::LoadHeroFromSave(0)->instanceID());
}

TEST_F(SavesTest, NewerOfCloudAndLocalSaveIsLoaded) {
  using Status = kit::FakeGamesService::Status;
  using enum vald::GameSave::ProviderType;
  const std::string older = rt::ReadFile(rt::PreviousFilePath(file)), newer = rt::ReadFile(file);
  const struct {
    std::string cloud, local;
    Status status;
    int mark;
    vald::GameSave::ProviderType provider;
  } cases[] = {{newer, older, Status::Success, 2, GooglePlay},
               {older, newer, Status::Success, 2, GooglePlay},
               {"", older, Status::Success, 1, GooglePlay},
               {newer, older, Status::TimeoutError, 1, Standalone}};
  for (auto& c : cases) {
    auto service = std::make_shared<kit::FakeGamesService>();
    service->games["thornquill_save"].assign(c.cloud.begin(), c.cloud.end());
    service->readStatus = c.status;
    rt::WriteFile(file, c.local);
    Boot([&] { vald::GamesService::Set(service); });
    Step(5);
    EXPECT_EQ(App::state(), App::State::GameSaveSync);
    service->Settle();
    Step();
    EXPECT_EQ(std::pair(mark(), vald::GameSave::providerType()), std::pair(c.mark, c.provider));
  }
}

TEST_F(SavesTest, BrokenCoreContentStopsGameBeforeItOpensSaves) {
  for (const auto& [broken, text, told] : std::initializer_list<std::array<const char*, 3>>{
           {"Core/GameParamManager.object.json", "\"{", "Core/GameParamManager.object.json: line 1"},
           {"Core/Main.object.json", "{\n\"rpg.Mian\": {}}", "Core/Main.object.json: (no name).rpg.Mian"},
           {"Core/InputMapInputManager.object.json", "{\n{", "Core/InputMapInputManager.object.json: line 2"},
           {"GlobalParams.object.json", "\"{", "GlobalParams.object.json: line 1"},
           {"Tables/game.items.csv", "\"{", "Tables/game.items.csv: line 1"},
           {"Core/Aliases.json", "{\n\"aliases\": {", "Core/Aliases: line 2"},
           {"Core/HeroSkills.json", "{\n\"skils\": {}}", "Core/HeroSkills: line 2, skils"},
           {"Core/Experience.json", "{\"experience\": {\n\"xp_secret\": \"1o\"}}",
            "Core/Experience: line 2, experience.xp_secret"},
           {"Core/Spawns.json", "{\n\"spawns\" {}}", "Core/Spawns: line 2"},
       }) {
    Boot([&, file = broken, bytes = text] { rt::Resources::AddFile(file, bytes); });
    EXPECT_TRUE(App::hasFailed() && rt::World::current().isQuitting()) << broken;
    EXPECT_TRUE(log.Has(told)) << broken << testing::PrintToString(log.lines());
    EXPECT_EQ(App::gameSaveDataState(), App::GameSaveDataState::None);
  }
}

}  // namespace
