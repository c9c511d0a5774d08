#pragma once

#include <compare>

#include "runtime/core/type.h"

namespace rpg {

// "major.minor.patch", ordered by these three numbers alone. Where there may be no version, use a std::optional.
class GameVersion {
  RT_STRUCT(GameVersion)
 public:
  static constexpr std::string_view ERROR_GAME_VERSION = "-.-.-";

  // Each of these versions can't play online with any older one.
  using Numbers = std::array<int, 3>;
  static constexpr Numbers INCOMPATIBLE_NET_VERSIONS[] = {{1, 0, 7}, {1, 0, 15}, {1, 0, 35}, {1, 0, 40}, {1, 1, 0}};

  GameVersion() = default;
  explicit GameVersion(std::string_view version);  // a missing part, or one that is no number, counts as 0

  const std::string& fullVersion() const { return m_fullVersion; }
  const std::string& gameVersion() const { return m_gameVersion; }  // the first three parts, numbers or not
  const std::string& networkVersion() const { return m_gameVersion; }
  // As players see it, with the network protocol's version at the end: games that refuse to play together differ in it.
  // The lobby lists only games with our protocol.
  std::string shownVersion() const;
  int major() const { return m_numbers[0]; }
  int minor() const { return m_numbers[1]; }
  int patch() const { return m_numbers[2]; }

  bool operator==(const GameVersion& other) const { return m_numbers == other.m_numbers; }
  std::strong_ordering operator<=>(const GameVersion& other) const { return m_numbers <=> other.m_numbers; }
  int CompareTo(const GameVersion& other) const { return (*this > other) - (*this < other); }

  // Whether the two versions can play together online: none of the breaks above lies between them. Versions before the
  // first break play only with themselves.
  bool IsNetCompatible(const std::optional<GameVersion>& other) const;

 private:
  void Init();
  void SetErrorVersion();

  std::string m_fullVersion;
  std::string m_gameVersion;
  Numbers m_numbers{};
};

}  // namespace rpg

template <>
struct std::hash<rpg::GameVersion> {
  std::size_t operator()(const rpg::GameVersion& v) const noexcept { return v.major() ^ v.minor() ^ v.patch(); }
};
