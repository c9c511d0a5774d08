#include "shell/services/game_version.h"

#include <algorithm>
#include <sstream>

#include "foundation/log.h"
#include "runtime/net/protocol.h"

RT_DESCRIBE(rpg::GameVersion) {
  type.stored("fullVersion", &GameVersion::m_fullVersion).afterRead(&GameVersion::Init);
}

namespace rpg {

// The number may have a sign, and white space around it.
static int NumberOrZero(std::string_view text) {
  std::istringstream in{std::string(text)};
  int number = 0;
  char more;
  return in >> number && !(in >> more) ? number : 0;
}

GameVersion::GameVersion(std::string_view version) : m_fullVersion(version) {
  Init();
}

void GameVersion::Init() {
  try {
    std::string_view text = m_fullVersion;
    std::size_t begin = 0, end = 0;
    for (int& number : m_numbers) {
      end = std::min(text.find('.', begin), text.size());
      number = NumberOrZero(text.substr(begin, end - begin));
      begin = std::min(end + 1, text.size());
    }
    m_gameVersion = text.substr(0, end);
  } catch (...) {
    vald::LOG::Exception("GameVersion");
    SetErrorVersion();
  }
}

std::string GameVersion::shownVersion() const {
  return fmt::format("{}.{}", m_gameVersion, rt::net::kProtocolVersion);
}

void GameVersion::SetErrorVersion() {
  m_numbers = {};
  m_gameVersion = ERROR_GAME_VERSION;
}

bool GameVersion::IsNetCompatible(const std::optional<GameVersion>& other) const {
  if (!other) return false;
  if (*this == *other) return true;
  auto countBreaksUpTo = [](const GameVersion& version) {
    return std::ranges::count_if(INCOMPATIBLE_NET_VERSIONS, [&](Numbers at) { return at <= version.m_numbers; });
  };
  return countBreaksUpTo(*this) > 0 && countBreaksUpTo(*this) == countBreaksUpTo(*other);
}

}  // namespace rpg
