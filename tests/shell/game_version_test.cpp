/*
 * Checks how version texts are split into three numbers, compared, matched for network play and
 * stored. The numbers decide order and equality, while the text is kept for display and saving.
 * Network compatibility follows ranges of versions instead of equality.
 */
#include "shell/services/game_version.h"

#include "kit/kit.h"
#include "shell/services/serializer.h"

namespace {

using rpg::GameVersion;
using rpg::Serializer;

TEST(GameVersionTest, MissingOrInvalidVersionPartsCountAsZero) {
  struct Case {
    const char* text;
    GameVersion::Numbers numbers;
    const char* shown;
  };
  // A part that isn't a whole int counts as zero, though the shown text keeps it: "1.x.3" gives 1,
  // 0, 3. Spaces and signs around digits are accepted, 2147483648 is one too large for an int, and
  // "010" is ten, not octal eight. A fourth part is cut from the shown text.
  const Case cases[] = {
      {"1.0.40", {1, 0, 40}, "1.0.40"},
      {"1.2", {1, 2, 0}, "1.2"},
      {"1.2.3.4", {1, 2, 3}, "1.2.3"},
      {"1.x.3", {1, 0, 3}, "1.x.3"},
      {"", {0, 0, 0}, ""},
      {"1..3", {1, 0, 3}, "1..3"},
      {"7.", {7, 0, 0}, "7."},
      {" 1 .+2.-3", {1, 2, -3}, " 1 .+2.-3"},
      {"2147483648.2b.1 1", {0, 0, 0}, "2147483648.2b.1 1"},
      {"1.08.010", {1, 8, 10}, "1.08.010"},
  };
  for (const Case& c : cases) {
    GameVersion version(c.text);
    EXPECT_EQ((GameVersion::Numbers{version.major(), version.minor(), version.patch()}), c.numbers) << c.text;
    EXPECT_EQ(version.gameVersion(), c.shown);
    EXPECT_EQ(version.networkVersion(), c.shown);
  }
}

TEST(GameVersionTest, VersionsCompareByNumbersNotText) {
  const char* ascending[] = {"0.9.95", "1.0.8", "1.0.10", "1.1", "2"};
  for (int a = 0; a < 5; ++a) {
    for (int b = 0; b < 5; ++b) {
      EXPECT_EQ(GameVersion(ascending[a]) < GameVersion(ascending[b]), a < b);
      // Clamping turns the distance into a sign: for a = 0 and b = 4, -4 becomes -1, so CompareTo
      // must return exactly -1, 0 or 1.
      EXPECT_EQ(GameVersion(ascending[a]).CompareTo(GameVersion(ascending[b])), std::clamp(a - b, -1, 1));
    }
  }
  EXPECT_TRUE(GameVersion("1.0.40") == GameVersion("1.0.40.7"));
  EXPECT_FALSE(GameVersion("1.0.40") == GameVersion("1.0.41"));
}

TEST(GameVersionTest, PeersAreIncompatibleAcrossBreakingVersions) {
  // Each group is a range whose versions can play together. 1.0.14 and 1.0.15 are neighbours but
  // incompatible, while 1.1.0 and 2.5.1 are compatible.
  const std::vector<std::vector<const char*>> groups = {{"1.0.3"},
                                                        {"1.0.6"},
                                                        {"1.0.7", "1.0.14"},
                                                        {"1.0.15", "1.0.20", "1.0.34"},
                                                        {"1.0.35", "1.0.39"},
                                                        {"1.0.40", "1.0.99"},
                                                        {"1.1.0", "2.5.1"}};
  // Groups are told apart by address, and each pair is tried in both directions, so the answer
  // must be symmetric.
  for (auto& ours : groups)
    for (auto& theirs : groups)
      for (const char* a : ours)
        for (const char* b : theirs)
          EXPECT_EQ(GameVersion(a).IsNetCompatible(GameVersion(b)), &ours == &theirs) << a << " with " << b;
  EXPECT_FALSE(GameVersion("1.1.0").IsNetCompatible({}));
}

TEST(GameVersionTest, StoredFormatNeverChanges) {
  // The stored text keeps the fourth part that gameVersion() drops, so loading and saving again
  // loses nothing.
  EXPECT_EQ(Serializer::Serialize(GameVersion("1.0.40.7")), R"({"fullVersion":"1.0.40.7"})");
  GameVersion loaded = Serializer::Deserialize<GameVersion>(R"({"fullVersion":"1.0.40.7"})").value();
  EXPECT_EQ(loaded.fullVersion(), "1.0.40.7");
  EXPECT_EQ(loaded.gameVersion(), "1.0.40");
  EXPECT_EQ(loaded.patch(), 40);
}

}  // namespace
