#include "game/storage/data_provider.h"
#include "game/storage/data_provider_temp.h"
#include "game/storage/data_provider_zip.h"
#include "kit/kit.h"
#include "runtime/core/archive.h"

namespace storage_test {

struct Chest : rt::Record {
  RT_CLASS(Chest, rt::Record)
 public:
  int gold = 0;
  rt::Value content;
  explicit Chest(int gold = 0) : gold(gold) {}
};

struct LockedChest : Chest {
  RT_CLASS(LockedChest, Chest)
 public:
  std::string key;
};

}  // namespace storage_test

RT_DESCRIBE(storage_test::Chest) {
  type.stored("gold", &Chest::gold).stored("content", &Chest::content);
}
RT_DESCRIBE(storage_test::LockedChest) {
  type.stored("key", &LockedChest::key);
}

namespace {

using namespace rpg::game;
using namespace storage_test;
using Names = std::vector<std::string>;

constexpr const char* kPassword = "open sesame";

class StorageTest : public kit::PeerTest {
 protected:
  static Chest Unstorable() {
    Chest chest(99);
    chest.content = rt::Value::Box(std::vector<int>{1});
    return chest;
  }
  static rt::Archive Unpack(const vald::Bytes& bytes, std::string password = kPassword) {
    return rt::Archive::FromBytes(std::string(bytes.begin(), bytes.end()), std::move(password));
  }
  Names entries() const { return Unpack(zip->Save()).names(); }

