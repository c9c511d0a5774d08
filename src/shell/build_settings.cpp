#include "shell/build_settings.h"

#include <cstdio>

#include "runtime/core/peer.h"
#include "runtime/core/text.h"
#include "runtime/scene/resources.h"

namespace rpg {

namespace {

struct SettingsFile {
  rt::Json file = rt::Resources::ReadJson("settings.json");
};
rt::PerPeer<SettingsFile> s_settings;

}  // namespace

std::string BuildSettings::Get(std::string_view name) {
  const rt::Json* value = s_settings->file.Get(name);
  return value && value->GetIf<std::string>() ? *value->GetIf<std::string>() : std::string();
}

int BuildSettings::brokenLine() {
  std::string text, error;
  rt::Json none;
  int line = 0;
  if (rt::Resources::Read("settings.json", text) && !rt::Json::Parse(rt::WithoutByteOrderMark(text), none, &error))
    std::sscanf(error.c_str(), "line %d", &line);
  return line;
}

void BuildSettings::Set(std::string_view name, std::string value) {
  if (!s_settings->file.GetIf<rt::Json::Object>()) s_settings->file = rt::Json::Object();
  s_settings->file.Set(name, std::move(value));
}

}  // namespace rpg
