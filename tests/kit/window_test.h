#pragma once

#include "kit/kit.h"
#include "kit/ui_driver.h"
#include "ui/framework/window_list.h"

namespace kit {

// A test of windows: the game's tables, English texts and input, and a screen that owns its windows as the game's do.
// A unit is a pixel. No error may be left in the log.
//   auto& ask = Make<rpg::ui::YesNoWindow>("UI/YesNo");
//   ask.OpenWindow();
//   ASSERT_TRUE(ui.Press("Yes"));
class WindowTest : public PeerTest {
 protected:
  WindowTest();
  ~WindowTest() override;

  // A copy of a template on the screen, localised. A window is hooked, and still closed.
  rt::SceneObject& MakeObject(const std::string& pathOrJson);
  template <class T>
  T& Make(const std::string& pathOrJson) {
    return Require<T>(MakeObject(pathOrJson));
  }
  // The first object of this name, also when it is hidden; or its component.
  rt::SceneObject& Named(std::string_view name) const;
  template <class T>
  T& The(std::string_view name) const {
    return Require<T>(Named(name));
  }
  static std::string Selected();  // its name, or nothing

  void Frames(int count = 1);
  // Down in one frame and up in the next.
  void Tap(SDL_Scancode key);
  void Tap(SDL_GameControllerButton button);
  void PlugGamepad();

  rt::SceneObject& screen;
  rpg::ui::WindowList windows;
  Keyboard keyboard;
  std::optional<Gamepad> pad;
  UiDriver ui{[this] { Frames(); }};

 private:
  template <class T>
  static T& Require(rt::SceneObject& object) {
    return *static_cast<T*>(Require(object, T::StaticType()));
  }
  static rt::Object* Require(rt::SceneObject& object, const rt::Type& type);
  int m_files = 0;
};

}  // namespace kit
