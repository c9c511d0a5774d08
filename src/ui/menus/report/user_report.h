#pragma once

#include <memory>
#include <string>
#include <vector>

#include "runtime/core/ordered_map.h"

namespace vald::engine {
class Downloader;
}

namespace rpg::ui {

// What a player tells the makers.
struct UserReport {
  struct Attachment {
    std::string name;  // also that of its file
    std::string contentType, data;
  };

  std::string summary;
  rt::OrderedMap<std::string, std::string> dimensions, fields;
  std::vector<Attachment> attachments;

  // Into a new folder below "reports", beside the saves; gives that folder. Throws when it can't.
  std::string Write() const;
  static std::string server();  // the "reportServer" of content/settings.json, if that is an https address
  // As one JSON text, to the server. None without one.
  std::unique_ptr<vald::engine::Downloader> Send() const;
};

}  // namespace rpg::ui
