// The runtime's views alone, between bare peers.

#include "kit/kit.h"
#include "runtime/net/memory_network.h"
#include "runtime/net/relay_client.h"
#include "runtime/net/view.h"
#include "runtime/net/view_table.h"
#include "runtime/scene/world.h"

namespace {

using namespace rt::net;
using rt::Vec3;

constexpr float kFrame = 1 / 60.0f;

struct Machine : RelayClient::Listener {
  void OnEvent(std::uint8_t code, ByteView content, int senderID) override { table->OnEvent(code, content, senderID); }

  View& Add(int id, View::Transfer transfer, TransformSync::Interpolation interpolation = {}) {
    rt::Peer::Scope scope(peer);
    rt::SceneObject& object = rt::World::current().Create("Thing");
    auto& sync = object.Add<TransformSync>();
    sync.interpolation = interpolation;
    sync.lerpSpeed = 10;
    View& view = object.Add<View>();
    view.transfer = transfer;
    view.Attach(*table, id);
    return view;
  }

  rt::Peer peer;
  std::shared_ptr<MemoryNetwork::Line> line = std::make_shared<MemoryNetwork::Line>();
  std::optional<RelayClient> relay;
  std::optional<ViewTable> table;
};

class NetViews : public testing::Test {
 protected:
  NetViews() {
    for (Machine& it : machines) {
      rt::Peer::Scope scope(it.peer);
      RelayClient& client = it.relay.emplace(it);
      client.UseNetwork(network.AddMachine(it.line));
      client.Connect({.mode = RelayClient::Mode::SelfHosted, .applicationID = "test", .server = Address{"127.0.0.1"}});
      for (int answers = 0; answers < 3; ++answers) client.Service();
      if (&it == &master) client.CreateRoom("room");
      else client.JoinRoom("room");
      client.Service();
      it.table.emplace([&client] { return &client; });
    }
    Frames(1);
  }

  void Frames(
      int count, const std::function<void()>& each = [] {}) {
    while (count-- > 0) {
      each();
      network.Advance(kFrame);
      for (Machine& it : machines) {
        rt::Peer::Scope scope(it.peer);
        it.relay->Service();
        rt::World::current().Frame(kFrame);
        it.table->Update();
        it.relay->Flush();
      }
    }
  }
  static void Move(View& view, Vec3 by) { view.transform().SetPosition(view.transform().position() + by); }
  static float Gap(View& a, View& b) { return rt::Distance(a.transform().position(), b.transform().position()); }

