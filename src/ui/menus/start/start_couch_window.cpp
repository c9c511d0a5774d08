#include "ui/menus/start/start_couch_window.h"

#include "data/localization.h"
#include "foundation/game_time.h"
#include "input/action_set.h"
#include "input/game_input.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/saves/saves.h"
#include "ui/framework/hints/control_hint.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"
#include "ui/menus/pictures/hero_customisation_render.h"
#include "ui/menus/slots/game_saves.h"

RT_DESCRIBE(rpg::ui::StartCouchWindow) {
  RT_EDITOR(_Players, _CountDownObject, _CountDownText);
}

RT_DESCRIBE_NESTED(rpg::ui::StartCouchWindow, UIPlayer) {
  RT_EDITOR(_PlayerObject, _PressToSelectObject, _SelectedObject, _ReadyObject, _TextJoin, _TextHero, _HeroImage);
}

namespace rpg::ui {

static constexpr float kCountDownSeconds = 3;  // seconds

void StartCouchWindow::OnOpenWindow() {
  using enum ControlInfo::ControlType;
  Clear();
  UI::ClearSelection();
  SetPlayerCount(4);
  _CountDownObject->SetActive(false);
  GameInput::SetInputTo(nullptr);
  SetControlInfos(m_survivalMode ? std::vector{Apply, Close} : std::vector{ChangeCharacter, Apply, Close});
  UpdateControlInfoPanel();
  m_state = State::Init;
}

void StartCouchWindow::SetPlayerCount(int playerCount) {
  m_playerCount = std::clamp(playerCount, 2, 4);
  for (int slot = 0; slot < std::ssize(m_players); ++slot) {
    _Players[slot]._PlayerObject->SetActive(slot < m_playerCount);
    if (slot < m_playerCount) ControlHint::UpdateAllHints(_Players[slot]._PlayerObject, true);
  }
}

void StartCouchWindow::Clear() {
  for (int slot = 0; slot < std::ssize(m_players); ++slot) Reset(slot);
  m_actions.clear();
}

void StartCouchWindow::Reset(int slot) {
  m_players[slot] = {};
  SetState(slot, PlayerState::Empty);
}

// Frees the player's gamepad: anybody can join with it, also after it has been unplugged and plugged in again.
void StartCouchWindow::Leave(int slot) {
  for (const auto& set : GameInput::inputActions())
    if (set.get() == m_players[slot].choice.input) set->RemoveAllJoystics();
  Reset(slot);
}

void StartCouchWindow::SetState(int slot, PlayerState state) {
  m_players[slot].state = state;
  const UIPlayer& shown = _Players.at(slot);
  shown._PressToSelectObject->SetActive(state == PlayerState::Empty);
  shown._SelectedObject->SetActive(state != PlayerState::Empty);
  shown._ReadyObject->SetActive(state == PlayerState::Ready);
  ShowHowToJoin();
}

// Names the devices that can still join: there is only one keyboard.
void StartCouchWindow::ShowHowToJoin() const {
  const IInputActions* keyboard = GameInput::counchPlayerKNMInput();
  const bool taken = std::ranges::any_of(m_players, [&](auto& player) { return player.choice.input == keyboard; });
  for (const UIPlayer& place : _Players)
    place._TextJoin->SetText(Localization::GetUIText(taken ? "couch_join_gamepad" : "couch_join"));
}

void StartCouchWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  if (!m_actions.empty()) {
    auto action = std::move(m_actions.front());
    m_actions.pop_front();
    action();
  }
  // Waits for a frame: the press that opened the window must not join a player.
  if (m_state == State::Init) m_actions.push_back([this] { m_state = State::Default; });
  if (m_state == State::WaintForStart) return CountDown(dt);
  for (int slot = 0; slot < m_playerCount && m_state == State::Default; ++slot) {
    if (m_players[slot].state != PlayerState::Empty) ReadPlayerInput(slot);
    else if (Join(slot)) return;
  }
  CheckDisconnectedJoystics();
}

bool StartCouchWindow::Join(int slot) {
  const IInputAction& submit = GameInput::singlePlayerInput()->submit();
  if (!submit.down()) return false;
  for (const auto& controller : submit.GetInputControllers())
    if ((m_players[slot].choice.input = ActionsFor(controller))) {
      SelectHero(slot);
      return true;
    }
  return false;
}

