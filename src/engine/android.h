#pragma once

// Only Android uses this file: access to Java and to the phone's system.

#include <functional>
#include <memory>
#include <string_view>

#include "foundation/saves/games_service.h"

namespace vald::engine::platforms {

// A handle to a Java object on a phone, released with its last owner. Java's exceptions are thrown as std::exception.
class JavaObject {
 public:
  using Ptr = std::shared_ptr<JavaObject>;
  virtual ~JavaObject() = default;
  virtual Ptr CallStatic(std::string_view method, std::string_view argument) = 0;
  virtual Ptr Call(std::string_view method, const Ptr& argument) = 0;
  virtual int CallInt(std::string_view method) = 0;
};

// The services of a phone. On other platforms nobody can sign in, and what needs Java fails.
class Android {
 public:
  // Signs in. The callback runs on the main thread, in a later run of its queue, when googlePlayAutentificated()
  // already has the new value.
  static void GooglePlayGames_InitializeAndAuthenticate(bool /*enableSavedGames*/,
                                                        std::function<void(bool success)> authCallback) {
    GamesService::SignIn(std::move(authCallback));
  }
  static bool googlePlayAutentificated() { return GamesService::signedIn(); }

  // `bridge` returns an object through which the static methods of a Java class can be called.
  static void SetJavaBridge(std::function<JavaObject::Ptr(std::string_view className)> bridge);
  static JavaObject::Ptr ClassForName(std::string_view className);
  static JavaObject::Ptr Cast(const JavaObject::Ptr& source, std::string_view destClass);

  // The service's status code in a Java exception; 13, its general error, for an exception of a class without one.
  static int GetStatusCode(const JavaObject::Ptr& exception);
  static int GetStatusCode(const JavaObject::Ptr& exception, std::string_view castClass);  // INT_MIN when it fails
};

}  // namespace vald::engine::platforms
