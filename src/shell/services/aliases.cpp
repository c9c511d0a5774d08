#include "shell/services/aliases.h"

RT_DESCRIBE(rpg::Aliases) {
  type.stored("aliases", &Aliases::aliases);
}

namespace rpg {

std::string Aliases::GetID(std::string_view alias) const {
  const std::string* id = alias.empty() ? nullptr : aliases.Get(alias);
  return id ? *id : std::string(alias);
}

}  // namespace rpg
