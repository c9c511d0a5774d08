#include "runtime/core/json.h"

#include "kit/kit.h"

namespace stored {

enum class Colour : std::uint8_t { None, Red, Blue };
RT_ENUM(Colour, None, Red, Blue)

struct Spot {
  RT_STRUCT(Spot)
  float x = 0, w = 1;
};

class Item : public rt::Record {
  RT_CLASS(Item, rt::Record)
 public:
  std::string id;
  std::vector<int> charges{7};
  int reads = 0;
  void OnRead() { ++reads; }
};

class Hat : public Item {
  RT_CLASS(Hat, Item)
 public:
  Colour colour = Colour::None;
  struct Feather {
    RT_STRUCT(Feather)
    int length = 0;
  };
  std::optional<Feather> feather;
};

class Chest : public rt::Record {
  RT_CLASS(Chest, rt::Record)
 public:
  bool open = false;
  std::int64_t seed = 0;
  float weight = 0;
  double age = 0;
  Spot spot;
  std::shared_ptr<Item> top;
  std::shared_ptr<Hat> hat;
  std::vector<std::shared_ptr<Item>> items;
  rt::OrderedMap<Colour, int> colours;
  rt::OrderedMap<std::string, rt::Value> any;
  std::vector<std::uint8_t> map;
  std::string encoded;
  int written = 0, itemsRead = 0;
  void BeforeWrite() { encoded = "packed"; }
  void AfterRead() {
    for (auto& item : items) itemsRead += item ? item->reads : 0;
  }
};

class Cellar : public rt::Record {  // abstract
  RT_CLASS(Cellar, rt::Record)
 public:
  virtual void Enter() = 0;
};

}  // namespace stored

RT_DESCRIBE(stored::Spot) {
  type.stored("x", &Spot::x).stored("w", &Spot::w, 1);
}
RT_DESCRIBE(stored::Item) {
  type.stored("id", &Item::id).stored("charges", &Item::charges).afterRead(&Item::OnRead);
}
RT_DESCRIBE(stored::Hat) {
  type.stored("c", &Hat::colour).stored("f", &Hat::feather);
}
RT_DESCRIBE_NESTED(stored::Hat, Feather) {
  type.stored("l", &Feather::length);
}
RT_DESCRIBE(stored::Cellar) {}
RT_DESCRIBE(stored::Chest) {
  type.stored("open", &Chest::open)
      .stored("seed", &Chest::seed)
      .stored("weight", &Chest::weight)
      .stored("age", &Chest::age)
      .stored("spot", &Chest::spot)
      .stored("top", &Chest::top)
      .stored("hat", &Chest::hat)
      .stored("items", &Chest::items)
      .stored("colours", &Chest::colours)
      .stored("any", &Chest::any)
      .stored("map", &Chest::map)
      .stored("encoded", &Chest::encoded)
      .beforeWrite(&Chest::BeforeWrite)
      .afterRead(&Chest::AfterRead);
}

using namespace stored;
using namespace std::string_literals;

template <class T>
static std::string Write(const T& value, rt::TypeTags tags = rt::TypeTags::Auto) {
  return rt::WriteRecord(rt::TypeOf<T>(), &value, tags);
}
template <class T>
static T Read(std::string_view json) {
  T value{};
  rt::ReadRecord(rt::TypeOf<T>(), &value, json);
  return value;
}

