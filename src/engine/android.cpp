#include "engine/android.h"

#include <climits>
#include <stdexcept>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"

namespace vald::engine::platforms {

static rt::PerPeer<std::function<JavaObject::Ptr(std::string_view)>> s_bridge;

static JavaObject::Ptr RequireObject(JavaObject::Ptr object) {
  if (!object) throw std::runtime_error("there is no such Java object");
  return object;
}

void Android::SetJavaBridge(std::function<JavaObject::Ptr(std::string_view)> bridge) {
  *s_bridge = std::move(bridge);
}

JavaObject::Ptr Android::ClassForName(std::string_view className) {
  if (!*s_bridge) throw std::runtime_error("this platform has no Java bridge");
  return RequireObject((*s_bridge)("java.lang.Class"))->CallStatic("forName", className);
}

JavaObject::Ptr Android::Cast(const JavaObject::Ptr& source, std::string_view destClass) {
  return RequireObject(ClassForName(destClass))->Call("cast", source);
}

int Android::GetStatusCode(const JavaObject::Ptr& exception, std::string_view castClass) {
  try {
    return RequireObject(Cast(exception, castClass))->CallInt("getStatusCode");
  } catch (const std::exception& error) {
    rt::LogWarning("Failed to cast to ApiException. Error: {0}", error.what());
    return INT_MIN;
  }
}

int Android::GetStatusCode(const JavaObject::Ptr& exception) {
  for (std::string_view castClass : {"com.google.android.gms.common.api.ApiException",
                                     "com.google.games.bridge.TokenResult", "java.lang.IllegalStateException"}) {
    int code = GetStatusCode(exception, castClass);
    if (code == INT_MIN) continue;
    rt::LogInfo("casted to {0} and returnes {1}", castClass, code);
    return code;
  }
  rt::LogInfo("failed to cast returning error code error");
  return 13;
}

}  // namespace vald::engine::platforms
