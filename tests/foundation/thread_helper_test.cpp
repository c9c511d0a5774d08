#include "foundation/thread_helper.h"

#include <thread>

#include "kit/kit.h"

namespace {

using vald::engine::ThreadHelper;
using ThreadHelperTest = kit::PeerTest;

TEST_F(ThreadHelperTest, CallbacksRunInOrderDespiteErrors) {
  std::string ran;
  ThreadHelper::RunOnGameThread(nullptr);
  EXPECT_TRUE(peer.mailbox()->empty());
  ThreadHelper::RunOnGameThread([&] {
    ran += "a";
    ThreadHelper::RunOnGameThread([&] { ran += "c"; });
  });
  ThreadHelper::RunOnGameThread([] { throw std::runtime_error("broken"); });
  ThreadHelper::RunOnGameThread([&] { ran += "b"; });
  EXPECT_EQ(ran, "");
  ThreadHelper::Run();
  EXPECT_EQ(ran, "ab");
  EXPECT_EQ(log.errors(), std::vector<std::string>{"<0> ThreadHelper.Run:\nEXCEPTION: broken\nSTACK: "});
  ThreadHelper::Run();
  EXPECT_EQ(ran, "abc");
}

TEST_F(ThreadHelperTest, CallbacksFromOtherThreadsReachTheirPeer) {
  rt::Peer other;
  std::vector<int> here, there, expected;
  auto postHere = ThreadHelper::OnGameThread([&](int number) { here.push_back(number); });
  rt::Peer::Scope running(other);
  auto postThere = ThreadHelper::OnGameThread([&](int number) { there.push_back(number); });
  for (int i = 0; i < 500; ++i) expected.push_back(i);
  {
    std::jthread a([&] { std::ranges::for_each(expected, postHere); });
    std::jthread b([&] { std::ranges::for_each(expected, postThere); });
    while (there.size() < expected.size()) ThreadHelper::Run();
  }
  EXPECT_EQ(there, expected);
  EXPECT_TRUE(here.empty());
  rt::Peer::Scope back(peer);
  ThreadHelper::Run();
  EXPECT_EQ(here, expected);

  std::thread([] { ThreadHelper::RunOnGameThread([] {}); }).join();
  EXPECT_TRUE(log.Has("no game runs on this thread"));
}

TEST_F(ThreadHelperTest, CallbackIsDestroyedOnMainThread) {
  std::thread::id endedOn;
  std::shared_ptr<void> held(nullptr, [&](void*) { endedOn = std::this_thread::get_id(); });
  std::thread(ThreadHelper::OnGameThread([held = std::move(held)] {})).join();
  ThreadHelper::Run();
  ThreadHelper::Run();
  EXPECT_EQ(endedOn, std::this_thread::get_id());
}

TEST_F(ThreadHelperTest, CallbackIsIgnoredAfterItsPeerEnds) {
  auto calls = std::make_shared<int>(0);
  std::function<void()> late;
  {
    rt::Peer brief;
    rt::Peer::Scope running(brief);
    late = ThreadHelper::OnGameThread([calls] { ++*calls; });
    late();
  }
  std::thread(std::move(late)).join();
  ThreadHelper::Run();
  EXPECT_EQ(*calls, 0);
  EXPECT_EQ(calls.use_count(), 1);
}

}  // namespace
