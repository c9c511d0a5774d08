#pragma once

#include <string>

namespace rt {

// The hardware and system that the game runs on, for reports. It holds nothing that identifies a single device. Unknown
// values are empty or 0.
struct SystemInfo {
  static SystemInfo Query();

  std::string model;
  std::string kind;  // "Desktop"
  std::string os, osFamily;
  std::string processor;
  int megahertz = 0;
  int megabytes = 0;

  // Known while the running peer's window is open.
  struct Card {
    std::string name, vendor;
    int id = 0, vendorID = 0;  // PCI ids of the card that the machine boots with
    std::string api = "None";  // or "OpenGL"
    std::string version;       // version of OpenGL and the driver
    int shaderLevel = 0;       // 33 for OpenGL 3.3
    int megabytes = 0;
  };
  Card card;
};

}  // namespace rt
