#pragma once

#include <chrono>
#include <memory>
#include <string>

namespace vald::engine {

struct WebRequest;

// Fetches one text over HTTP or HTTPS on a thread of its own. Its owner asks once a frame whether it is done.
class Downloader {
 public:
  // The download fails when it exceeds one of these.
  struct Limits {
    std::chrono::milliseconds time = std::chrono::seconds(30);
    std::size_t bytes = 4 << 20;
    std::string authority;  // the one certificate that is trusted, as PEM text; empty: those of the system
  };

  // Starts at once. If the address is invalid, logs that, and the download is done at once, with an error.
  explicit Downloader(const std::string& url);
  Downloader(const std::string& url, const Limits& limits, std::string json = {});  // with `json`, posts that text
  ~Downloader();

  bool done() const;
  bool error() const;  // no connection, a certificate that isn't trusted, a status of 400 or more, a limit
  static bool HasError(const WebRequest* w);
  float sent() const;        // the share of the posted text that has been sent
  std::string text() const;  // empty unless it is done without an error
  void Dispose();            // cancels a running download; from then on it is done, with an error

 private:
  std::unique_ptr<WebRequest> m_webRequest;
};

}  // namespace vald::engine
