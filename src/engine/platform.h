#pragma once

#include "runtime/core/type.h"

namespace vald {

enum class SocialNetworkType { None, Steam, XboxLive, PSN };
RT_ENUM(SocialNetworkType, None, Steam, XboxLive, PSN)

}  // namespace vald

namespace vald::engine {

// The platform that the game runs on. Code asks this class, never the operating system.
class Platform {
 public:
  // "desktop", the default, or "android". False for another name, and after Init: from then on nothing changes.
  static bool Choose(std::string_view name);
  static void Init();
  static void Update() {}  // none of our platforms has work to do in a frame

  static std::string_view name() { return description().name; }
  static std::string_view store() { return description().store; }
  static SocialNetworkType socialNetwork() { return description().socialNetwork; }

  static bool desktop() { return description().desktop; }  // keyboard, mouse and a window in place of a touch screen
  static bool android() { return description().android; }
  static bool ios() { return description().ios; }
  static bool iPad() { return description().iPad; }
  static bool iPhone() { return description().iPhone; }
  static bool tvos() { return description().tvos; }
  static bool wsa() { return description().wsa; }
  static bool isSteam() { return description().isSteam; }
  static bool console() { return description().console; }
  static bool xbox() { return description().xbox; }
  static bool ps() { return description().ps; }
  static bool isSwitch() { return description().isSwitch; }

  struct Description {
    std::string_view name, store;
    SocialNetworkType socialNetwork = SocialNetworkType::None;
    bool desktop = false, android = false, ios = false, iPad = false, iPhone = false, tvos = false, wsa = false;
    bool isSteam = false, console = false, xbox = false, ps = false, isSwitch = false;
  };
  static const Description& description();
};

// How native plug-ins reach the scene.
class Plugins {
 public:
  static void Init() {}  // none of our platforms has one to start
  // Calls `method` with `msg` on every component of the active object named `obj`. Does nothing when there is none.
  static void EngineSendMessage(std::string_view obj, std::string_view method, std::string_view msg);
};

}  // namespace vald::engine
