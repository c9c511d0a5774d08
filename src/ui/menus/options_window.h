#pragma once

#include <optional>
#include <string>
#include <vector>

#include "input/control_type.h"
#include "shell/settings.h"
#include "ui/framework/window.h"

namespace rt {
class AudioSource;
class Rect;
class ScrollView;
class Slider;
class TextField;
class Toggle;
}  // namespace rt

namespace rpg::ui {

class ControlSlot;
class ListControl;
class YesNoWindow;

// UI/Options. Its controls change the settings at once; the screen that opened the window saves them when it closes.
class OptionsWindow : public Window {
  RT_CLASS(OptionsWindow, Window)
 public:
  struct Language {
    RT_STRUCT(Language)
    std::string _LanguageCode;
    rt::Ref<rt::Toggle> _Toggle;
  };

  rt::Ref<rt::Toggle> _ToggleControls, _ToggleGraphics, _ToggleAudio, _ToggleGame, _ToggleLanguage;
  // Says where the language can be changed. Shown when that isn't possible here.
  rt::Ref<rt::SceneObject> _LanguageNote;

  // --- controls
  rt::Ref<rt::SceneObject> _ControlsObject;         // the list of key bindings
  rt::Ref<rt::SceneObject> _ControlsObjectConsole;  // without a keyboard: a picture of the gamepad instead
  rt::Ref<rt::Transform> _ControlsParent, _GamepadMap1Point;
  std::vector<ControlType> _Controls;
  rt::Ref<rt::SceneObject> _GamepadHeading;  // heading of the rows' gamepad column; hidden without a gamepad
  rt::Ref<rt::ScrollView> _ControlsScrollRect;
  rt::Ref<rt::Slider> _ControllerDeadZone;
  rt::Ref<rt::AudioSource> _ButtonSound;
  rt::Ref<rt::Rect> _BlockPanel;  // covers the window while a row waits for the new key

  // --- graphics
  rt::Ref<rt::Toggle> _LightWay, _Bloom, _ColorGrading, _Fullscreen, _60FPS, _VSync;
  rt::Ref<ListControl> _Antialiasing, _Resolution;
  rt::Ref<rt::SceneObject> _ResolutionObject, _ApplyGraphicsChangesObject;
  rt::Ref<YesNoWindow> _ConfirmGraphicsChangesWindow;

  // --- sounds, game, languages
  rt::Ref<rt::Slider> _SoundVolume, _MusicVolume;
  rt::Ref<rt::TextField> _PlayerName;
  rt::Ref<rt::Toggle> _AutoAttack, _CoopIndicator, _FriendlyKick, _ShowMoveStick, _DisableTouches, _AllowCrossplay;
  std::vector<Language> _Languages;
  rt::Ref<rt::ScrollView> _LanguagesScrollRect;  // null while all languages fit

  static OptionsWindow* Create(rt::Transform& parent, bool gameMode);  // localised and ready to open
  void Init(bool gameMode);  // gameMode: a game is running, so the language can't be changed

  bool OnCancel() override;
  void ManualUpdate(float dt) override;

  void UI_SelectTab(std::string tabName);
  void UI_ApplyGraphicsChanges();
  void UI_SetControlsToDefault();
  void UI_SetLanguage(std::string languageCode);

  // Each updates a tab from the current settings.
  void UpdateControls();
  void UpdateGraphics();
  void UpdateSounds();
  void UpdateGame();
  void UpdateLanguages();

  static void AutoOnToggle(const rt::Toggle* selected, rt::Toggle& toggle);
  static rt::Routine OpenInFileBrowser(std::string filePath);  // opens the file's folder, after five seconds

 private:
  // A new resolution that the player hasn't confirmed yet.
  struct UnconfirmedResolution {
    App::IGraphics before;
    double end;  // in real time: game time stands still under the pause window
  };

  void OnOpenWindow() override;
  void OnCloseWindow() override;

  void InitTabs(bool gameMode);
  void InitControls();
  void InitGraphics();
  void InitGame();
  void InitLanguages();
  auto graphicsToggles() const;
  auto gameToggles() const;
  void UpdateControlSlots();
  void OnListening(bool listening, rt::Rect* prompt);
  void TurnTab(int by);
  void RevertResolution();

  std::vector<rt::Ref<rt::Toggle>> m_toggles;  // the tabs that the player can switch to
  std::vector<rt::Ref<ControlSlot>> m_controlSlots;
  int m_shownGamepad = -1;  // the id of the gamepad whose buttons the rows name; -1 for none
  AutoScroll m_controlsAutoScroll;
  rt::Ref<rt::Transform> m_listenObjParent;
  std::optional<UnconfirmedResolution> m_unconfirmedResolution;
  std::string m_initialConfirmGraphicsChangesWindowText;
};

}  // namespace rpg::ui
