#include "game/location/object_makers.h"

#include <algorithm>

#include "game/identifiers.h"

namespace rpg::location {

// Replaces colons: an id with a colon belongs to a slot in a dungeon's room.
static std::string LoidPrefix(std::string_view maker) {
  std::string prefix = std::string(maker) + '+';
  std::ranges::replace(prefix, ':', '.');
  return prefix;
}

std::string NewLoidMadeBy(std::string_view maker) {
  return LoidPrefix(maker) + game::UniqueIDGenerator::GenerateID();
}

bool IsMadeBy(std::string_view maker, std::string_view loid) {
  return loid.starts_with(LoidPrefix(maker));
}

std::string_view MakerOf(std::string_view loid) {
  const std::size_t end = loid.find('+');
  return end == loid.npos ? std::string_view() : loid.substr(0, end);
}

}  // namespace rpg::location
