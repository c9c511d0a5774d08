#pragma once

#include "kit/kit.h"
#include "kit/ui_driver.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"
#include "runtime/ui/rect.h"

namespace ui_test {

using namespace rt;
using Strings = std::vector<std::string>;

// An empty screen on which a unit is a pixel.
class ScreenTest : public kit::PeerTest {
 protected:
  ScreenTest() { Graphics::SetDisplay({.width = 1920, .height = 1080}); }
  ~ScreenTest() override { EXPECT_EQ(log.errors(), Strings()); }

  // Puts a template on the screen, and opens it if it is a dialog.
  SceneObject& Show(const std::string& json) {
    std::string path = fmt::format("Test/shown{}", ++m_files);
    AddFile(path + ".object.json", json);
    auto* original = Resources::Load<SceneObject>(path);
    if (!original) throw std::runtime_error(log.errors().at(0));
    SceneObject& copy = *world.Copy(*original, &screen.transform());
    if (SceneObject* veil = copy.Find("Veil")) veil->SetActive(true);
    return copy;
  }
  // The first of this name, also when it is hidden.
  template <class T = SceneObject>
  T& The(std::string_view name) {
    SceneObject* found = nullptr;
    screen.Visit([&](SceneObject& object) { return object.name() == name && (found = &object); });
    if (!found) throw std::runtime_error(fmt::format("there is no {}", name));
    if constexpr (std::is_same_v<T, SceneObject>) return *found;
    else return *found->Get<T>();
  }
  Vec2 MiddleOf(std::string_view name) { return The<Rect>(name).ToScreen({}); }
  static std::string Selected() { return Focus::selected() ? Focus::selected()->name() : ""; }
  Strings Heard() { return std::exchange(heard, {}); }

  World& world = World::current();
  SceneObject& screen = *world.Copy(*Resources::Load<SceneObject>("UI/Kit/screen"));
  kit::UiDriver ui;
  Strings heard;

 private:
  int m_files = 0;
};

}  // namespace ui_test
