#pragma once

#include <memory>
#include <string>
#include <vector>

#include "runtime/core/ordered_map.h"

namespace vald::engine {
class Downloader;
}

namespace rpg::ui {

// A report from a player to the developers.
struct UserReport {
  struct Attachment {
    std::string name;  // also the name of the report's file
    std::string contentType, data;
  };

  std::string summary;
  rt::OrderedMap<std::string, std::string> dimensions, fields;
  std::vector<Attachment> attachments;

  // Writes the report to a new folder below "reports", beside the saves, and returns that folder. Throws on failure.
  std::string Write() const;
  static std::string server();  // "reportServer" of content/settings.json; empty unless that is an https address
  // Sends the report to the server as one JSON text. Null without a server.
  std::unique_ptr<vald::engine::Downloader> Send() const;
};

}  // namespace rpg::ui
