#pragma once

#include <gtest/gtest.h>

#include "kit/devices.h"
#include "runtime/ui/focus.h"

namespace kit {

// Works the interface as a player would. A path like "YesNo/Yes" names the one visible object that has these names in
// its path, in this order, and is called like the last. What fails says why: missing, ambiguous, disabled or covered.
//   ASSERT_TRUE(ui.Press("YesNo/Yes"));
class UiDriver {
 public:
  UiDriver() = default;  // feeds rt::Focus itself, and runs no frames
  // Through mouse and keyboard, for a game that reads them; `frame` runs one frame of it.
  explicit UiDriver(std::function<void()> frame) : m_frame(std::move(frame)) {}

  testing::AssertionResult Press(std::string_view path);  // scrolls to it and clicks
  testing::AssertionResult Hover(std::string_view path);
  testing::AssertionResult Drag(std::string_view from, std::string_view to);
  testing::AssertionResult Type(std::string_view path,
                                std::string_view text);  // in place of the field's text; then Tab
  void Move(rt::Side side);
  void Submit();

  static rt::SceneObject* Find(std::string_view path);  // none unless there is just one
  static std::string Read(std::string_view path);       // its visible texts, with " " between; or why not, in <>
  static std::string Dump();                            // a line for each text and control that shows
  static std::vector<std::string> Offers();             // the paths of all controls that can be pressed now

 private:
  static std::vector<rt::SceneObject*> Matches(std::string_view path);
  static testing::AssertionResult Aim(std::string_view path, rt::Vec2& pixel, bool mustBeUsable);
  void Point(rt::Vec2 pixel);
  void Button(rt::Vec2 pixel, bool down);
  void Tap(SDL_Scancode key);

  std::function<void()> m_frame;
  Mouse m_mouse;
  Keyboard m_keyboard;
};

}  // namespace kit
