#include "net/listed_game.h"

#include "game/verify_string.h"

namespace rpg {

using rt::net::Read;

constexpr int kMaxPing = 60'000;  // milliseconds; limits what a host claims, since our own ping is added to it

NetServer::Game::Game(NetServer& server, std::shared_ptr<const rt::net::RoomInfo> room)
    : m_server(&server), m_room(std::move(room)) {
  const rt::net::Properties& properties = m_room->properties;
  for (auto [member, key] : {std::pair(&gameName, "gn"),
                             {&ownerID, "C0"},
                             {&ownerName, "pn"},
                             {&pw, "pw"},
                             {&salt1, "sl1"},
                             {&salt2, "sl2"}})
    *member = Read<std::string>(properties, key).value_or("");
  auto byte = [&]<class Enum>(std::string_view key, Enum otherwise) {
    return Enum(Read<std::uint8_t>(properties, key).value_or(std::uint8_t(otherwise)));
  };
  gameRegion = byte("re", CloudRegionCode::none);
  difficulty = byte("gd", game::GameDifficulty::Normal);
  socialNetwork = byte("snet", vald::SocialNetworkType::None);
  gamePing = std::clamp(Read<int>(properties, "pi").value_or(0), 0, kMaxPing);
  blockCrossplay = Read<bool>(properties, "bcplay").value_or(false);
  for (auto levels = unsigned(Read<int>(properties, "hl").value_or(0)); levels; levels >>= 8)
    if (levels & 0xFF) heroLevels.push_back(int(levels & 0xFF));
  if (auto version = Read<std::string>(properties, "gv")) gameVersion.emplace(GameHelpers::SanitizeLine(*version, 12));
  m_netCompatible = GameVersion(server.m_gameVersion).IsNetCompatible(gameVersion);
}

std::string NetServer::Game::customData() const {
  return Read<std::string>(m_room->properties, "data").value_or("");
}

}  // namespace rpg
