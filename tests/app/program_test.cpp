#include <sys/wait.h>

#include <filesystem>

#include "kit/kit.h"
#include "runtime/core/files.h"

namespace {

namespace fs = std::filesystem;

// The program and its script, as a shell sees them.
struct ProgramTest : testing::Test {
  kit::TemporaryFolder home;
  std::string said;

  int Shell(const std::string& command) {
    int status = std::system(fmt::format("cd '{}' && ({}) >out 2>err", home.path(), command).c_str());
    said = rt::ReadFile(home.path() + "/err");
    return WEXITSTATUS(status);
  }
  int Game(const std::string& words, const std::string& variables = {}) {
    fs::path program = fs::read_symlink("/proc/self/exe").replace_filename("thornquill");
    // fontconfig links its patterns by offsets, which the leak check can't follow.
    return Shell(fmt::format(
        "echo leak:libfontconfig.so >known; export LSAN_OPTIONS=suppressions=$PWD/known:print_suppressions=0; "
        "XDG_DATA_HOME=$PWD/own {} '{}' {}",
        variables, program.string(), words));
  }
  bool Has(const std::string& file) const { return fs::exists(home.path() + "/" + file); }
};

TEST_F(ProgramTest, HeadlessRunLeavesPlayersSavesAlone) {
  const std::string trial = "--headless --frames 40 --slot 2 --location level_camp";
  EXPECT_EQ(Game(trial), 0) << said;
  EXPECT_FALSE(Has("own"));
  EXPECT_EQ(Game(trial + " --data here"), 0) << said;
  EXPECT_TRUE(Has("here/thornquill_save") && !Has("own"));
  EXPECT_NE(rt::ReadFile(home.path() + "/here/log.txt").find("starting single. save=2"), std::string::npos);
}

TEST_F(ProgramTest, FailsWithMessageWithoutDisplay) {
  EXPECT_EQ(Game("--frames 3", "SDL_VIDEODRIVER=none"), 1);
  EXPECT_NE(said.find("needs a display"), std::string::npos) << said;
}

// As when the player logs out, or the machine is shut down.
TEST_F(ProgramTest, SavesGameOnTermination) {
  EXPECT_EQ(Game("--headless --slot 0 --location level_woods --data here & game=$!; "
                 "until grep -qs 'loading complete' here/log.txt; do sleep 0.1; done; sleep 1; "
                 "cp here/thornquill_save arrival; kill $game; wait $game"),
            0)
      << said;
  EXPECT_NE(rt::ReadFile(home.path() + "/here/thornquill_save"), rt::ReadFile(home.path() + "/arrival"));
}

// With tools that only note what they are asked, and a game that says where it runs.
TEST_F(ProgramTest, LaunchScriptWorksViaSymlinkAndAfterFolderMoveOrUpgrade) {
  ASSERT_EQ(Shell(fmt::format(
                R"(mkdir -p first/scripts tools && cp '{0}/play' first && cp '{0}/scripts/build.sh' first/scripts
    tool() {{ printf '#!/bin/sh\n%s\n' "$2" >tools/$1; chmod +x tools/$1; }}
    tool dpkg-query 'case "$*" in *fluid*) exit 1; esac; echo ok installed'
    tool sudo 'exit 1'
    tool game 'echo "$PWD $*" >&2'
    tool stat 'echo owner'
    tool id 'echo 1000'
    tool cache 'printf "%s=%s\n" CMAKE_HOME_DIRECTORY:INTERNAL "$PWD" CMAKE_ROOT:INTERNAL "$PWD"/../cmake* \
      pkgcfg_lib_LIBRARIES_a-b:FILEPATH "$PWD"/../lib* pkgcfg_lib_LIBRARIES_m:FILEPATH m-NOTFOUND'
    tool cmake 'mkdir -p build/release; touch build/release/build.ninja; cache >build/release/CMakeCache.txt'
    tool ninja 'cache | cmp -s build/release/CMakeCache.txt && cp ../tools/game build/release/thornquill'
    mkdir 'cmake 1' lib1; ln -s first/play link)",
                fs::current_path().string())),
            0)
      << said;
  const std::pair<const char*, bool> calls[] = {{"./link", true},
                                                {"mv first second && second/play", true},
                                                {"mv 'cmake 1' 'cmake 2' && second/play", true},
                                                {"mv lib1 lib2 && second/play", true},
                                                {"SUDO_USER=owner second/play", false}};
  for (auto [call, buildsAnew] : calls) {
    EXPECT_EQ(Shell(fmt::format("export PATH=$PWD/tools:$PATH; {} --picture a.png", call)), 0) << said;
    EXPECT_TRUE(said.ends_with(home.path() + " --picture a.png\n")) << said;
    EXPECT_EQ(said.find("fluid") != said.npos, call == calls[0].first) << "asks once for what isn't necessary";
    EXPECT_EQ(said.find("Building the game") != said.npos, buildsAnew) << call;
  }
}

}  // namespace
