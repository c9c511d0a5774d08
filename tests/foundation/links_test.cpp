/*
 * Covers opening URLs and asking for a store review, with the outside world replaced. URLs end up
 * in a lambda or in a script that takes the place of xdg-open, and the review flow waits on
 * promises that the test fulfils when it likes, with frames stepped in between.
 */
#include <filesystem>
#include <thread>

#include "engine/platform_store.h"
#include "foundation/url.h"
#include "kit/kit.h"
#include "runtime/core/files.h"
#include "runtime/scene/world.h"

namespace {

using vald::Url;
using vald::utils::IReviewManager;
using vald::utils::PlatformStore;
using Code = IReviewManager::ErrorCode;
using Lines = std::vector<std::string>;
using LinksTest = kit::PeerTest;

TEST_F(LinksTest, UrlEscapingEncodesSpacesAndPlus) {
  EXPECT_EQ(Url::EscapeURL("a b +1_é&x=/\n"), "a%20b%20%2B1_%C3%A9%26x%3D%2F%0A");
}

TEST_F(LinksTest, OnlyUrlsAreOpened) {
  Lines opened;
  Url::SetOpener([&](const std::string& url) { opened.push_back(url); });
  // An address needs a scheme before its colon. A leading dash could be taken for an option,
  // "/bin/a:b" is a path despite its colon, and ":" has an empty scheme. Each of the six refusals
  // logs one error.
  for (auto url : {"mailto:a@example.org", "", "--help", "-x:y", "/bin/a:b", "start.sh", ":"}) Url::Open(url);
  EXPECT_EQ(opened, Lines{"mailto:a@example.org"});
  EXPECT_EQ(log.errors().size(), 6u);
}

TEST_F(LinksTest, UrlReachesBrowserUnchangedAsSingleArgument) {
  std::string opener = folder.path() + "/xdg-open", path = std::getenv("PATH");
  // The script ends each argument with '|', so a split URL would show more than one. It writes to
  // another name and renames at the end, so the test can't read a half-written file.
  rt::WriteFile(opener, "#!/bin/sh\nprintf '%s|' \"$@\" > \"$0.part\" && mv \"$0.part\" \"$0.got\"\n");
  std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
  // The folder goes first in PATH, so the script is found before a real opener.
  setenv("PATH", (folder.path() + ":" + path).c_str(), true);
  std::string url = "https://example.org/?a=$(id) `id`;'\"&b";
  Url::Open(url);
  setenv("PATH", path.c_str(), true);
  // The opener runs in its own process, so the result is awaited for up to 5000 * 2 ms, about ten
  // seconds.
  for (int i = 0; i < 5000 && !rt::IsFile(opener + ".got"); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  EXPECT_EQ(rt::ReadFile(opener + ".got"), url + "|");
}

// A promise gives out its future only once, so each case needs a new store, and a second launch
// would throw.
struct FakeStore : IReviewManager {
  std::future<Result> RequestReviewFlow() override { return request.get_future(); }
  std::future<Result> LaunchReviewFlow(const std::string& reviewInfo) override {
    launchedWith = reviewInfo;
    return launch.get_future();
  }
  std::promise<Result> request, launch;
  std::string launchedWith;
};

TEST_F(LinksTest, StoreReviewLaunchesOnlyAfterSuccessfulRequest) {
  PlatformStore::RequestStoreReview();
  EXPECT_EQ(log.errors(), Lines{"<0> request review error:PlayStoreNotFound"});

  struct Case {
    Code request, launch;
    Lines errors;
  };
  for (const Case& c :
       {Case{Code::NoError, Code::NoError, {}},
        {Code::NoError, Code::ErrorLaunchingFlow, {"<0> launch review error:ErrorLaunchingFlow"}},
        {Code::ErrorRequestingFlow, Code::ErrorLaunchingFlow, {"<0> request review error:ErrorRequestingFlow"}}}) {
    log.Clear();
    auto store = std::make_shared<FakeStore>();
    PlatformStore::SetReviewManager(store);
    PlatformStore::RequestStoreReview();
    Step(2);
    EXPECT_EQ(store->launchedWith, "");
    store->request.set_value({c.request, "ticket"});
    Step(2);
    EXPECT_EQ(store->launchedWith, c.request == Code::NoError ? "ticket" : "");
    // In the last case nobody waits for this result, so its error must not appear in the log.
    store->launch.set_value({c.launch});
    Step();
    EXPECT_EQ(log.errors(), c.errors);
  }
}

}  // namespace
