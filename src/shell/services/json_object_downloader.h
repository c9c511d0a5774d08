#pragma once

#include "engine/web/downloader.h"
#include "shell/services/serializer.h"

namespace rpg {

// Downloads one small record. Its owner calls Update once a frame.
template <class T>
class JsonObjectDownloader {
 public:
  explicit JsonObjectDownloader(const std::string& url) : m_downloader(url, {.bytes = 256 << 10}) {}

  bool done() const { return m_downloader.done(); }
  bool Update() { return done(); }
  // Empty until the download is done, if it has failed, or if the text is no T.
  vald::Loaded<T> GetObject() const { return Serializer::Deserialize<T>(m_downloader.text()); }
  void Dispose() { m_downloader.Dispose(); }

 private:
  vald::engine::Downloader m_downloader;
};

}  // namespace rpg