TEST(Records, StoredJsonFormatNeverChanges) {
  EXPECT_EQ(Write(Chest()), R"({"items":[],"colours":{},"any":{},"map":"","encoded":"packed"})");

  Chest chest;
  chest.open = true;
  chest.seed = -5;
  chest.weight = 2;
  chest.age = 0.1;
  chest.spot = {.x = 0.1f, .w = 1};
  chest.top = chest.hat = std::make_shared<Hat>();
  chest.hat->colour = Colour::Blue;
  chest.hat->feather = Hat::Feather();
  chest.items = {std::make_shared<Item>(), nullptr, std::make_shared<Hat>()};
  chest.items[0]->id = "apple \"é\"";
  chest.colours = {{Colour::Blue, 0}, {Colour(9), 3}};
  chest.any = {{"int", 3},
               {"float", 0.3f},
               {"whole", 1e20},
               {"text", "x"},
               {"none", {}},
               {"enum", Colour::Blue},
               {"item", std::make_shared<Item>()},
               {"at", rt::Vec3{1, 0, 0}}};
  chest.map = {0xFF, 0, 1, 2};
  const char* text =
      R"({"open":true,"seed":-5,"weight":2.0,"age":0.1,"spot":{"x":0.1},)"
      R"("top":{"$type":"stored.Hat, thornquill","charges":[7],"c":2,"f":{}},"hat":{"charges":[7],"c":2,"f":{}},)"
      R"("items":[{"id":"apple \"é\"","charges":[7]},null,{"$type":"stored.Hat, thornquill","charges":[7]}],)"
      R"("colours":{"Blue":0,"9":3},"any":{"int":3,"float":0.3,"whole":1e+20,"text":"x","none":null,"enum":2,)"
      R"("item":{"$type":"stored.Item, thornquill","charges":[7]},"at":{"$type":"rt.Vec3, thornquill","x":1.0}},)"
      R"("map":"/wABAg==","encoded":"packed"})";
  EXPECT_EQ(Write(chest), text);

  auto read = Read<Chest>(text);
  EXPECT_EQ(Write(read), text);
  EXPECT_EQ(read.itemsRead, 2);  // inner records are complete before the outer one's turn
  EXPECT_EQ(*read.any.Get("int"), rt::Value(std::int64_t(3)));
  EXPECT_EQ(read.any.Get("float")->GetOr(0.0f), 0.3f);
  EXPECT_EQ(read.any.Get("at")->GetOr(rt::Vec3()), (rt::Vec3{1, 0, 0}));

  EXPECT_EQ(Write(std::make_shared<Hat>(), rt::TypeTags::Every), R"({"$type":"stored.Hat, thornquill","charges":[7]})");
}

TEST(Records, ReadingJsonResetsMissingMembers) {
  Chest chest;
  chest.seed = 4;
  chest.spot = {3, 3};
  chest.top = std::make_shared<Item>();
  chest.colours = {{Colour::Red, 1}};
  rt::ReadRecord(rt::TypeOf<Chest>(), &chest, R"({"later":[1],"hat":{"f":{"l":2}},"open":true})");
  EXPECT_TRUE(chest.open);
  EXPECT_EQ(chest.seed, 0);
  EXPECT_EQ(chest.spot.w, 1);
  EXPECT_FALSE(chest.top);
  EXPECT_TRUE(chest.colours.empty());
  EXPECT_TRUE(chest.hat->charges.empty()) << "what the constructor filled";
  EXPECT_EQ(chest.hat->feather->length, 2);
  EXPECT_EQ(Read<Chest>(R"({"colours":{"2":1,"Red":2}})").colours.begin()->first, Colour::Blue);
}

TEST(Records, FloatsReadBackExactly) {
  for (float value : {0.1f, 1e-45f, 3.4028235e38f, 16777216.0f, 1.17549435e-38f, -7.038531e-26f})
    EXPECT_EQ(Read<float>(Write(value)), value) << Write(value);
  for (double value : {0.1, 5e-324, 1.7976931348623157e308, 9007199254740993.0, 1.0 / 3})
    EXPECT_EQ(Read<double>(Write(value)), value) << Write(value);
}

