#include "runtime/core/files.h"

#include <malloc.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <thread>

#include "kit/full_disk.h"
#include "kit/kit.h"
#include "runtime/core/archive.h"
#include "runtime/core/json.h"

extern "C" [[gnu::weak]] std::size_t __sanitizer_get_current_allocated_bytes();

namespace {

std::size_t HeapInUse() {
  if (__sanitizer_get_current_allocated_bytes) return __sanitizer_get_current_allocated_bytes();
  return mallinfo2().uordblks + mallinfo2().hblkhd;
}

using Names = std::vector<std::string>;

struct FilesTest : kit::PeerTest {
  std::string path = rt::dataFolder() + "/save";
  void Save(std::string_view bytes) { rt::WriteFile(path, bytes, rt::Previous::Keep); }
};

TEST_F(FilesTest, SaveFileKeepsPreviousVersion) {
  EXPECT_THROW(rt::ReadFile(path), std::runtime_error);
  const std::string first("one\0two", 7), second(100000, 'x');
  Save(first);
  EXPECT_FALSE(rt::IsFile(rt::PreviousFilePath(path)));
  Save(second);
  EXPECT_EQ(rt::ReadFile(rt::PreviousFilePath(path)), first);
  Save("");
  EXPECT_EQ(rt::ReadFile(path), "");
  EXPECT_EQ(rt::ReadFile(rt::PreviousFilePath(path)), second);
  rt::WriteFile(path + "2", "any other file");
  rt::WriteFile(path + "2", "keeps none");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(rt::dataFolder()), {}), 3);
}

TEST_F(FilesTest, WritingThroughSymlinkKeepsSymlink) {
  const std::string link = path, folder = rt::dataFolder() + "/elsewhere";
  std::filesystem::create_directory(folder);
  std::filesystem::create_symlink("elsewhere/second", link);
  std::filesystem::create_symlink(folder + "/real", folder + "/second");
  for (std::string_view bytes : {"first", "second", "third"}) Save(bytes);
  EXPECT_TRUE(std::filesystem::is_symlink(link) && std::filesystem::is_symlink(folder + "/second"));
  EXPECT_EQ(rt::ReadFile(folder + "/real"), "third");
  EXPECT_EQ(rt::ReadFile(folder + "/real.previous"), "second");
  EXPECT_EQ(rt::ReadFile(rt::PreviousFilePath(link)), "second");
}

TEST_F(FilesTest, FailedWriteThrowsAndChangesNothing) {
  EXPECT_THROW(rt::WriteFile(rt::dataFolder() + "/nowhere/save", "text"), std::runtime_error);
  Save("older");
  Save("good");

  {
    kit::FullDisk disk(10);
    EXPECT_THROW(Save("more than there is room for"), std::runtime_error);
  }
  EXPECT_EQ(rt::ReadFile(path), "good");
  EXPECT_EQ(rt::ReadFile(rt::PreviousFilePath(path)), "older");
}

TEST_F(FilesTest, FileStaysCompleteWhenWriterIsKilled) {
  const std::string contents[] = {std::string(300000, 'a'), std::string(200000, 'b')};
  Save(contents[0]);
  for (int round = 0; round < 20; ++round) {
    pid_t writer = fork();
    ASSERT_GE(writer, 0);
    if (writer == 0)
      for (int i = 0;; ++i) Save(contents[i % 2]);
    usleep(unsigned(round) * 700);
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);
    std::string found = rt::ReadFile(path);
    ASSERT_TRUE(found == contents[0] || found == contents[1]) << found.size() << " bytes in round " << round;
  }
}

TEST_F(FilesTest, ConcurrentWritesLeaveCompleteFile) {
  auto write = [&](char letter) {
    for (int i = 0; i < 30; ++i) {
      EXPECT_NO_THROW(Save(std::string(100000, letter)));
      EXPECT_EQ(rt::ReadFile(path).size(), 100000u);
    }
  };
  std::jthread other(write, 'a');
  write('b');
}

TEST(SafePath, RejectsPathsOutsideRoot) {
  for (const char* path : {"a", "Items/item_torch", "Locations/level_camp.location"}) EXPECT_TRUE(rt::IsSafePath(path));
  for (const char* path : {"", "/etc/passwd", "../a", "a/../../b", "a\\b", "C:a", "a\nb"})
    EXPECT_FALSE(rt::IsSafePath(path)) << path;
}

rt::Archive Saves(std::string password) {
  rt::Archive archive(std::move(password));
  for (const char* name : {"saves/1/game", "saves/1/locations/höhle", "saves/10/game", "account/settings"})
    archive.Set(name, std::string("the text of ") + name);
  return archive;
}

TEST(Archive, EntriesSurviveRoundTrip) {
  for (const char* password : {"", "secret"}) {
    rt::Archive archive = rt::Archive::FromBytes(Saves(password).ToBytes(), password);
    EXPECT_EQ(*archive.Get("saves/1/locations/höhle"), "the text of saves/1/locations/höhle");
    archive.Set("saves/10/game", "replaced");
    archive.Set("empty", "");
    archive.RemoveFolder("saves/1");
    EXPECT_TRUE(archive.Remove("account/settings"));
    EXPECT_FALSE(archive.Remove("saves"));

    archive = rt::Archive::FromBytes(archive.ToBytes(), password);
    EXPECT_EQ(archive.names(), (Names{"saves/10/game", "empty"}));
    EXPECT_EQ(*archive.Get("saves/10/game"), "replaced");
    EXPECT_EQ(*archive.Get("empty"), "");
  }
  EXPECT_EQ(rt::Archive().ToBytes().size(), 22u);
  EXPECT_EQ(rt::Archive::FromBytes(rt::Archive().ToBytes()).names(), Names{});
}

