/*
 * Runs a report from the form to its end. Opening the window takes a screenshot if that is ticked;
 * submitting writes the report to disk and then starts to send it, if there is a server. From then
 * on OnUpdate follows the transfer frame by frame, and its outcome starts a countdown that closes
 * the window. Closing tells the opener through its callback and destroys the object.
 */
#include "ui/menus/report/user_report_window.h"

#include "data/localization.h"
#include "foundation/conversions.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "input/input_actions.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/saves/save_archive.h"
#include "stage/object_creator.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"
#include "ui/menus/report/user_report.h"

RT_DESCRIBE(rpg::ui::UserReportWindow) {
  RT_EDITOR(_Subject, _Description, _Email, _TypeBug, _TypeSuggestion, _TypePerfomance, _AttachScreenshot, _AttachLog,
            _AttachSave, _ScreenshotIcon, _MainObject, _FormObject, _SubmitProgressObject, _ErrorObject,
            _SubmitProgressText, _SubmitProgressSlider, _WrittenText, _ButtonDone);
  RT_CALL(UI_Submit, UI_Cancel);
}

namespace rpg::ui {

// Colours an empty field red until the player has typed something.
static bool CheckFilled(rt::TextField& field) {
  constexpr rt::Color kNormalColor{1, 1, 1, 1}, kErrorColor{1, 0.8f, 0.74f, 1};
  const bool filled = !field.text().empty();
  field.Get<rt::Image>()->_Color = filled ? kNormalColor : kErrorColor;
  return filled;
}

void UserReportWindow::ShowReportWindow(IInputActions* input, Action prepareToTakeScreenshot,
                                        Action afterScreenshotTaken, Action finished) {
  auto* window = ObjectCreator::CreateUserReportWindow<UserReportWindow>();
  if (!window) return;
  window->m_input = input;
  window->m_prepareToTakeScreenshotCallback = std::move(prepareToTakeScreenshot);
  window->m_afterScreenshotTakenCallback = std::move(afterScreenshotTaken);
  window->m_finishedCallback = std::move(finished);
  window->OpenWindow();
}

bool UserReportWindow::isOpen() {
  // AfterCloseWindow destroys the object, so a window that exists counts as open.
  return !rt::World::current().All<UserReportWindow>().empty();
}

void UserReportWindow::OnCreateWindow() {
  Localization::LocalizeUI(&object());
  _Email->object().SetActive(!UserReport::server().empty());  // without a server nobody reads the address
  for (const auto& field : {_Email, _Subject, _Description})
    field->onChange.Add(this, [field](const std::string& text) {
      // Typing only takes the red away. A field that is emptied again isn't marked before the next
      // submit.
      if (!text.empty()) CheckFilled(*field);
    });
  _AttachScreenshot->onChange.Add(this, [this](bool take) { UpdateScreenshot(take); });
}

// ShowReportWindow sets the callbacks before it opens the window, so the opener can hide itself
// for this first screenshot too.
void UserReportWindow::OnOpenWindow() {
  TakeScreenshotChecked();
}

void UserReportWindow::TakeScreenshotChecked() {
  if (_AttachScreenshot->on() && !m_screenshot) UpdateScreenshot(true);
}

void UserReportWindow::AfterCloseWindow() {
  if (m_finishedCallback) m_finishedCallback();
  rt::Destroy(&object());
}

// Takes the screenshot before it returns, so that the player can't send or close the report meanwhile.
void UserReportWindow::UpdateScreenshot(bool take) {
  // Switching the toggle off ends here with no screenshot, and MakeReport then attaches none.
  // Switching it on again takes a new one.
  m_screenshot.reset();
  if (!take) return;
  // The selection is noted before the form is hidden and put back once it is visible again.
  const rt::Ref selected = rt::Focus::selected();
  if (m_prepareToTakeScreenshotCallback) m_prepareToTakeScreenshotCallback();
  _MainObject->SetActive(false);
  // Both the opener's window and this form must be hidden by now, or they would be in the picture.
  m_screenshot = rt::Graphics::Screenshot(SCREENSHOT_WIDTH);
  _MainObject->SetActive(true);
  if (m_afterScreenshotTakenCallback) m_afterScreenshotTakenCallback();
  rt::Focus::Select(selected.get());
  _ScreenshotIcon->_Texture = m_screenshot.get();
}

UserReport UserReportWindow::MakeReport() {
  UserReport report;
  if (_AttachLog->on()) {
    const vald::Bytes log = vald::utils::String::AsciiStringToBytes(vald::LOG::GetLog());
    report.attachments.push_back({"thornquill_log.txt", "text/plain", {log.begin(), log.end()}});
  }
  if (_AttachSave->on()) {
    const vald::Bytes save = App::GetSaveData();
    report.attachments.push_back({"thornquill_save", "text/plain", {save.begin(), save.end()}});
  }
  if (m_screenshot) report.attachments.push_back({"screenshot.png", "image/png", m_screenshot->ToPng()});

  // The first toggle that is on decides; with none on, the type is "unknown".
  const char* type = _TypeBug->on()          ? "bug"
                     : _TypeSuggestion->on() ? "suggestion"
                     : _TypePerfomance->on() ? "perfomance_issue"
                                             : "unknown";
  report.dimensions["Category"] = report.fields["Category"] = type;
  report.summary = _Subject->text();
  report.fields["Description"] = _Description->text();
  report.fields["Email"] = _Email->text();
  return report;
}

void UserReportWindow::UI_Submit() {
  bool filled = true;
  // Doesn't stop at the first empty field, so all of them turn red at once. The email field is
  // hidden without a server and has to be skipped, or its empty text would block every report.
  for (const auto& field : {_Email, _Subject, _Description})
    if (field->object().activeSelf()) filled &= CheckFilled(*field);
  // The flag is set only when the form is filled: an incomplete attempt can be repeated, but a
  // second press after a complete one does nothing.
  if (!filled || std::exchange(m_onSubmit, true)) return;

  _FormObject->SetActive(false);
  try {
    const UserReport report = MakeReport();
    // Writing comes before sending, so the report is still on disk if the transfer fails. If
    // writing throws, nothing is sent.
    _WrittenText->SetText(FormatText(Localization::GetUIText("report_written"), report.Write()));
    m_sending = report.Send();
  } catch (const std::exception&) {
    vald::LOG::Exception("writing a report");
    return ShowFailure();
  }
  _WrittenText->object().SetActive(true);
  _SubmitProgressObject->SetActive(m_sending != nullptr);
  // Without a server, the window stays open until the player has read where the report was saved.
  _ButtonDone->object().SetActive(!m_sending);
  if (!m_sending) UI::Select(_ButtonDone);
}

void UserReportWindow::ShowProgress() {
  // A fraction: 0.25 is shown as "25%".
  _SubmitProgressSlider->SetValue(m_sending->sent());
  _SubmitProgressText->SetText(fmt::format("{:.0f}%", 100 * m_sending->sent()));
  if (!m_sending->done()) return;
  if (m_sending->error()) ShowFailure();
  else m_closeCountdown = OK_DISPLAY_TIME;
  // Without this, OnUpdate would come back here in each frame and restart the countdown, and the
  // window would never close by itself.
  m_sending.reset();
}

// Serves both a failed write and a failed transfer.
void UserReportWindow::ShowFailure() {
  _SubmitProgressObject->SetActive(false);
  _ErrorObject->SetActive(true);
  m_closeCountdown = ERROR_DISPLAY_TIME;
}

void UserReportWindow::OnUpdate() {
  // Real time, so that the countdown also runs while game time stands still.
  const float dt = vald::GameTime::realDeltaTime();
  ManualUpdate(dt);
  if (m_sending) ShowProgress();
  // During the countdown the cancel key is ignored, and the window closes in the frame that uses
  // up the time: 1 second at 0.25 a frame ends in the fourth. Without a countdown the cancel key
  // closes it, even in the middle of a transfer.
  if (m_closeCountdown > 0 ? (m_closeCountdown -= dt) <= 0 : m_input && m_input->cancel().down()) CloseWindow();
}

}  // namespace rpg::ui
