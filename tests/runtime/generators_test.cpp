#include <sys/inotify.h>
#include <unistd.h>

#include <filesystem>

#include "kit/kit.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/scene_object.h"

namespace {

using rt::Resources;
using Texts = std::vector<std::string>;

// A sketch is the name of an object. It gives a template and a note.
Resources::GeneratedFiles FromSketch(const Resources::Source& source) {
  rt::LogInfo("deriving {}", source.path);
  if (source.text.empty()) throw std::runtime_error("an empty sketch");
  std::string note = "plain";
  Resources::Read(source.path + ".extra.txt", note);
  Resources::GeneratedFiles files;
  files[".object.json"] = fmt::format(R"({{"name": "{}"}})", source.text);
  files[".note.txt"] = note;
  return files;
}
const Resources::RegisteredGenerator s_sketches(".sketch", &FromSketch);

using GeneratorsTest = kit::PeerTest;

TEST_F(GeneratorsTest, FilesAreGeneratedOnceUnlessTheyExist) {
  AddFile("v1.0/box.sketch", "Box");
  AddFile("v1.0/keg.sketch", "Keg");
  AddFile("v1.0/box.note.txt", "by hand");

  auto* box = Resources::Load<rt::SceneObject>("v1.0/box");
  ASSERT_TRUE(box);
  EXPECT_EQ(box->name(), "Box");
  EXPECT_EQ(Resources::Load<rt::TextAsset>("v1.0/box.note")->text(), "by hand");
  EXPECT_FALSE(Resources::Load<rt::TextAsset>("v1.0/box.other"));
  EXPECT_EQ(log.lines(), Texts{"deriving v1.0/box"});
}

TEST_F(GeneratorsTest, ListingFolderGeneratesOnlyFilesOfThatFolder) {
  AddFile("Rooms/hall.sketch", "Hall");
  AddFile("Yards/well.sketch", "Well");
  EXPECT_EQ(Resources::List("Rooms", rt::TypeOf<rt::SceneObject>()), Texts{"Rooms/hall"});
  EXPECT_EQ(Resources::ListFiles("Rooms/"),
            (Texts{"Rooms/hall.note.txt", "Rooms/hall.object.json", "Rooms/hall.sketch"}));
  EXPECT_EQ(log.lines(), Texts{"deriving Rooms/hall"});
}

TEST_F(GeneratorsTest, ListingFolderOpensNoOtherFolder) {
  for (const char* name : {"/Rooms", "/Yards"}) std::filesystem::create_directory(folder.path() + name);
  Resources::SetRoot(folder.path());
  const int openings = inotify_init1(IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(openings, (folder.path() + "/Yards").c_str(), IN_OPEN), 0);
  char event[1024];
  Resources::ListFiles("Rooms/");
  EXPECT_LT(read(openings, event, sizeof event), 0);
  Resources::ListFiles("Yards/");
  EXPECT_GT(read(openings, event, sizeof event), 0);
  close(openings);
}

TEST_F(GeneratorsTest, BrokenSourceIsReportedOnceWithItsFile) {
  AddFile("Rooms/hall.sketch", "");
  for (int i = 0; i < 2; ++i) EXPECT_FALSE(Resources::Load<rt::SceneObject>("Rooms/hall"));
  EXPECT_EQ(log.errors().size(), 1u);
  EXPECT_TRUE(log.Has("Rooms/hall.sketch: an empty sketch"));
}

}  // namespace
