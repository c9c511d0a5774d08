#pragma once

// Only phones use this file: the store's prompt for a review.

#include <future>

#include "runtime/core/type.h"

namespace vald::utils {

// A store's prompt for a review, in two steps. Any thread may fulfil the futures.
class IReviewManager {
 public:
  enum class ErrorCode { NoError, ErrorRequestingFlow, ErrorLaunchingFlow, PlayStoreNotFound };
  RT_NESTED_ENUM(ErrorCode, NoError, ErrorRequestingFlow, ErrorLaunchingFlow, PlayStoreNotFound)
  struct Result {
    ErrorCode error = ErrorCode::NoError;
    std::string reviewInfo;  // after a request: pass it to LaunchReviewFlow
  };

  virtual ~IReviewManager() = default;
  virtual std::future<Result> RequestReviewFlow() = 0;
  virtual std::future<Result> LaunchReviewFlow(const std::string& reviewInfo) = 0;
};

class PlatformStore {
 public:
  static bool available();  // there is a store, or its page; without either, no screen offers to rate the game
  // Shows the store's prompt, or without a store opens the page at requestReviewURL. Returns at once; a failure is
  // logged.
  static void RequestStoreReview();
  static void SetRequestReviewURL(std::string url);
  static const std::string& requestReviewURL();

  static void SetReviewManager(std::shared_ptr<IReviewManager> manager);  // without one, there is no store
};

}  // namespace vald::utils