TEST(Records, InvalidJsonErrorNamesPositionOrMember) {
  struct Case {
    const char *json, *message;
  } cases[] = {
      {"{\n \"open\": tru }", "line 2, column"},
      {"{\"open\": true\n\n \"seed\": 1}", "line 1, column 14"},  // the comma is missing
      {"", "line 1, column 1"},
      {R"({"open":1})", "open: true or false is expected"},
      {R"({"seed":1.5})", "seed: a whole number in range is expected"},
      {R"({"weight":1e39})", "weight: a number is expected"},
      {R"({"items":[{},{"id":5}]})", "items[1].id: a text is expected"},
      {R"({"top":{"$type":"stored.Nobody, thornquill"}})", "top: there is no class stored.Nobody"},
      {R"({"hat":{"$type":"stored.Item, thornquill"}})", "hat: stored.Item is no stored.Hat"},
      {R"({"any":{"a":{"$type":"stored.Cellar, thornquill"}}})", "any.a: stored.Cellar can't be created"},
      {R"({"any":{"a":{"$type":"stored.Spot, thornquill"}}})", "any.a: stored.Spot is no rt.Record"},
      {R"({"colours":{"Green":1}})", "colours.Green: Colour has no Green"},
      {R"({"colours":{"700":1}})", "colours.700: Colour has no 700"},
      {R"({"map":"a"})", "map: Base64 is expected"},
  };
  for (auto& [json, message] : cases) {
    try {
      Read<Chest>(json);
      ADD_FAILURE() << json;
    } catch (const std::runtime_error& error) {
      EXPECT_TRUE(std::string_view(error.what()).starts_with(message)) << error.what();
    }
  }
  EXPECT_THROW(rt::ReadAny(std::string(100000, '[')), std::runtime_error);
  EXPECT_THROW(rt::ReadAny(std::string(100000, '[') + std::string(100000, ']')), std::runtime_error);
}

TEST(Records, OneInvalidNumberDoesNotPreventSaving) {
  kit::CapturedLog log;
  Chest chest;
  chest.items = {nullptr};
  chest.any = {{"x", std::numeric_limits<double>::quiet_NaN()}};
  EXPECT_NE(Write(chest).find(R"("any":{"x":0.0})"), std::string::npos);
  EXPECT_TRUE(log.Has("any.x: nan is stored as 0"));
}

TEST(Json, TreeCanBeEditedAndKeepsItsOrder) {
  rt::Json tree;
  ASSERT_TRUE(rt::Json::Parse(R"({ "z": {"$type":"old, x","n":[1,2.0,null,true]}, "a": "ü" })", tree));
  EXPECT_EQ(tree.Write(), R"({"z":{"$type":"old, x","n":[1,2.0,null,true]},"a":"ü"})");
  ASSERT_TRUE(tree.Path("z.n"));
  EXPECT_FALSE(tree.Path("z.n.q"));
  EXPECT_FALSE(tree.Add("a", 1));
  tree.Set("a", rt::Json::Array{1, "b"});
  EXPECT_TRUE(tree.Path("z")->Remove("n"));
  EXPECT_FALSE(tree.Remove("n"));
  EXPECT_TRUE(tree.Add("new", 0.5));
  EXPECT_EQ(tree.Write(), R"({"z":{"$type":"old, x"},"a":[1,"b"],"new":0.5})");

  std::string error;
  EXPECT_FALSE(rt::Json::Parse("{\"a\":1,\n\"b\":}", tree, &error));
  EXPECT_TRUE(error.starts_with("line 2, column 5: ")) << error;
  EXPECT_EQ(tree.Get("new")->GetIf<double>()[0], 0.5) << "a refused text changes nothing";
}

TEST(Json, OutOfRangeNumbersAndNulCharactersAreRejected) {
  rt::Json json;
  for (std::string text : {"1e999"s, "[1e-99999999999]"s, "0." + std::string(400, '0') + "1", "{}\0{}"s,
                           std::string(100000, '[') + std::string(100000, ']')})
    EXPECT_FALSE(rt::Json::Parse(text, json)) << text.substr(0, 20);
  ASSERT_TRUE(rt::Json::Parse("[-9223372036854775808, 1e2, 0.30000000000000004]", json));
  EXPECT_EQ(json.Write(), "[-9223372036854775808,100.0,0.30000000000000004]");
}
