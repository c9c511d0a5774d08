#pragma once

#include "engine/web/downloader.h"
#include "shell/services/serializer.h"

namespace rpg {

// Fetches one small record. Its owner calls Update once a frame.
template <class T>
class JsonObjectDownloader {
 public:
  explicit JsonObjectDownloader(const std::string& url) : m_downloader(url, {.bytes = 256 << 10}) {}

  bool done() const { return m_downloader.done(); }
  bool Update() { return done(); }
  // None until it is done, when it has failed, and for a text that is no T.
  vald::Loaded<T> GetObject() const { return Serializer::Deserialize<T>(m_downloader.text()); }
  void Dispose() { m_downloader.Dispose(); }

 private:
  vald::engine::Downloader m_downloader;
};

}  // namespace rpg
