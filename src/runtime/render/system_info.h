#pragma once

#include <string>

namespace rt {

// What the game runs on, for reports; nothing that tells one device from another of its kind. What the system won't say
// is empty or 0.
struct SystemInfo {
  static SystemInfo Ask();

  std::string model;
  std::string kind;  // "Desktop"
  std::string os, osFamily;
  std::string processor;
  int megahertz = 0;
  int megabytes = 0;

  // Known while the running peer's window is open.
  struct Card {
    std::string name, vendor;
    int id = 0, vendorID = 0;  // on the bus, of the card that the machine starts with
    std::string api = "None";  // or "OpenGL"
    std::string version;       // of the interface and the driver
    int shaderLevel = 0;       // 33 for OpenGL 3.3
    int megabytes = 0;
  };
  Card card;
};

}  // namespace rt