IInputActions* StartCouchWindow::ActionsFor(const std::shared_ptr<IController>& controller) const {
  for (const Player& player : m_players)
    if (player.choice.input && player.choice.input->HasController(controller)) return nullptr;
  if (controller->inputType() == InputType::Keyboard) return GameInput::counchPlayerKNMInput();
  if (controller->inputType() != InputType::Joystick) return nullptr;

  for (IInputActions* actions : GameInput::counchPlayerInputs()) {
    if (actions->hasJoystick() ||
        std::ranges::any_of(m_players, [&](auto& one) { return one.choice.input == actions; }))
      continue;
    actions->AddJoystic(controller);
    return actions;
  }
  return nullptr;
}

void StartCouchWindow::ReadPlayerInput(int slot) {
  const IInputActions& input = *m_players[slot].choice.input;
  constexpr double kDoublePress = 0.5;  // seconds
  const double now = vald::GameTime::realTime();
  auto count = [&](PlayerState state) { return std::ranges::count(m_players, state, &Player::state); };
  if (input.submit().down() && now - std::exchange(m_players[slot].lastPress, now) > kDoublePress) {
    // While nobody else has joined, submit doesn't undo "Ready" on the keyboard: a friend may press it there to join.
    // Changing the hero does.
    const bool waitsAlone = input.hasKeyboard() && count(PlayerState::Empty) == std::ssize(m_players) - 1;
    const bool undoes = m_players[slot].state == PlayerState::Ready && !waitsAlone;
    SetState(slot, undoes ? PlayerState::Set : PlayerState::Ready);
  }

  // Any of these buttons changes the hero, as in every other window; the hint shows them.
  const bool change = input.uiAction1().down() || input.tabLeft().down() || input.tabRight().down();
  if (startGame && count(PlayerState::Ready) >= 2 && count(PlayerState::Set) == 0) {
    _CountDownObject->SetActive(true);
    m_onStartTime = 0;
    m_state = State::WaintForStart;
    CountDown(0);
  } else if (change) {
    SelectHero(slot);
  }
}

void StartCouchWindow::SelectHero(int slot) {
  m_state = State::SelectingHero;
  onHeroSelected = [this, slot](int heroIndex, App::Customisation look) { SetHero(slot, heroIndex, look); };
  onHeroSelectionDone = [this, slot] {
    GameInput::SetInputTo(nullptr);
    m_actions.push_back([] {});
    m_actions.push_back([this, slot] {
      if (m_players[slot].state == PlayerState::Empty) Leave(slot);
      m_state = State::Default;
    });
    UpdateControlInfoPanel();
  };
  m_actions.push_back([this, slot] {
    GameInput::SetInputTo(m_players[slot].choice.input);
    std::vector<int> taken;
    for (const Player& player : m_players) taken.push_back(player.choice.saveIndex);
    selectHero(taken);
  });
}

void StartCouchWindow::SetHero(int slot, int heroIndex, App::Customisation customisation) {
  const auto hero = heroIndex < 0 ? nullptr : App::LoadHeroFromSave(heroIndex);
  if (hero && !customisation) customisation = hero->customisation;
  Player& player = m_players[slot];
  player.choice.saveIndex = heroIndex;
  player.choice.customisation = customisation;
  player.picture = HeroCustomisationRender::Render(customisation.value_or(gameitem::Hero::Customisation()),
                                                   HeroCustomisationRender::kSmallPixels);
  _Players[slot]._HeroImage->_Texture = player.picture.get();
  _Players[slot]._TextHero->SetText(GameSaves::LevelText(hero ? hero->level() : 1));
  SetState(slot, PlayerState::Set);
}

void StartCouchWindow::CountDown(float dt) {
  m_onStartTime += dt;
  _CountDownText->SetText(
      FormatText(Localization::GetUIText("couch_countdown"), int(std::ceil(kCountDownSeconds - m_onStartTime))));
  if (m_onStartTime < kCountDownSeconds) return;

  std::vector<App::CouchPlayer> players;
  for (const Player& player : m_players)
    if (player.state == PlayerState::Ready) players.push_back(player.choice);
  Clear();
  _CountDownObject->SetActive(false);
  m_state = State::Started;
  startGame(players);
}

void StartCouchWindow::CheckDisconnectedJoystics() {
  if (m_state != State::Init && m_state != State::Default) return;
  for (int slot = 0; slot < m_playerCount; ++slot)
    if (const IInputActions* input = m_players[slot].choice.input)
      if (!input->hasJoystick() && input->mode() == InputActionsMode::ControllerOnly) Leave(slot);
}

}  // namespace rpg::ui
