#include "shell/build_settings.h"

#include "runtime/core/peer.h"
#include "runtime/scene/resources.h"

namespace rpg {

namespace {

struct State {
  rt::Json file = rt::Resources::ReadJson("settings.json");
};
rt::PerPeer<State> s;

}  // namespace

std::string BuildSettings::Get(std::string_view name) {
  const rt::Json* value = s->file.Get(name);
  return value && value->If<std::string>() ? *value->If<std::string>() : std::string();
}

void BuildSettings::Set(std::string_view name, std::string value) {
  if (!s->file.If<rt::Json::Object>()) s->file = rt::Json::Object();
  s->file.Set(name, std::move(value));
}

}  // namespace rpg
