/*
 * Times the interface with a shop list as its load: painting and pointing at a screen that stays
 * the same, and building a long list. Shop loads the row template and puts an empty list on a
 * screen; Fill then copies rows into it and gives them texts. Both benchmarks have a reference run
 * that leaves out one step, so the difference between the two runs is the cost of that step.
 */
#include <benchmark/benchmark.h>

#include "allocations.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"
#include "runtime/ui/drawing/painter.h"
#include "runtime/ui/text.h"

using namespace rt;

namespace {

// A list, and a row for it of 25 elements: a slot, a name, and six prices.
struct Shop {
  // The order of the members counts: the scope needs the peer, and `world` is asked for only once
  // the scope is there.
  Peer peer;
  Peer::Scope scope{peer};
  World& world = World::current();
  // `row` is the loaded template that Fill copies; `rows` is the object inside the list that
  // receives the copies.
  SceneObject *row, *rows;

  Shop() {
    std::string prices;
    // Each price is three objects, itself, an icon and a sum, so six of them add 18 to the slot
    // and the name.
    for (int i = 0; i < 6; ++i)
      prices += R"(, {"name": "Price", "template": "UI/Kit/row", "width": 140, "children": [
        {"name": "Icon", "template": "UI/Kit/icon", "picture": "Icons/Items/item_gold"}, {"name": "Sum", "template": "UI/Kit/label"}]})";
    Resources::AddFile("row.object.json", R"({"template": "UI/Kit/list_row", "children": [
      {"name": "Slot", "template": "UI/Kit/slot", "size": 64, "picture": "Icons/Items/item_apple"},
      {"name": "Name", "template": "UI/Kit/label", "width": "Fill"})" +
                                              prices + "]}");
    row = Resources::Load<SceneObject>("row");
    SceneObject& screen = *world.Copy(*Resources::Load<SceneObject>("UI/Kit/screen"));
    rows = world.Copy(*Resources::Load<SceneObject>("UI/Kit/list"), &screen.transform())->Find("Rows");
  }
  // `serial` belongs to the caller and runs on from call to call, so no name is repeated within a
  // benchmark.
  void Fill(int count, int& serial) {
    for (int i = 0; i < count; ++i) {
      SceneObject& copy = *world.Copy(*row, &rows->transform());
      // The number is (i * n) % 200 with n counted from 1: row 3 gives its second text 6, and row
      // 143 its seventh 1001 % 200 = 1. The name is overwritten below.
      for (int n = 0; Text * text : copy.GetAllInChildren<Text>()) text->SetText(std::to_string(i * ++n % 200));
      copy.Find("Name")->Get<Text>()->SetText(fmt::format("Red apple {}", ++serial));  // one that was never shaped
    }
  }
};

// 300 elements become triangles and are searched for what is under the mouse; as the reference, only the latter.
void StillScreen(benchmark::State& state, bool painted) {
  Shop shop;
  int serial = 0;
  shop.Fill(12, serial);
  Focus::PointerMove({600, 400});
  Painter painter;
  // One picture and one frame before the timing keep the work of the first time out of it. The run
  // without painting also takes its "calls" from this picture.
  painter.Paint();
  shop.world.Frame(1 / 60.0f);
  std::size_t allocations = 0;
  for (auto _ : state) {
    std::size_t before = allocationCount();
    if (painted) painter.Paint();
    Focus::PointerMove({600, 400});
    allocations += allocationCount() - before;
  }
  // The sum over all iterations, not an average: a single allocation anywhere shows.
  state.counters["allocations"] = double(allocations);
  state.counters["calls"] = double(painter.batches().size());
  state.counters["elements"] = double(Interface::CollectShownElements().size());
}
BENCHMARK_CAPTURE(StillScreen, painted, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(StillScreen, pointer_only, false)->Unit(benchmark::kMicrosecond);

// 144 rows are made, filled and laid out; as the reference, only made and filled.
void LongList(benchmark::State& state, bool laidOut) {
  Shop shop;
  int serial = 0;
  for (auto _ : state) {
    shop.Fill(144, serial);
    if (laidOut) shop.rows->Get<Rect>()->LayOut();
    // Removing the rows and the frame after it stay untimed, and the next iteration starts with an
    // empty list again.
    state.PauseTiming();
    while (shop.rows->transform().childCount()) shop.world.DestroyImmediate(&shop.rows->transform().child(0).object());
    shop.world.Frame(1 / 60.0f);
    state.ResumeTiming();
  }
}
BENCHMARK_CAPTURE(LongList, laid_out, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LongList, only_made, false)->Unit(benchmark::kMillisecond);

}  // namespace
