#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "foundation/saves/games_service.h"

namespace vald::engine::platforms {

// A reference into a phone's Java side, released with its last owner. Java's exceptions are thrown as std::exception.
class JavaObject {
 public:
  using Ptr = std::shared_ptr<JavaObject>;
  virtual ~JavaObject() = default;
  virtual Ptr CallStatic(std::string_view method, std::string_view argument) = 0;
  virtual Ptr Call(std::string_view method, const Ptr& argument) = 0;
  virtual int CallInt(std::string_view method) = 0;
};

// The services that a phone has. Elsewhere nobody can sign in, and what needs Java fails.
class Android {
 public:
  // The callback runs on the main thread, in a later run of its queue, and finds the flag already set.
  static void GooglePlayGames_InitializeAndAuthenticate(bool /*enableSavedGames*/,
                                                        std::function<void(bool success)> authCallback) {
    GamesService::SignIn(std::move(authCallback));
  }
  static bool googlePlayAutentificated() { return GamesService::signedIn(); }

  // The bridge gives the holder of a class's static methods.
  static void SetJavaBridge(std::function<JavaObject::Ptr(std::string_view className)> bridge);
  static JavaObject::Ptr ClassForName(std::string_view className);
  static JavaObject::Ptr Cast(const JavaObject::Ptr& source, std::string_view destClass);

  // The service's status that a Java exception carries: 13, its general error, when it is of no class that has one.
  static int GetStatusCode(const JavaObject::Ptr& exception);
  static int GetStatusCode(const JavaObject::Ptr& exception, std::string_view castClass);  // INT_MIN when it fails
};

}  // namespace vald::engine::platforms
