#pragma once

#include <chrono>
#include <memory>
#include <string>

namespace vald::engine {

struct WebRequest;

// Fetches one text over HTTP or HTTPS on a thread of its own. Its owner asks once a frame whether it is done.
class Downloader {
 public:
  // Beyond any of them, the download has failed.
  struct Limits {
    std::chrono::milliseconds time = std::chrono::seconds(30);
    std::size_t bytes = 4 << 20;
    std::string authority;  // the one certificate that is trusted, as PEM text; empty: those of the system
  };

  explicit Downloader(const std::string& url);  // starts at once; an address that is none is logged, done and an error
  Downloader(const std::string& url, const Limits& limits, std::string json = {});  // with a text, it posts that
  ~Downloader();

  bool done() const;
  bool error() const;  // no connection, a certificate that isn't trusted, a status of 400 or more, a limit
  static bool HasError(const WebRequest* w);
  float sent() const;        // the share of what it posts
  std::string text() const;  // empty unless it is done without an error
  void Dispose();            // breaks off what is still running; from then on it is done, with an error

 private:
  std::unique_ptr<WebRequest> m_webRequest;
};

}  // namespace vald::engine