  kit::CapturedLog log;
  MemoryNetwork network;
  std::unique_ptr<RunningRelay> relay = network.AddMachine()->StartRelay({"127.0.0.1"}, {"test"});
  Machine machines[3];
  Machine &master = machines[0], &bob = machines[1], &cy = machines[2];
};

TEST_F(NetViews, LastPositionArrivesDespitePacketLoss) {
  *master.line = {.delay = 0.1, .jitter = 0.1, .loss = 0.6};
  int id = master.table->Allocate();
  View &original = master.Add(id, View::Transfer::Fixed), &copy = bob.Add(id, View::Transfer::Fixed);
  for (int round = 0; round < 5; ++round) {
    Frames(20, [&] { Move(original, {0.1f, 0, 0}); });
    original.transform().SetRotation(rt::Quat::Euler(float(round % 2) * 40, float(round) * 100, 0));
    Frames(300);
    EXPECT_LT(Gap(original, copy), 0.003f);
    EXPECT_EQ(copy.transform().rotation(), original.transform().rotation());
  }
  View& late = cy.Add(id, View::Transfer::Fixed);
  Frames(90);
  EXPECT_LT(Gap(original, late), 0.003f);
}

TEST_F(NetViews, CopyReturnsToOwnersPositionWhenSyncResumes) {
  int id = master.table->Allocate();
  View &original = master.Add(id, View::Transfer::Fixed), &copy = bob.Add(id, View::Transfer::Fixed);
  Move(original, {1, 0, 0});
  Frames(60);
  auto setEnabled = [](Machine& machine, View& view, bool enabled) {
    rt::Peer::Scope scope(machine.peer);
    view.SetEnabled(enabled);
  };
  setEnabled(bob, copy, false);
  Move(copy, {3, 0, 0});
  Frames(90);
  EXPECT_NEAR(Gap(original, copy), 3, 0.003f);
  setEnabled(bob, copy, true);
  Frames(120);
  EXPECT_LT(Gap(original, copy), 0.003f);

  // If the owner, too, has put the object down elsewhere, it never jumps back to the old place.
  for (Machine* machine : {&master, &bob}) setEnabled(*machine, machine == &bob ? copy : original, false);
  for (View* view : {&original, &copy}) Move(*view, {0, 0, 5});
  Frames(30);
  setEnabled(bob, copy, true);
  Frames(30, [&] { EXPECT_LT(Gap(original, copy), 0.003f); });
  setEnabled(master, original, true);
  Frames(120, [&] { EXPECT_LT(Gap(original, copy), 0.003f); });
}

TEST_F(NetViews, ObjectMovesEvenlyAtEstimatedSpeed) {
  int id = master.table->Allocate();
  View& original = master.Add(id, View::Transfer::Fixed);
  View& copy = bob.Add(id, View::Transfer::Fixed, TransformSync::Interpolation::EstimatedSpeed);
  auto drive = [&] { Move(original, {0.05f, 0, 0}); };
  Frames(30, drive);
  for (int frame = 0; frame < 30; ++frame) {
    float x = copy.transform().position().x;
    Frames(1, drive);
    EXPECT_NEAR(copy.transform().position().x - x, 0.05f, 0.005f);
  }
}

TEST_F(NetViews, CopyReturnsToOwnersPositionAfterLocalShift) {
  int id = master.table->Allocate();
  View &original = master.Add(id, View::Transfer::Fixed), &copy = bob.Add(id, View::Transfer::Fixed);
  Frames(10);
  copy.Get<TransformSync>()->localShift = original.Get<TransformSync>()->localShift = {0.6f, 0, 0};
  Frames(1);
  EXPECT_NEAR(copy.transform().position().x, 0.6f * (1 - 10 * kFrame), 1e-4f);
  EXPECT_EQ(original.transform().position(), Vec3());
  copy.Get<TransformSync>()->localShift = {};
  Frames(60);
  EXPECT_EQ(copy.transform().position(), Vec3());
}

TEST_F(NetViews, HostBecomesOwnerOfObjectWhenOwnerLeaves) {
  int id = master.table->Allocate();
  std::vector<View*> views;
  for (Machine& it : machines) views.push_back(&it.Add(id, View::Transfer::Fixed));
  master.table->TransferOwnership(id, bob.relay->player().actorID);
  views[2]->RequestOwnership();
  Frames(30);
  Move(*views[1], {0, 2, 0});
  Frames(90);
  for (View* view : views) {
    EXPECT_EQ(view->owner(), bob.relay->player().actorID);
    EXPECT_NEAR(view->transform().position().y, 2, 0.003f);
  }
  bob.relay->Disconnect();
  Frames(30);
  EXPECT_TRUE(views[0]->isMine());
  EXPECT_EQ(views[2]->owner(), views[0]->owner());
}

TEST_F(NetViews, IdsWrapAroundAndSkipThoseInUse) {
  View &kept = master.Add(master.table->Allocate(), {}), &gone = master.Add(master.table->Allocate(), {});
  int freed = gone.id();
  gone.Detach();
  for (int count = 2; count < ViewTable::kMaxViewID; ++count) ASSERT_GT(master.table->Allocate(), freed);
  EXPECT_EQ(master.table->Allocate(), freed);
  EXPECT_EQ(master.table->Allocate(), 0);
  EXPECT_TRUE(master.table->Has(kept.id()));
}

}  // namespace
