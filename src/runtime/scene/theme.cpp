/*
 * Keeps the entries of "theme.json" for each peer and reads them for code through the content
 * reader.
 */
#include "runtime/scene/theme.h"

#include <map>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/content_reader.h"

namespace rt {

Theme::Entry* Theme::Find(std::string_view name) {
  struct State {
    State() {
      Json file = Resources::ReadJson("theme.json");
      if (auto* members = file.GetIf<Json::Object>())
        for (auto& [key, json] : *members) entries[key].json = std::move(json);
    }
    // Find hands out pointers into this map, which stay valid because its nodes don't move.
    std::map<std::string, Entry, std::less<>> entries;
  };
  static PerPeer<State> state;
  auto found = state->entries.find(name);
  return found == state->entries.end() ? nullptr : &found->second;
}

void Theme::Read(std::string_view name, const Type& type, void* value) {
  // The "$" gives the name the form that content uses for references.
  CatchAndLog("theme.json", [&] { ContentReader().Read(type, value, "$" + std::string(name)); });
}

}  // namespace rt
