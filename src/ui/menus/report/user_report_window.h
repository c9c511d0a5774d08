#pragma once

#include <functional>
#include <memory>

#include "engine/web/downloader.h"
#include "runtime/render/texture.h"
#include "ui/framework/window.h"

namespace rt {
class Button;
class Image;
class Slider;
class Text;
class TextField;
class Toggle;
}  // namespace rt

namespace rpg {
class IInputActions;
}

namespace rpg::ui {

struct UserReport;

// UI/ReportWindow: the form for bugs and suggestions. It is a screen of its own: it updates itself, and is destroyed
// when it closes. Until then the screen below ignores the cancel key.
class UserReportWindow : public Window {
  RT_CLASS(UserReportWindow, Window)
 public:
  static constexpr int SCREENSHOT_WIDTH = 1024;
  static constexpr float OK_DISPLAY_TIME = 1, ERROR_DISPLAY_TIME = 2;  // seconds
  using Action = std::function<void()>;

  rt::Ref<rt::TextField> _Subject, _Description, _Email;
  rt::Ref<rt::Toggle> _TypeBug, _TypeSuggestion, _TypePerfomance;
  rt::Ref<rt::Toggle> _AttachScreenshot, _AttachLog, _AttachSave;
  rt::Ref<rt::Image> _ScreenshotIcon;
  rt::Ref<rt::SceneObject> _MainObject, _FormObject, _SubmitProgressObject, _ErrorObject;
  rt::Ref<rt::Text> _SubmitProgressText;
  rt::Ref<rt::Slider> _SubmitProgressSlider;
  rt::Ref<rt::Text> _WrittenText;  // says where the report was saved
  rt::Ref<rt::Button> _ButtonDone;

  // The opener hides its own window for the screenshot, and shows it again afterwards.
  static void ShowReportWindow(IInputActions* input, Action prepareToTakeScreenshot, Action afterScreenshotTaken,
                               Action finished);
  static bool isOpen();

  void UI_Submit();
  void UI_Cancel() { CloseWindow(); }
  void OnUpdate() override;

 private:
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void AfterCloseWindow() override;
  void TakeScreenshotChecked();
  void UpdateScreenshot(bool take);
  UserReport MakeReport();
  void ShowProgress();
  void ShowFailure();

  rt::Ref<IInputActions> m_input;
  Action m_prepareToTakeScreenshotCallback, m_afterScreenshotTakenCallback, m_finishedCallback;
  std::unique_ptr<rt::Texture> m_screenshot;
  std::unique_ptr<vald::engine::Downloader> m_sending;
  bool m_onSubmit = false;
  float m_closeCountdown = 0;
};

}  // namespace rpg::ui
