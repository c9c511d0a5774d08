/*
 * Checks reading through JsonData views, record conversion through JSON and the step-by-step
 * JsonWriter. Named members are read with strict types, while pairs and elements convert between
 * integers and floats. A failed read returns false and clears its target, so callers never see a
 * value from an earlier read.
 */
#include "foundation/json_data.h"

#include <climits>

#include "foundation/json_writer.h"
#include "kit/kit.h"

namespace json_data_test {
struct Rule {
  RT_STRUCT(Rule)
  int count = 0;
  std::string name;
};
}  // namespace json_data_test
RT_DESCRIBE(json_data_test::Rule) {
  type.stored("count", &Rule::count).stored("name", &Rule::name);
}

namespace {

using vald::JsonData;
using vald::JsonValue;

// The start values differ from zero and empty, so a failed read that left its target alone would
// be noticed.
struct JsonDataTest : kit::PeerTest {
  std::string text = "old";
  int number = -1;
  float real = -1;
  JsonData inner;
};

TEST_F(JsonDataTest, MembersAreReadWithStrictTypes) {
  // 5 and null are valid JSON, but the root has to be an object or array.
  for (auto broken : {"", "5", "null", "{\"a\":"}) EXPECT_FALSE(JsonData::ParseJson(broken)) << broken;
  auto data = JsonData::ParseJson(R"({"a": 4294967297, "b": 5.0, "c": "x", "d": true, "o": {"n": 2}, "l": []})");
  std::int64_t wide = 0;
  double exact = 0;
  bool truth = false;
  // 4294967297 is 2^32 + 1, so an int keeps the low 32 bits, which are 1.
  EXPECT_TRUE(data.GetInt("a", number) && number == 1);
  EXPECT_TRUE(data.GetLong("a", wide) && wide == 4294967297);
  EXPECT_TRUE(data.GetDouble("b", exact) && exact == 5);
  EXPECT_TRUE(data.GetString("c", text) && text == "x");
  EXPECT_TRUE(data.GetBool("d", truth) && truth);
  EXPECT_TRUE(data.GetArray("l", inner) && inner.isArray());
  // Each call in the chain runs, as || goes on after a false result. The targets, filled above,
  // must all be cleared afterwards.
  EXPECT_FALSE(data.GetInt("b", number) || data.GetDouble("a", exact) || data.GetString("a", text));
  EXPECT_FALSE(data.GetBool("z", truth) || data.GetObject("l", inner) || data.GetArray("o", inner));
  EXPECT_FALSE(number || exact || truth || inner || !text.empty() || data.GetData("c"));
  EXPECT_FALSE(data.GetData("l").GetInt("a", number) || data.GetData("z").GetInt("a", number));

  // The source is also the target, so the inner view has to keep the document alive by itself.
  EXPECT_TRUE(data.GetObject("o", data));  // the last view of the root goes
  EXPECT_TRUE(data.GetInt("n", number) && number == 2);
}

TEST_F(JsonDataTest, PairsAndElementsAcceptIntegersAndFloats) {
  // The pairs outlive the temporary they come from and keep the order of the text, not of the
  // alphabet.
  auto pairs = JsonData::ParseJson(R"({"z": -7.9, "a": 3, "big": 1e30, "t": "x", "o": {}})").GetObjectEmumerator();
  ASSERT_EQ(pairs.size(), 5u);
  EXPECT_TRUE(pairs[0].GetPairKey(text) && text == "z");
  EXPECT_TRUE(pairs[0].GetPairValue_Int(number) && number == -7);
  EXPECT_TRUE(pairs[1].GetPairValue_Float(real) && real == 3);
  // Conversion to int drops the fraction, -7.9 to -7, and stops at the limits, 1e30 at INT_MAX.
  EXPECT_TRUE(pairs[2].GetPairValue_Int(number) && number == INT_MAX);
  EXPECT_TRUE(pairs[3].GetPairValue_String(text) && text == "x");
  EXPECT_TRUE(pairs[4].GetPairValue_Object(inner) && inner.isObject());
  // A pair is not its value: even when it holds an object it is none itself, and the plain value
  // getters refuse it.
  EXPECT_FALSE(pairs[4].isObject() || pairs[1].GetValue_Float(real) || pairs[3].GetPairValue_Int(number));

  auto list = JsonData::ParseJson(R"([4, "y", [], null])");
  JsonValue element;
  EXPECT_TRUE(list.GetArrayElement(0, element) && element.GetValue_Float(real) && real == 4);
  EXPECT_FALSE(element.GetPairKey(text) || element.GetPairValue_Int(number));
  EXPECT_FALSE(list.GetArrayElement(-1, element) || list.GetArrayElement(4, element));
  auto elements = list.GetArrayEmumerator();
  ASSERT_EQ(elements.size(), 4u);
  EXPECT_TRUE(elements[1].GetValue_String(text) && text == "y" && elements[2].isArray());

  EXPECT_TRUE(list.GetObjectEmumerator().empty() && inner.GetArrayEmumerator().empty());
  EXPECT_EQ(log.errors(), (std::vector<std::string>{"<0> JsonData is not object", "<0> JsonData is not array"}));
}

TEST_F(JsonDataTest, InvalidRecordReadsAsEmptyWithoutLogLine) {
  using json_data_test::Rule;
  // The name still has its default and is left out.
  EXPECT_EQ(vald::JSON::ToJSON(Rule{.count = 2}), R"({"count":2})");
  EXPECT_EQ(vald::JSON::ToJSON(std::optional<Rule>()), "");
  EXPECT_EQ(vald::JSON::FromJSON<Rule>(R"({"name": "a"})").name, "a");
  // The second text has a valid count, yet one wrong member discards the whole record.
  for (auto broken : {"", R"({"count": 2, "name": 3})"}) EXPECT_EQ(vald::JSON::FromJSON<Rule>(broken).count, 0);
  EXPECT_TRUE(log.lines().empty());
}

TEST(JsonWriterTest, WritesValidJsonAndEscapesText) {
  vald::JsonWriter writer;
  // Calls that don't fit the current position are ignored: a pair outside an object or inside a
  // list, an element directly in an object, and the wrong kind of end. That keeps the text valid.
  writer.WritePair_Int("outside", 0);
  writer.BeginObject();
  writer.WriteElement_Int(0);
  writer.WritePair_String("a\"", "\\\n");
  writer.WritePair_Array("b");
  writer.WritePair_Int("in a list", 0);
  writer.WriteElement_Int(-2);
  writer.WriteElement_String("x");
  writer.WriteElement_Object();
  writer.WritePair_Bool("t", true);
  writer.EndArray();
  writer.EndObject();
  writer.EndArray();
  writer.WritePair_Object("c");
  writer.WritePair_Long("l", 1LL << 40);
  // Ready JSON is inserted as it stands and opens no level, so the next EndObject closes "c".
  writer.WritePair_Object("raw", "[1]");
  writer.EndObject();
  // There is no text until the outermost object is closed.
  EXPECT_EQ(writer.GetJSON(), "");
  writer.EndObject();
  EXPECT_EQ(writer.GetJSON(), R"({"a\"":"\\\n","b":[-2,"x",{"t":true}],"c":{"l":1099511627776,"raw":[1]}})");
}

}  // namespace