TEST(Archive, ManyLargeTextsAreCompressedInOrder) {
  rt::Archive archive("secret");
  Names names;
  auto textOf = [](const std::string& name) {
    std::string text;
    for (int line = 0; line < 5000; ++line) text += fmt::format("line {} of {}\n", line, name);
    return text;
  };
  for (int i = 0; i < 30; ++i) archive.Set(names.emplace_back(fmt::format("saves/{}/game", i)), "old");
  archive.ToBytes();
  for (int i = 29; i > 0; --i) archive.Set(names[std::size_t(i)], textOf(names[std::size_t(i)]));
  const std::string bytes = archive.ToBytes();
  EXPECT_LT(bytes.size(), 30 * textOf(names[0]).size() / 4);
  const rt::Archive read = rt::Archive::FromBytes(bytes, "secret");
  EXPECT_EQ(read.names(), names);
  EXPECT_EQ(read.Get(names[0]), "old");
  for (int i = 1; i < 30; ++i) EXPECT_EQ(read.Get(names[std::size_t(i)]), textOf(names[std::size_t(i)]));
}

TEST(Archive, WrongPasswordOrTruncatedFileIsRejected) {
  const std::string bytes = Saves("secret").ToBytes();
  EXPECT_THROW(rt::Archive::FromBytes(bytes), std::runtime_error);
  EXPECT_THROW(rt::Archive::FromBytes(bytes, "guess"), std::runtime_error);
  for (std::size_t size = 1; size < bytes.size(); size += 7)
    EXPECT_THROW(rt::Archive::FromBytes(bytes.substr(0, size), "secret"), std::runtime_error) << size;
}

TEST(Archive, FlippedBitInContentLosesAtMostOneEntry) {
  const std::string good = Saves("secret").ToBytes();
  const Names names = Saves("secret").names();
  EXPECT_EQ(rt::Archive::FromBytes(good, "secret").damage(), "");
  auto whole = [&](const rt::Archive& archive) {
    return std::ranges::count_if(names, [&](auto& name) { return archive.Get(name) == "the text of " + name; });
  };
  for (std::size_t at = 0; at < good.size(); ++at) {
    SCOPED_TRACE(at);
    rt::Archive archive;
    try {
      archive = rt::Archive::FromBytes(std::string(good).replace(at, 1, 1, char(good[at] ^ 0x10)), "secret");
    } catch (const std::runtime_error&) {
      ASSERT_GE(at, good.find("PK\1\2")) << "only the list of entries can take them all";
      continue;
    }
    ASSERT_GE(whole(archive), std::ssize(names) - !archive.damage().empty());
    archive.Set("new", "text");
    rt::Archive next = rt::Archive::FromBytes(archive.ToBytes(), "secret");
    ASSERT_EQ(whole(next), whole(archive));
    ASSERT_EQ(next.damage(), "");
  }
}

TEST(Archive, OverlappingEntriesAreRejected) {
  rt::Archive one;
  one.Set("0", "text");
  std::string bytes = one.ToBytes();
  const std::size_t list = bytes.find("PK\1\2"), end = bytes.find("PK\5\6");
  std::string line = bytes.substr(list, end - list), last = bytes.substr(end);
  line[21] = 1;  // its packed size grows by 256 bytes
  bytes.resize(list);
  for (char name : {'0', '1', '2', '3'}) bytes += line.replace(46, 1, 1, name);
  last[8] = last[10] = 4;
  last[12] = char(4 * line.size());
  EXPECT_THROW(rt::Archive::FromBytes(bytes + last), std::runtime_error);
}

TEST(Archive, SmallFileCannotExhaustMemory) {
  rt::Archive archive;
  EXPECT_FALSE(archive.Set("too large", std::string(rt::Archive::kMaxEntrySize + 1, ' ')));
  for (int i = 0; i < 5; ++i) archive.Set(std::to_string(i), std::string(rt::Archive::kMaxEntrySize, ' '));
  std::string bytes = archive.ToBytes();
  std::size_t before = HeapInUse();
  rt::Archive read = rt::Archive::FromBytes(bytes);
  EXPECT_LT(HeapInUse(), before + rt::Archive::kMaxEntrySize);
  EXPECT_EQ(read.Get("4")->size(), rt::Archive::kMaxEntrySize);

  rt::Archive full;
  for (std::size_t i = 0; i < rt::Archive::kMaxEntries; ++i) ASSERT_TRUE(full.Set(std::to_string(i), ""));
  EXPECT_TRUE(!full.Set("one more", "") && full.Set("0", "changed"));
  bytes = full.ToBytes();
  EXPECT_EQ(rt::Archive::FromBytes(bytes).Get("0"), "changed") << "what was written is read";
  const std::size_t first = bytes.find("PK\1\2"), end = bytes.rfind("PK\5\6");
  std::string twice = bytes.substr(0, end) + bytes.substr(first);
  for (int at : {8, 10}) twice[twice.size() - 22 + at + 1] *= 2;  // the count of the list's lines
  const auto listSize = std::uint32_t(2 * (end - first));
  std::memcpy(&twice[twice.size() - 10], &listSize, 4);
  EXPECT_THROW(rt::Archive::FromBytes(twice), std::runtime_error);

  std::string list = "[{}";
  for (int i = 0; i < 300000; ++i) list += ",{}";
  rt::Json tree;
  EXPECT_FALSE(rt::Json::Parse(list + "]", tree));
}

}  // namespace
