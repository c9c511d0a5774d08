// Promise: 2 MB of records are written and read through their descriptions at half the speed of code written by hand
// against the bare library, or better; a full save of them takes under 30 ms.
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/writer.h>

#include "runtime/core/archive.h"
#include "runtime/core/json.h"

namespace bench {
// MakeThings and ReadByHand fill the fields by position, so a change in their order has to be made
// in both places too.
struct Thing {
  RT_STRUCT(Thing)
  std::string id, item;
  int amount = 0;
  bool active = false;
  rt::Vec3 place;
};
}  // namespace bench
RT_DESCRIBE(bench::Thing) {
  // The short keys are shared with the code by hand: WriteByHand writes the same five, and
  // ReadByHand looks them up in text that WriteDescribed made. Renaming one here without the
  // others breaks that reader.
  type.stored("id", &Thing::id).stored("gi", &Thing::item).stored("n", &Thing::amount);
  type.stored("ia", &Thing::active).stored("p", &Thing::place);
}

namespace {

using Things = std::vector<bench::Thing>;

// Item i gets the id "object_" plus i * 7919, so 1 gives "object_7919" and the ids differ. The
// product is an int, which holds up to a count of 271181; the default of 18000 reaches 142542000.
Things MakeThings(int count = 18000) {
  Things things;
  for (int i = 1; i <= count; ++i)
    things.push_back(
        {"object_" + std::to_string(i * 7919), "item_potion_heal", i, true, {float(i) * 0.37f, 1.5f, float(i) / -3}});
  return things;
}

std::string WriteDescribed(const Things& things) {
  return rt::WriteRecord(rt::TypeOf<Things>(), &things, rt::TypeTags::Auto);
}

Things ReadDescribed(const std::string& text) {
  Things things;
  rt::ReadRecord(rt::TypeOf<Things>(), &things, text);
  return things;
}

std::string WriteByHand(const Things& things) {
  rapidjson::StringBuffer buffer;
  rapidjson::Writer<rapidjson::StringBuffer> out(buffer);
  out.StartArray();
  for (const bench::Thing& thing : things) {
    out.StartObject();
    // The comma keeps each key and its value in one statement. Passing the length spares the
    // writer a search for the end of the string.
    out.Key("id"), out.String(thing.id.data(), unsigned(thing.id.size()));
    out.Key("gi"), out.String(thing.item.data(), unsigned(thing.item.size()));
    out.Key("n"), out.Int(thing.amount);
    out.Key("ia"), out.Bool(thing.active);
    out.Key("p"), out.StartObject();
    // The float is widened to a double and written with the digits a double needs: 0.37f becomes
    // 0.3700000047683716. This affects the "bytes" counter as well as the time.
    out.Key("x"), out.Double(thing.place.x);
    out.Key("y"), out.Double(thing.place.y);
    out.Key("z"), out.Double(thing.place.z);
    out.EndObject();
    out.EndObject();
  }
  out.EndArray();
  return {buffer.GetString(), buffer.GetSize()};
}

// Expects a JSON array in which each object has all five keys, and "p" is an object with x, y and
// z. Nothing is checked here, so that the reference stays bare.
Things ReadByHand(const std::string& text) {
  rapidjson::Document document;
  document.Parse(text.c_str());
  Things things;
  for (auto& thing : document.GetArray()) {
    auto& place = thing["p"];
    // The strings are copied out of the document, which owns the parsed text and ends with this
    // function.
    things.push_back({thing["id"].GetString(),
                      thing["gi"].GetString(),
                      thing["n"].GetInt(),
                      thing["ia"].GetBool(),
                      {place["x"].GetFloat(), place["y"].GetFloat(), place["z"].GetFloat()}});
  }
  return things;
}

void WriteRecords(benchmark::State& state, std::string (*write)(const Things&)) {
  Things things = MakeThings();
  // Making the records stays outside the timed loop, and DoNotOptimize keeps the compiler from
  // dropping a result that nobody uses.
  for (auto _ : state) benchmark::DoNotOptimize(write(things));
  // Writes once more after the timing, just to learn the size.
  state.counters["bytes"] = double(write(things).size());
}
BENCHMARK_CAPTURE(WriteRecords, described, WriteDescribed)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteRecords, by_hand, WriteByHand)->Unit(benchmark::kMillisecond);

void ReadRecords(benchmark::State& state, Things (*read)(const std::string&)) {
  // Both readers get the same text, so their times differ only by the way of reading.
  std::string text = WriteDescribed(MakeThings());
  for (auto _ : state) benchmark::DoNotOptimize(read(text));
}
BENCHMARK_CAPTURE(ReadRecords, described, ReadDescribed)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadRecords, by_hand, ReadByHand)->Unit(benchmark::kMillisecond);

// All records become texts, and those the bytes of an archive with a password.
void FullSave(benchmark::State& state) {
  Things location = MakeThings(1000);
  rt::Archive archive("password");
  for (auto _ : state) {
    // 20 texts of 1000 records each make 20000 records, close to the 18000 of the other runs. The
    // archive outlives the iterations, so from the second one on the same 20 names are set again.
    for (int i = 0; i < 20; ++i) archive.Set("locations/" + std::to_string(i), WriteDescribed(location));
    benchmark::DoNotOptimize(archive.ToBytes());
  }
}
BENCHMARK(FullSave)->Unit(benchmark::kMillisecond);

}  // namespace
