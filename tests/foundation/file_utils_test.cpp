/*
 * Runs the file helper on real files in the folder of the fixture and checks return values,
 * contents and log lines together. A missing file is an ordinary answer and stays out of the log,
 * whereas an access that fails for another reason returns false and leaves an error there.
 */
#include "foundation/file_utils.h"

#include <filesystem>

#include "kit/kit.h"
#include "runtime/core/files.h"

namespace {

using namespace std::literals;
using vald::Bytes;
using vald::engine::FileUtils;

struct FileUtilsTest : kit::PeerTest {
  FileUtilsTest() { FileUtils::Init(); }
  std::string file = FileUtils::MakeDataFolderPath("sconfig");
};

TEST_F(FileUtilsTest, RelativePathsLieInDataFolder) {
  EXPECT_EQ(file, folder.path() + "/sconfig");
  EXPECT_EQ(FileUtils::MakeDataFolderPath(""), folder.path() + "/");
  EXPECT_EQ(FileUtils::MakeDataFolderPath("/a/b"), "/a/b");
}

TEST_F(FileUtilsTest, ByteOrderMarkSelectsTextEncoding) {
  // The same two characters without a mark, then with the marks of UTF-8, UTF-16 and UTF-32, the
  // latter two in both byte orders. The sv suffix keeps the zero bytes, which would end a C
  // string. The UTF-32 mark FF FE 00 00 begins like the UTF-16 mark FF FE, so the longer one has
  // to be recognised first.
  for (std::string_view stored :
       {"é😀"sv, "\xEF\xBB\xBFé😀"sv, "\xFF\xFE\xE9\0\x3D\xD8\0\xDE"sv, "\xFE\xFF\0\xE9\xD8\x3D\xDE\0"sv,
        "\xFF\xFE\0\0\xE9\0\0\0\0\xF6\1\0"sv, "\0\0\xFE\xFF\0\0\0\xE9\0\1\xF6\0"sv}) {
    Bytes written(stored.begin(), stored.end()), read;
    EXPECT_TRUE(FileUtils::WriteFile(file, written) && FileUtils::ReadFile(file, read));
    EXPECT_EQ(read, written);
    EXPECT_EQ(FileUtils::ReadTextFile(file), "é😀") << stored.size();
  }
  EXPECT_TRUE(FileUtils::WriteFile(file, "é"));
  EXPECT_EQ(rt::ReadFile(file), "é");
}

TEST_F(FileUtilsTest, FailedFileAccessIsLoggedUnlessFileIsMissing) {
  std::string text = "old";
  // Neither a missing file nor a folder counts as a file; both empty the target, so "old" is gone.
  EXPECT_FALSE(FileUtils::ReadFile(file, text) || FileUtils::ReadFile(folder.path(), text));
  EXPECT_FALSE(FileUtils::WriteFile("", "a") || FileUtils::Exists(""));
  EXPECT_TRUE(text.empty() && log.lines().empty());

  EXPECT_FALSE(FileUtils::WriteFile(file + "/below", "a"));
  EXPECT_TRUE(log.Has("unable to write file '" + file + "/below'. error: "));
  // A link to itself can't be resolved, so the existence check itself fails, which differs from a
  // missing file.
  std::filesystem::create_symlink(file, file);
  EXPECT_FALSE(FileUtils::ReadFile(file, text));
  EXPECT_TRUE(log.Has("unable to check is '" + file + "' file exist. error:"));
  EXPECT_FALSE(FileUtils::ReadFile("/proc/self/mem", text));  // a file that can't be read from its start
  EXPECT_TRUE(log.Has("unable to read file '/proc/self/mem'. error: "));
  EXPECT_EQ(log.errors().size(), 3u);
}

TEST_F(FileUtilsTest, AsyncRequestsAreUnsupportedAndFail) {
  int failures = 0;
  for (const std::string& name : {file, ""s}) {
    FileUtils::ReadFileAsync(name, [&](bool success, std::string) { failures += !success; });
    FileUtils::ReadFileAsync(name, [&](bool success, Bytes) { failures += !success; });
    FileUtils::WriteFileAsync(name, "a", [&](bool success) { failures += !success; });
    FileUtils::WriteFileAsync(name, Bytes{1}, nullptr);
  }
  // Two names times three callbacks. The requests without a callback must merely do no harm.
  EXPECT_EQ(failures, 6);
  EXPECT_FALSE(FileUtils::Exists(file));
}

}  // namespace
