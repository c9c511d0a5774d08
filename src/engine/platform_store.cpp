/*
 * Asks the player for a store review, through a review manager or a web page. The manager's two
 * steps run in a coroutine that polls their futures once a frame, so the game doesn't block.
 * Manager and address are kept per peer.
 */
#include "engine/platform_store.h"

#include "engine/coroutiner.h"
#include "foundation/log.h"
#include "foundation/url.h"
#include "runtime/core/peer.h"

namespace vald::utils {

namespace {

using ErrorCode = IReviewManager::ErrorCode;
using Result = IReviewManager::Result;

struct StoreState {
  std::shared_ptr<IReviewManager> reviewManager;
  std::string requestReviewURL;
};
rt::PerPeer<StoreState> s_store;

// A wait of zero seconds only asks for the state. A deferred future counts as not pending, and its
// work then runs in get().
bool IsPending(const std::future<Result>& step) {
  return step.wait_for(std::chrono::seconds(0)) == std::future_status::timeout;
}

// Takes the pointer by value: the coroutine keeps its manager alive across frames, even if
// SetReviewManager replaces it meanwhile.
rt::Routine RequestGooglePlayReview(std::shared_ptr<IReviewManager> manager) {
  // Starts as an error, so that a null manager ends in the log below without a launch.
  Result request{ErrorCode::PlayStoreNotFound};
  if (manager) {
    std::future<Result> requesting = manager->RequestReviewFlow();
    while (IsPending(requesting)) co_await rt::NextFrame();
    request = requesting.get();
  }
  if (request.error != ErrorCode::NoError) co_return LOG::ErrorF("request review error:{0}", request.error);

  std::future<Result> launching = manager->LaunchReviewFlow(request.reviewInfo);
  while (IsPending(launching)) co_await rt::NextFrame();
  if (ErrorCode error = launching.get().error; error != ErrorCode::NoError)
    LOG::ErrorF("launch review error:{0}", error);
}

}  // namespace

bool PlatformStore::available() {
  return s_store->reviewManager || !requestReviewURL().empty();
}

void PlatformStore::RequestStoreReview() {
  // A manager takes precedence over the page. With neither, the coroutine still starts, and logs
  // PlayStoreNotFound.
  if (!s_store->reviewManager && !requestReviewURL().empty()) return Url::Open(requestReviewURL());
  engine::Coroutiner::StartCoroutine(RequestGooglePlayReview(s_store->reviewManager));
}

void PlatformStore::SetRequestReviewURL(std::string url) {
  s_store->requestReviewURL = std::move(url);
}

const std::string& PlatformStore::requestReviewURL() {
  return s_store->requestReviewURL;
}

void PlatformStore::SetReviewManager(std::shared_ptr<IReviewManager> manager) {
  s_store->reviewManager = std::move(manager);
}

}  // namespace vald::utils
