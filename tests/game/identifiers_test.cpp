/*
 * Checks random IDs, in a short and a full form, and counted instance IDs. The random ones draw on
 * the generator of the current peer, so the tests create peers of their own to compare seeds; the
 * counted ones continue from a number that is saved.
 */
#include "game/identifiers.h"

#include <set>

#include "foundation/record_json.h"
#include "kit/kit.h"
#include "runtime/core/text.h"

namespace {

using namespace rpg::game;
using IdentifiersTest = kit::PeerTest;

// The scope makes the new peer the current one until the function returns, so its generator starts
// afresh and other peers are not disturbed.
std::string FirstIDOfANewPeer(std::optional<std::uint32_t> seed) {
  rt::Peer peer;
  rt::Peer::Scope scope(peer);
  if (seed) rt::SeedRandom(*seed);
  return UniqueIDGenerator::GenerateID();
}

TEST_F(IdentifiersTest, ShortIdsAreUrlSafeAndUnique) {
  std::set<std::string> ids;
  std::set<char> characters;
  for (int i = 0; i < 1000; ++i) {
    std::string id = UniqueIDGenerator::GenerateID();
    ASSERT_EQ(id.size(), 20u);
    // A character holds 6 bits, so the tenth covers bits 54 to 59. Its last four are the version
    // number 4 of a random GUID, which leaves four possible characters.
    EXPECT_TRUE(std::string_view("EUk0").find(id[9]) != id.npos) << id;  // those that end in the bits 0100
    characters.insert(id.begin(), id.end());
    ids.insert(id);
  }
  EXPECT_EQ(ids.size(), 1000u);
  // A set is sorted by character code, hence the odd order. After 20000 characters all 64 must
  // have turned up.
  EXPECT_EQ(std::string(characters.begin(), characters.end()),
            "-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz");
}

TEST_F(IdentifiersTest, FullIdsAreBase64Guids) {
  for (int i = 0; i < 100; ++i) {
    std::string id = UniqueIDGenerator::GenerateFullID();
    std::vector<std::uint8_t> bytes;
    ASSERT_TRUE(rt::FromBase64(id, bytes)) << id;
    ASSERT_EQ(bytes.size(), 16u);
    EXPECT_TRUE(id.ends_with("=="));
    // The version sits in byte 7 and not 6, because this GUID form stores its third group with the
    // low byte first. Byte 8 begins with the variant bits 10.
    EXPECT_EQ(bytes[7] >> 4, 4);
    EXPECT_EQ(bytes[8] >> 6, 2);
  }
}

TEST_F(IdentifiersTest, OnlySameSeedGivesSameIds) {
  EXPECT_NE(FirstIDOfANewPeer({}), FirstIDOfANewPeer({}));
  EXPECT_NE(FirstIDOfANewPeer(7), FirstIDOfANewPeer(8));
  EXPECT_EQ(FirstIDOfANewPeer(7), FirstIDOfANewPeer(7));
}

TEST_F(IdentifiersTest, InstanceIdsContinueAfterLoad) {
  InstanceIDGenerator fresh;
  // A counter at zero is not written, and the first ID is 1.
  EXPECT_EQ(vald::ToJSON(fresh), "{}");
  EXPECT_EQ(fresh.GenerateInstanceID(), "1");
  EXPECT_EQ(fresh.GenerateInstanceID(), "2");
  EXPECT_EQ(vald::ToJSON(fresh), R"({"lastInstanceID":2})");
  EXPECT_EQ(vald::FromJSON<InstanceIDGenerator>(R"({"lastInstanceID":41})").value().GenerateInstanceID(), "42");
}

}  // namespace
