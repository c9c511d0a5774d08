/*
 * Checks that a source file under src/ includes only files of its own room or of rooms drawn later
 * in docs/house.md. The drawing is read into a list, and positions in that list decide what is
 * allowed. Both paths are relative, so the test has to run from the directory that holds docs/ and
 * src/.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>

#include "runtime/core/files.h"

namespace {

// The rooms of src/ in the order in which docs/house.md draws them: from the top, and from left to right.
std::vector<std::string> DrawnRooms() {
  constexpr std::size_t kNamesEnd = 37;  // the column where the remarks begin
  const std::string page = rt::ReadFile("docs/house.md");
  // The + 1 skips the line break before the first room. If the text is not found, npos + 1 is 0
  // and reading starts at the top of the page.
  std::istringstream lines(page.substr(page.find("\n    app ") + 1));
  std::vector<std::string> rooms;
  for (std::string line; std::getline(lines, line) && !line.empty();) {
    std::istringstream names(line.substr(0, kNamesEnd));
    for (std::string name; names >> name;) rooms.push_back(name);
  }
  return rooms;
}

TEST(RoomsTest, IncludeOnlyRoomsBelowOrToRight) {
  const std::vector<std::string> rooms = DrawnRooms();
  auto roomOf = [&](const std::string& path) {
    // The slash keeps a room from matching another whose name merely begins with the same letters.
    return std::ranges::find_if(rooms, [&](const std::string& room) { return path.starts_with(room + "/"); });
  };
  for (const auto& file : std::filesystem::recursive_directory_iterator("src")) {
    const std::string path = file.path().string().substr(std::string_view("src/").size());
    // Files directly in src/ belong to no room and are skipped.
    if (!file.is_regular_file() || path.find('/') == path.npos) continue;
    const auto room = roomOf(path);
    ASSERT_NE(room, rooms.end()) << path << " is in no room";
    std::istringstream lines(rt::ReadFile(file.path().string()));
    for (std::string line; std::getline(lines, line);) {
      constexpr std::string_view kInclude = "#include \"";
      // Iterators into one vector compare by position. An include that names no room yields end(),
      // which passes.
      const bool isAllowed = !line.starts_with(kInclude) || roomOf(line.substr(kInclude.size())) >= room;
      EXPECT_TRUE(isAllowed) << path << " may not have " << line;
    }
  }
}

}  // namespace
