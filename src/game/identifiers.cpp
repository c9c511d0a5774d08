#include "game/identifiers.h"

#include <algorithm>

#include "foundation/md5.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/core/text.h"

RT_DESCRIBE(rpg::game::InstanceIDGenerator) {
  type.stored("lastInstanceID", &InstanceIDGenerator::lastInstanceID);
}

namespace rpg::game {

constexpr std::size_t kIDLength = 20;  // letters: the first 15 bytes in Base64

static rt::PerPeer<std::array<std::uint8_t, 16>> s_idSeed;

// A random GUID of RFC 4122, its first three fields little-endian.
static std::array<std::uint8_t, 16> NewGuid() {
  std::array<std::uint8_t, 16> bytes = *s_idSeed;
  rt::RandomEngine& engine = rt::randomEngine();
  for (std::uint8_t& byte : bytes) byte ^= std::uint8_t(engine());
  bytes[7] = (bytes[7] & 0x0f) | 0x40;  // version 4
  bytes[8] = (bytes[8] & 0x3f) | 0x80;  // the variant
  return bytes;
}

void UniqueIDGenerator::SeedFromSaves(vald::ByteView saves) {
  std::ranges::copy(vald::crypto::MD5::Compute(saves), s_idSeed->begin());
}

std::string UniqueIDGenerator::GenerateID() {
  std::string id = GenerateFullID().substr(0, kIDLength);
  std::ranges::replace(id, '/', '_');
  std::ranges::replace(id, '+', '-');
  return id;
}

// The tenth character contains the GUID's version, and the next one its variant. Testing them rejects ids that people
// have given to objects, such as "npc_royal_smith_shop".
bool UniqueIDGenerator::IsID(std::string_view text) {
  return text.size() == kIDLength &&
         std::ranges::all_of(text, [](unsigned char it) { return std::isalnum(it) || it == '-' || it == '_'; }) &&
         std::string_view("EUk0").find(text[9]) != text.npos &&
         std::string_view("CGKOSWaeimquy26-").find(text[10]) != text.npos;
}

std::string UniqueIDGenerator::GenerateFullID() {
  return rt::ToBase64(NewGuid());
}

std::string InstanceIDGenerator::GenerateInstanceID() {
  lastInstanceID = int(unsigned(lastInstanceID) + 1);  // a save may hold any number
  return std::to_string(lastInstanceID);
}

}  // namespace rpg::game
