#include "data/localization.h"
#include "kit/kit.h"
#include "kit/window_check.h"
#include "runtime/scene/resources.h"
#include "runtime/ui/font.h"
#include "runtime/ui/rect.h"

namespace {

using WindowsTest = kit::PeerTest;

TEST_F(WindowsTest, EveryWindowFitsEveryScreenInEveryLanguage) {
  std::vector<std::string> paths;
  for (std::string file : rt::Resources::ListFiles()) {
    if (!file.starts_with("UI/") || !file.ends_with(".object.json") || file.find("/Kit/") != file.npos) continue;
    file.resize(file.find('.'));
    if (rt::Resources::Load<rt::Rect>(file)) paths.push_back(file);
  }
  ASSERT_FALSE(paths.empty());
  for (std::string language : {"en-US", "de-DE", "ja-JP"}) {  // the last: English texts in another font
    rpg::Localization::Init(language, {}, rt::Resources::Load<rt::Font>("Game/Fonts/" + language));
    for (const std::string& path : paths)
      EXPECT_EQ(kit::WindowFaults(path), std::vector<std::string>()) << path << " in " << language;
  }
  EXPECT_EQ(log.errors(), std::vector<std::string>());
}

}  // namespace