  std::shared_ptr<IDataSerializer> json = std::make_shared<DataSerializer_Json>();
  std::shared_ptr<DataProvider_Zip> zip = std::make_shared<DataProvider_Zip>(vald::ByteView(), kPassword);
  DataProvider saves{zip, json};
};

TEST_F(StorageTest, RecordsAreRestoredFromPasswordProtectedArchive) {
  auto slot = saves.GetSubprovider("saves/1");
  auto states = slot->GetSubprovider("locations", MakeEndingAppender(".locationstate"));
  EXPECT_TRUE(slot->Save("game", "not even JSON: äö"));
  EXPECT_TRUE(states->Save("level_a", Chest(1)));
  zip->Save();
  EXPECT_TRUE(states->Save("level_a", std::make_shared<Chest>(2)));  // it works on, with the same password
  EXPECT_TRUE(states->Exist("level_a"));
  EXPECT_FALSE(slot->Exist("locations"));

  vald::Bytes bytes = zip->Save();
  EXPECT_EQ(Unpack(bytes).names(), (Names{"saves/1/game", "saves/1/locations/level_a.locationstate"}));
  EXPECT_THROW(Unpack(bytes, ""), std::runtime_error);

  DataProvider again(std::make_shared<DataProvider_Zip>(bytes, kPassword), json);
  EXPECT_EQ(again.Load<std::string>("saves/1/game"), "not even JSON: äö");
  EXPECT_EQ(again.Load<std::string>("saves/1/locations/level_a.locationstate"), R"({"gold":2})");
  EXPECT_EQ(again.Load<Chest>("saves/1/locations/level_a.locationstate")->gold, 2);
  EXPECT_EQ(log.lines(), Names());
}

TEST_F(StorageTest, SavingThroughBaseTypeKeepsSubclassMembers) {
  auto locked = std::make_shared<LockedChest>();
  locked->key = "iron";
  saves.Save<Chest>("plain", *locked);
  saves.Save("any", rt::Value(locked));
  EXPECT_EQ(zip->LoadString("plain"), R"({"key":"iron"})");
  EXPECT_EQ(zip->LoadString("any"), R"({"$type":"storage_test.LockedChest, thornquill","key":"iron"})");
  EXPECT_TRUE(saves.Load<rt::Value>("any").Shared<LockedChest>());
}

TEST_F(StorageTest, MissingOrBrokenRecordLoadsAsNull) {
  DataProvider_Temp temp({}, json);
  EmptyDataReader empty;
  DataReader reader(zip, json);
  for (const IDataReader* store : std::initializer_list<const IDataReader*>{&saves, &temp, &empty, &reader}) {
    for (const char* id : {"nothing", ""}) {
      EXPECT_FALSE(store->Exist(id));
      EXPECT_EQ(store->Load<std::string>(id), "");
      EXPECT_FALSE(store->Load<Chest>(id));
      EXPECT_FALSE(store->Load<std::vector<int>>(id));
    }
  }
  EXPECT_EQ(log.lines(), Names());

  saves.Save("half", R"([1,"two"])");
  EXPECT_FALSE(saves.Load<std::vector<int>>("half"));
  EXPECT_TRUE(log.Has("FromJSON:"));
}

TEST_F(StorageTest, DataReaderParsesStringsAsJson) {
  saves.Save("quoted", R"("hello")");
  saves.Save("chest", Chest(3));
  DataReader reader(zip, json);
  EXPECT_EQ(reader.Load<std::string>("quoted"), "hello");
  EXPECT_EQ(reader.Load<std::string>("chest"), "");
  EXPECT_EQ(reader.Load<Chest>("chest")->gold, 3);
}

TEST_F(StorageTest, ArchiveWithoutSerializerRejectsRecords) {
  EXPECT_THROW(zip->Save("chest", Chest(1)), std::logic_error);
  EXPECT_THROW(zip->Load<Chest>("chest"), std::logic_error);
  EXPECT_EQ(Unpack(DataProvider_Zip().Save(), "").names(), Names());
}

TEST_F(StorageTest, DeletingSaveSlotKeepsOtherSlots) {
  for (const char* id :
       {"saves/1/game", "saves/1/locations/a.locationstate", "saves/10/game", "saves/10/hero", "account/settings"})
    saves.Save(id, "{}");
  saves.DeleteFolder("");
  saves.Delete("saves/10");  // a folder is no entry
  saves.DeleteFolder("saves/1");
  saves.GetSubprovider("saves/10")->Delete("hero");
  EXPECT_EQ(entries(), (Names{"saves/10/game", "account/settings"}));
}

TEST_F(StorageTest, SubfolderInheritsFileSuffixUnlessGivenItsOwn) {
  auto data = std::make_shared<DataProvider_Temp::Data>();
  DataProvider_Temp temp(data);
  for (IDataProviderExt* root : std::initializer_list<IDataProviderExt*>{zip.get(), &temp}) {
    auto outer = root->GetSubprovider("a/", MakeEndingAppender(".x"));
    outer->GetSubprovider("b")->Save("c", "1");
    outer->GetSubprovider("b", MakeEndingAppender(".y"))->Save("c", "2");
    EXPECT_EQ(root->LoadString("a/b.x/c.x"), "1");
    EXPECT_EQ(root->LoadString("a/b.x/c.y"), "2");
  }
}

TEST_F(StorageTest, IdsThatEscapeTheirFolderAreRejected) {
  saves.Save("account/settings", "mine");
  auto slot = saves.GetSubprovider("saves/1");
  for (const char* id : {"../../account/settings", "/account/settings", "a\\b", "a\nb"}) {
    SCOPED_TRACE(id);
    log.Clear();
    EXPECT_FALSE(slot->Save(id, "theirs"));
    EXPECT_FALSE(slot->Exist(id));
    EXPECT_EQ(slot->LoadString(id), "");
    EXPECT_FALSE(slot->GetSubprovider(id));
    slot->Delete(id);
    slot->DeleteFolder(id);
    EXPECT_EQ(log.errors().size(), 6u);
  }
  EXPECT_FALSE(slot->Save("", "no name"));
  EXPECT_FALSE(slot->Save("folder/", "would be lost"));
  EXPECT_EQ(entries(), Names{"account/settings"});
  EXPECT_EQ(saves.LoadString("account/settings"), "mine");
}

TEST_F(StorageTest, FailedSerializationKeepsOldEntry) {
  DataProvider joiner(std::make_shared<DataProvider_Temp>(), json);
  for (DataProvider* store : {&saves, &joiner}) {
    ASSERT_TRUE(store->Save("hero", Chest(5)));
    log.Clear();
    EXPECT_FALSE(store->Save("hero", Unstorable()));
    EXPECT_TRUE(log.Has("ToJSON:"));
    EXPECT_FALSE(store->Save("hero", std::shared_ptr<Chest>()));
    EXPECT_FALSE(store->Save("hero", ""));
    EXPECT_EQ(store->LoadString("hero"), R"({"gold":5})");
  }
}

TEST_F(StorageTest, OversizedRecordIsNeitherReadNorWritten) {
  std::string many = R"({"content":[0)";
  for (int i = 0; i < 40000; ++i) many += ",0";
  many += "]}";
  ASSERT_TRUE(saves.Save("hero", Chest(5)) && saves.Save("hostile", many));
  EXPECT_FALSE(saves.Load<Chest>("hostile"));
  EXPECT_FALSE(saves.Save("hero", *json->Deserialize<Chest>(many)));
  EXPECT_EQ(saves.Load<Chest>("hero")->gold, 5);
  EXPECT_TRUE(log.Has("hero holds too many values"));
  log.Clear();
}

TEST_F(StorageTest, FailedSaveLeavesPreviousSaveIntact) {
  auto slot = saves.GetSubprovider("saves/0");
  slot->Save("hero", Chest(1));
  slot->Save("old", Chest(1));
  auto saveAll = [&](std::function<void()> inTheMiddle) {
    return zip->RunTransaction([&] {
      slot->Save("hero", Chest(2));
      slot->Delete("old");
      inTheMiddle();
      slot->Save("game", Chest(2));
    });
  };
  auto expectOld = [&] {
    vald::Bytes bytes = zip->Save();
    EXPECT_EQ(Unpack(bytes).names(), (Names{"saves/0/hero", "saves/0/old"}));
    EXPECT_EQ(*Unpack(bytes).Get("saves/0/hero"), R"({"gold":1})");
  };

  EXPECT_FALSE(saveAll([&] { slot->Save("info", Unstorable()); }));
  expectOld();
  EXPECT_FALSE(saveAll([&] { zip->RunTransaction([&] { slot->Save("info", Unstorable()); }); }));
  expectOld();
  EXPECT_THROW(saveAll([] { throw std::out_of_range("no such hero"); }), std::out_of_range);
  expectOld();

  EXPECT_TRUE(saveAll([&] {
    EXPECT_EQ(slot->Load<Chest>("hero")->gold, 2);  // the save sees its own work, the file doesn't yet
    expectOld();
  }));
  EXPECT_EQ(entries(), (Names{"saves/0/hero", "saves/0/game"}));
}

TEST_F(StorageTest, UnreadableSavesAreNotOverwritten) {
  saves.Save("saves/0/hero", Chest(1));
  vald::Bytes good = zip->Save();
  vald::Bytes cut(good.begin(), good.end() - 30);
  EXPECT_FALSE(zip->unreadable());
  EXPECT_FALSE(DataProvider_Zip(good, kPassword).unreadable());

  for (auto [bytes, password] : {std::pair(cut, kPassword), std::pair(good, "another sesame")}) {
    log.Clear();
    DataProvider_Zip broken(bytes, password);
    EXPECT_TRUE(broken.unreadable());
    EXPECT_TRUE(log.Has("DataProvider_Zip\nEXCEPTION"));
    EXPECT_FALSE(log.Has("sesame"));
    EXPECT_FALSE(broken.Exist("saves/0/hero"));
    EXPECT_TRUE(broken.Save("account/settings", "{}"));  // the game can be played
    EXPECT_THROW(broken.Save(), std::runtime_error);

    broken.AllowOverwrite();
    EXPECT_EQ(Unpack(broken.Save(), password).names(), Names{"account/settings"});
    EXPECT_THROW(Unpack(broken.Save(), ""), std::runtime_error);
  }
}

TEST_F(StorageTest, GuestReadsRecordsThatHostSends) {
  auto data = std::make_shared<DataProvider_Temp::Data>(DataProvider_Temp::Data{{"hero", R"({"gold":7})"}});
  auto temp = std::make_shared<DataProvider_Temp>(data, json);
  EXPECT_EQ(temp->Load<Chest>("hero")->gold, 7);

  auto states = DataProvider(temp, json).GetSubprovider("locations", MakeEndingAppender(".locationstate"));
  states->Save("level_a", Chest(1));
  EXPECT_EQ(*data->Get("locations/level_a.locationstate"), R"({"gold":1})");
  temp->SetData("locations/level_a.locationstate", R"({"gold":2})");
  EXPECT_EQ(states->Load<Chest>("level_a")->gold, 2);
  temp->SetData("locations/level_a.locationstate", "");  // the master has none
  EXPECT_FALSE(states->Load<Chest>("level_a"));

  temp->Save("world_map", Chest(1));
  EXPECT_FALSE(temp->Exist("world_map"));
}

TEST_F(StorageTest, InMemoryStorageWithoutSerializerIgnoresRecords) {
  auto states = DataProvider_Temp().GetSubprovider("locations", MakeEndingAppender(".locationstate"));
  EXPECT_TRUE(states->Save("level_a", Chest(1)));
  EXPECT_FALSE(states->Exist("level_a"));
  EXPECT_TRUE(states->Save("level_a", R"({"gold":1})"));
  EXPECT_EQ(states->Load<std::string>("level_a"), R"({"gold":1})");
  EXPECT_FALSE(states->Load<Chest>("level_a"));
  EXPECT_EQ(log.lines(), Names());
}

TEST_F(StorageTest, DeletingInMemoryPathKeepsEntriesInSubfolders) {
  DataProvider_Temp below({}, {}, "a\\b");
  EXPECT_EQ(below.GetPath("c"), "a/b/c");
  EXPECT_EQ(below.GetPath("/c"), "/c");
  EXPECT_FALSE(below.Save("", "text"));
  EXPECT_FALSE(below.Exist(""));

  DataProvider_Temp temp;
  temp.Save("saves/1", "text");
  temp.Save("saves/1/game", "text");
  temp.DeleteFolder("saves/1");
  EXPECT_FALSE(temp.Exist("saves/1"));
  EXPECT_TRUE(temp.Exist("saves/1/game"));
}

}  // namespace
