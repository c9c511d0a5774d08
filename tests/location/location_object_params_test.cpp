/*
 * Checks the named parameters of a location object: setting a name again replaces its value, and
 * reading never converts a loaded number to another type.
 */
#include "game/location/location_object_params.h"

#include "foundation/record_json.h"
#include "kit/kit.h"

namespace {

using rpg::location::LocationObjectParams;

TEST(LocationObjectParamsTest, SettingParameterAgainReplacesValue) {
  LocationObjectParams params;
  params.Set("drop", "drop_rat");
  params.Set("hidden", true);
  params.Set("drop", "item_key");
  EXPECT_EQ(params.paramCount(), 2);
  EXPECT_TRUE(params.Has("hidden"));
  EXPECT_FALSE(params.Has("enter"));
  EXPECT_EQ(params.Get<std::string>("drop"), "item_key");
  EXPECT_EQ(vald::ToJSON(params), R"({"param":{"drop":"item_key","hidden":true}})");
}

TEST(LocationObjectParamsTest, LoadedNumberCannotBeReadAsAnotherType) {
  auto params = vald::FromJSON<LocationObjectParams>(R"({"param":{"count":1,"speed":0.5}})").value();
  EXPECT_EQ(params.Get("count", 9), 1);
  EXPECT_EQ(params.Get("speed", 9.f), 0.5f);
  // The stored 1 is an integer, so asking for a float yields the default 9, not 1.
  EXPECT_EQ(params.Get("count", 9.f), 9.f);
  EXPECT_EQ(params.Get("missing", 9), 9);
  for (const char* name : {"count", "missing"}) {
    // Starts as true to show that a failed TryGet overwrites its output with false.
    bool truth = true;
    EXPECT_FALSE(params.TryGet(name, truth));
    EXPECT_FALSE(truth);
  }
}

}  // namespace
