// The scripted player's eyes and fingers, and its work on the screen. What it does in a location is in
// player_verbs.cpp.
#include "kit/player.h"

#include "app/scene_flow.h"
#include "characters/hero/hero.h"
#include "game/game.h"
#include "game/location/location.h"
#include "input/im_controller.h"
#include "input/touch/touch_providers.h"
#include "kit/play_test.h"
#include "runtime/input/devices.h"
#include "runtime/render/camera.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/focus.h"
#include "stage/game_item_components.h"
#include "stage/game_item_object.h"
#include "ui/framework/window.h"
#include "ui/hud/shop/shop_window.h"
#include "world/interaction/hero_interaction_object.h"

namespace kit {

using rpg::ControlType;
using rpg::location::ILocationObject;
using rt::Side;
using rt::Vec2;
using rt::Vec3;

namespace {

constexpr auto kNoButton = SDL_CONTROLLER_BUTTON_INVALID;
constexpr auto kRightTrigger = SDL_CONTROLLER_BUTTON_MAX;

struct Binding {
  ControlType control;
  SDL_Scancode key;
  SDL_GameControllerButton button;
};

// What a player has learned from the hints.
constexpr Binding kBindings[] = {
    {ControlType::MoveLeft, SDL_SCANCODE_A, kNoButton},
    {ControlType::MoveRight, SDL_SCANCODE_D, kNoButton},
    {ControlType::MoveUp, SDL_SCANCODE_W, kNoButton},
    {ControlType::MoveDown, SDL_SCANCODE_S, kNoButton},
    {ControlType::Action, SDL_SCANCODE_SPACE, SDL_CONTROLLER_BUTTON_A},
    {ControlType::Block, SDL_SCANCODE_LSHIFT, SDL_CONTROLLER_BUTTON_LEFTSHOULDER},
    {ControlType::Dig, SDL_SCANCODE_F, SDL_CONTROLLER_BUTTON_RIGHTSHOULDER},
    {ControlType::Skill1, SDL_SCANCODE_Q, SDL_CONTROLLER_BUTTON_X},
    {ControlType::Skill2, SDL_SCANCODE_E, SDL_CONTROLLER_BUTTON_Y},
    {ControlType::Skill3, SDL_SCANCODE_R, SDL_CONTROLLER_BUTTON_B},
    {ControlType::QuickPanel1, SDL_SCANCODE_1, SDL_CONTROLLER_BUTTON_DPAD_UP},
    {ControlType::QuickPanel2, SDL_SCANCODE_2, SDL_CONTROLLER_BUTTON_DPAD_RIGHT},
    {ControlType::QuickPanel3, SDL_SCANCODE_3, SDL_CONTROLLER_BUTTON_DPAD_DOWN},
    {ControlType::QuickPanel4, SDL_SCANCODE_4, SDL_CONTROLLER_BUTTON_DPAD_LEFT},
    {ControlType::DialogAnswer1, SDL_SCANCODE_1, SDL_CONTROLLER_BUTTON_X},
    {ControlType::DialogAnswer2, SDL_SCANCODE_2, SDL_CONTROLLER_BUTTON_Y},
    {ControlType::DialogAnswer3, SDL_SCANCODE_3, SDL_CONTROLLER_BUTTON_B},
    {ControlType::Pause, SDL_SCANCODE_ESCAPE, SDL_CONTROLLER_BUTTON_START},
    {ControlType::Inventory, SDL_SCANCODE_I, SDL_CONTROLLER_BUTTON_BACK},
    {ControlType::Character, SDL_SCANCODE_C, kNoButton},
    {ControlType::Journal, SDL_SCANCODE_J, kNoButton},
    {ControlType::Quests, SDL_SCANCODE_L, kNoButton},
    {ControlType::Map, SDL_SCANCODE_M, kRightTrigger},
    {ControlType::Info, SDL_SCANCODE_V, SDL_CONTROLLER_BUTTON_Y},
    {ControlType::SocialMenu, SDL_SCANCODE_T, SDL_CONTROLLER_BUTTON_LEFTSTICK},
    {ControlType::SocialMenu2, SDL_SCANCODE_G, SDL_CONTROLLER_BUTTON_RIGHTSTICK},
    {ControlType::MoveToChestBackpack, SDL_SCANCODE_F, SDL_CONTROLLER_BUTTON_X},
    {ControlType::SellAll, SDL_SCANCODE_X, SDL_CONTROLLER_BUTTON_Y},
    {ControlType::Submit, SDL_SCANCODE_RETURN, SDL_CONTROLLER_BUTTON_A},
    {ControlType::Cancel, SDL_SCANCODE_ESCAPE, SDL_CONTROLLER_BUTTON_B},
    {ControlType::TabLeft, SDL_SCANCODE_Q, SDL_CONTROLLER_BUTTON_LEFTSHOULDER},
    {ControlType::TabRight, SDL_SCANCODE_E, SDL_CONTROLLER_BUTTON_RIGHTSHOULDER},
    {ControlType::UIAction1, SDL_SCANCODE_F, SDL_CONTROLLER_BUTTON_X},
    {ControlType::UIAction2, SDL_SCANCODE_R, SDL_CONTROLLER_BUTTON_Y},
    {ControlType::Up, SDL_SCANCODE_UP, SDL_CONTROLLER_BUTTON_DPAD_UP},
    {ControlType::Down, SDL_SCANCODE_DOWN, SDL_CONTROLLER_BUTTON_DPAD_DOWN},
    {ControlType::Left, SDL_SCANCODE_LEFT, SDL_CONTROLLER_BUTTON_DPAD_LEFT},
    {ControlType::Right, SDL_SCANCODE_RIGHT, SDL_CONTROLLER_BUTTON_DPAD_RIGHT},
};

struct MouseBinding {
  ControlType control;
  int button;
  const char* path;  // to press, where no button does it
};

constexpr MouseBinding kMouseBindings[] = {{ControlType::Block, SDL_BUTTON_RIGHT, {}},
                                           {ControlType::Dig, SDL_BUTTON_MIDDLE, {}},
                                           {ControlType::Skill1, 0, "QuickPanel/Skill1"},
                                           {ControlType::Skill2, SDL_BUTTON_X2, {}},
                                           {ControlType::QuickPanel1, 0, "QuickPanel/Item1"},
                                           {ControlType::QuickPanel2, 0, "QuickPanel/Item2"},
                                           {ControlType::QuickPanel3, 0, "QuickPanel/Item3"},
                                           {ControlType::QuickPanel4, 0, "QuickPanel/Item4"},
                                           {ControlType::Inventory, 0, "OpenBackpack"},
                                           {ControlType::Character, 0, "OpenSkills"},
                                           {ControlType::Quests, 0, "OpenQuests"},
                                           {ControlType::Journal, 0, "OpenJournal"},
                                           {ControlType::Map, 0, "OpenMap"},
                                           {ControlType::Pause, 0, "OpenPause"},
                                           {ControlType::Cancel, 0, "Close"}};

constexpr ControlType kMoves[] = {ControlType::Up, ControlType::Down, ControlType::Left,
                                  ControlType::Right};  // by Side

// The first move of the shortest way from one control to another.
std::optional<Side> FirstMove(rt::Control& from, const rt::Control& to) {
  std::vector<std::pair<rt::Control*, std::optional<Side>>> reached{{&from, {}}};
  for (std::size_t i = 0; i < reached.size(); ++i) {
    auto [control, first] = reached[i];
    if (control == &to) return first;
    for (Side side : {Side::Up, Side::Down, Side::Left, Side::Right}) {
      rt::Control* next = control->UsesMove(side) ? nullptr : control->FindNeighbour(side);
      bool known = std::ranges::count(reached, next, [](auto& entry) { return entry.first; });
      if (next && !known && next->object().activeInHierarchy()) reached.emplace_back(next, first.value_or(side));
    }
  }
  return {};
}

}  // namespace

Player::Player(PlayTest& test, Machine& machine, Hands hands, int heroIndex)
    : m_test(test), m_machine(machine), m_hands(hands), m_heroIndex(heroIndex) {}

void Player::SitDown() {
  const GamepadModel own{.vendor = 1,
                         // by this number the game recognises the gamepad when it is plugged in again
                         .product = std::uint16_t(m_heroIndex)};
  if (m_hands == Hands::Gamepad) Do([&] { m_gamepad = std::make_unique<Gamepad>(own); });
}

void Player::StandUp() {
  m_order = nullptr;
  m_held.clear();
  m_gamepad.reset();
  m_lastPress = -1;  // the next start's clock begins at 0
}

// Pads are plugged in in the order of their players.
std::shared_ptr<rpg::IController> Player::PresentGamepad(int number) {
  return rpg::GameInput::IMController::Create(rt::Devices::current().gamepads.connected().at(number));
}

void Player::SwapDevices(Player& other) {
  for (Player* player : {this, &other}) player->Rest();
  std::swap(m_hands, other.m_hands);
  std::swap(m_heroIndex, other.m_heroIndex);
  std::swap(m_gamepad, other.m_gamepad);
}

void Player::OnFrame() {
  ++m_frame;
  if (!m_held.empty() || m_stick != Vec2{} || m_wentByClick) m_lastTouch = m_frame;
  if (m_gamepad && hasWornStick) m_gamepad->LeftStick(WornStick());
  m_stickBefore = m_stick;
  if (isPlaying()) Do([this] { WatchForBlows(); });
  if (m_strolling != Vec2{}) Stroll(m_strolling);
  if (m_order && m_machine.isRunning()) Do(std::ref(m_order));  // it keeps its chance from frame to frame
}

// Where a worn stick stands in this frame.
Vec2 Player::WornStick() {
  constexpr Vec2 kRest{0.12f, -0.1f};
  constexpr float kReach = 0.8f, kSwingBack = -0.3f, kNoise = 0.02f;
  std::uniform_real_distribution noise(-kNoise, kNoise);
  const bool swings = m_stick == Vec2{} && m_stickBefore != Vec2{};
  const Vec2 place = m_stick != Vec2{} ? m_stick * kReach : swings ? m_stickBefore * kSwingBack : kRest;
  return place + Vec2{noise(m_attention), noise(m_attention)};
}

// --- reading

bool Player::isPlaying() const {
  return m_machine.isRunning() && Do([&] {
           return App::state() == App::State::Game && !App::isLoadingShown() && App::game()->onLocation() &&
                  rpg::gameobject::GameItemObject::GetByLOID(heroID());
         });
}

std::string Player::locationID() const {
  return Do([] { return App::game() ? App::game()->currentLocationID() : ""; });
}

std::string Player::heroID() const {
  return Do([&] {
    auto hero = App::game() ? App::game()->GetLocalHero(m_heroIndex) : nullptr;
    return hero ? hero->instanceID() : "";
  });
}

rpg::gameitem::Hero& Player::hero() const {
  if (heroID().empty()) GiveUp("a hero");
  return *Do([&] { return App::game()->GetLocalHero(m_heroIndex); });
}

static ILocationObject* Find(std::string_view loid) {
  return App::game() && App::game()->onLocation() ? App::game()->location()->GetObject(loid) : nullptr;
}

Vec3 Player::position() const {
  return PlaceOf(heroID());
}

Vec3 Player::PlaceOf(std::string_view loid) const {
  rt::Peer::Scope scope(m_machine.peer());
  if (!Find(loid)) GiveUp(fmt::format("{}, which isn't there", loid));
  return Vec3(Find(loid)->transform().position);
}

bool Player::Alive(std::string_view loid) const {
  ILocationObject* object = Find(loid);
  auto* target = object ? object->behaviorAs<rpg::location::ITarget>() : nullptr;
  return object && object->active() && (!target || target->alive());
}

std::string Player::NearestOf(const std::function<bool(ILocationObject&)>& wanted, float radius) const {
  rt::Peer::Scope scope(m_machine.peer());
  if (!Find(heroID())) return {};
  std::string nearest;
  for (Vec3 here = position(); ILocationObject * object : App::game()->location()->GetAllLocationObjects()) {
    float distance = Distance(here, Vec3(object->transform().position));
    if (distance >= radius || !Alive(object->loid()) || !wanted(*object)) continue;
    radius = distance;
    nearest = object->loid();
  }
  return nearest;
}

std::string Player::Nearest(std::string_view itemID) const {
  auto wanted = [&](ILocationObject& object) { return object.gameItem()->itemID().starts_with(itemID); };
  return NearestOf(wanted, INFINITY);
}

int Player::Has(std::string_view itemID) const {
  rt::Peer::Scope scope(m_machine.peer());
  int count = App::game()->HasQuestItem(itemID);
  for (auto& slot : hero().backpack().slots())
    if (!slot.empty() && slot.item()->itemID() == itemID) count += slot.amount();
  auto isIt = [&](const auto& worn) { return worn && worn->itemID() == itemID; };
  return count + isIt(hero().weapon()) + isIt(hero().hat()) + isIt(hero().shield());
}

bool Player::steers() const {
  return m_stick.Length() > 0.3f || std::ranges::any_of(m_held, IsStep);
}

bool Player::IsStep(ControlType control) {
  return control >= ControlType::MoveLeft && control <= ControlType::MoveDown;
}

float Player::handsOff() const {
  return float(m_frame - m_lastTouch) * PlayTest::kFrame;
}

std::string Player::LastPresses() const {
  std::string presses = heroID() + ":";
  for (const auto& [frame, name] : m_presses)
    presses += fmt::format(" {} {:.1f},", name, float(m_frame - frame) * PlayTest::kFrame);
  return presses;
}

std::string Player::Read(std::string_view path) const {
  return Do([&] { return UiDriver::Read(path); });
}

bool Player::Sees(std::string_view path) const {
  return Do([&] { return UiDriver::Find(path) != nullptr; });
}

// --- fingers

void Player::Touch(ControlType control, bool down) {
  if (down == bool(std::ranges::count(m_held, control))) return;
  if (down) m_held.push_back(control);
  else std::erase(m_held, control);
  if (down) m_presses.emplace_back(m_frame, rt::EnumName(control));
  if (m_presses.size() > 20) m_presses.pop_front();
  if (down && (control == ControlType::Submit || control == ControlType::Action))
    m_lastPress = Do([] { return rt::Clock::current().unscaledTime; });
  if (m_hands == Hands::MouseAlone) return TouchByMouse(control, down);

  const Binding* binding = std::ranges::find(kBindings, control, &Binding::control);
  if (binding == std::end(kBindings) || (m_gamepad && binding->button == kNoButton))
    throw std::logic_error("these hands have nothing for " + rt::EnumName(control));
  if (!m_gamepad) down ? m_machine.keyboard().Press(binding->key) : m_machine.keyboard().Release(binding->key);
  else if (binding->button == kRightTrigger) m_gamepad->Pull(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, down);
  else down ? m_gamepad->Press(binding->button) : m_gamepad->Release(binding->button);
}

// Its right button also puts down what the hero carries, and lets go of a block.
void Player::TouchByMouse(ControlType control, bool down) {
  const Mouse& mouse = m_machine.mouse();
  auto* figure = Do([this] { return rpg::gameobject::GameItemObject::GetByLOID<rpg::gameobject::Hero>(heroID()); });
  if (control == ControlType::Action) {
    const bool handsFull =
        figure && (figure->isCarrying() || figure->state() == rpg::gameobject::Hero::State::PushPull);
    if (down && figure && !handsFull) return Click(position() + figure->transform().forward() + rt::kUp * 0.4f);
    control = ControlType::Block;
  }
  if (control == ControlType::TabLeft || control == ControlType::TabRight) {
    constexpr const char* kTabs[] = {"_BuyToggle", "_SellToggle", "_UpgradeToggle"};
    auto isOn = [&](const char* tab) { return Do([&] { return UiDriver::Find(tab)->Get<rt::Toggle>()->on(); }); };
    const auto at = std::ranges::find_if(kTabs, isOn) - kTabs + (control == ControlType::TabLeft ? 2 : 1);
    return down ? WithMouse(kTabs[at % 3], &UiDriver::Press) : void();
  }
  const MouseBinding* binding = std::ranges::find(kMouseBindings, control, &MouseBinding::control);
  if (binding == std::end(kMouseBindings)) throw std::logic_error("the mouse has nothing for " + rt::EnumName(control));
  if (binding->button) down ? mouse.Press(binding->button) : mouse.Release(binding->button);
  else if (down && control == ControlType::Cancel && Sees("Dismiss")) WithMouse("Dismiss", &UiDriver::Press);
  else if (down) WithMouse(binding->path, &UiDriver::Press);
}

void Player::Hold(ControlType control) {
  Touch(control, true);
}

void Player::Release(ControlType control) {
  Touch(control, false);
}

void Player::Tap(ControlType control) {
  m_order = nullptr;
  Hold(control);
  m_test.Frames();
  if (m_machine.isRunning()) Release(control);
  m_test.Frames();
}

void Player::Steer(Vec2 direction) {
  constexpr float kAside = 0.38f;  // the sine of a sixteenth of a turn: keys know eight directions
  direction = direction.Normalized();
  if (direction != Vec2{}) m_wentByClick = false;
  if (m_gamepad) {
    m_stick = direction;
    return m_gamepad->LeftStick(hasWornStick ? WornStick() : direction);
  }
  if (m_hands == Hands::MouseAlone) return Stroll(direction);
  Touch(ControlType::MoveRight, direction.x > kAside);
  Touch(ControlType::MoveLeft, direction.x < -kAside);
  Touch(ControlType::MoveUp, direction.y > kAside);
  Touch(ControlType::MoveDown, direction.y < -kAside);
}

// By clicks well ahead, the first at once; it stops by one at its own feet.
void Player::Stroll(Vec2 direction) {
  const Vec2 before = std::exchange(m_strolling, direction);
  if (!isPlaying() || (direction == Vec2{} ? before == Vec2{} : before != Vec2{} && !Due())) return;
  ClickGround(position() + Vec3{direction.x, 0, direction.y} * 2.5f);
}

static rt::Camera* Eye() {
  rt::Camera* eye = nullptr;
  for (rt::Camera* camera : rt::World::current().All<rt::Camera>())
    if (camera->enabled() && !camera->_Target && (!eye || camera->_Order < eye->_Order)) eye = camera;
  return eye;
}

std::optional<Vec2> Player::PixelOf(Vec3 point) const {
  rt::Camera* eye = Eye();
  if (!eye) return {};
  Vec3 seen = eye->WorldToViewport(point), pixel = eye->WorldToScreen(point);
  if (seen.x < 0 || seen.x > 1 || seen.y < 0 || seen.y > 1 || seen.z < 0) return {};
  return Vec2{pixel.x, pixel.y};
}

void Player::Click(Vec3 point) {
  if (auto pixel = Do([&] { return PixelOf(point); })) m_machine.mouse().Click(*pixel);
  m_lastPress = Do([] { return rt::Clock::current().unscaledTime; });
}

bool Player::TakesClicks(Vec2 pixel) const {
  const rt::SceneObject* above = rt::Focus::HitAt(pixel);
  if (!above || !above->Get<vald::ui::LocalTouchProvider>()) return true;
  const auto objects = rpg::gameobject::TouchRaycastTarget::FindObjects(Eye()->ScreenRay(pixel));
  return std::ranges::any_of(objects, [this](const rpg::gameobject::GameItemObject* thing) {
    const auto* tool = dynamic_cast<const rpg::gameobject::HeroInteractionObject*>(thing);
    return thing->loid() != heroID() && (!tool || tool->availableForInteraction()) &&
           !App::game()->IsInHand(thing->loid());
  });
}

// Rather a little farther than short of it.
void Player::ClickGround(Vec3 goal) {
  const Vec3 onwards = (goal - position()).Normalized();
  for (float aside : {0.0f, 0.6f, 1.2f, 1.8f})
    for (float turn : {0, 45, -45, 90, -90, 135, -135, 180}) {
      const auto pixel = Do([&] { return PixelOf(goal + rt::Quat::Euler(0, turn, 0) * onwards * aside); });
      if (pixel && !Do([&] { return TakesClicks(*pixel); })) return m_machine.mouse().Click(*pixel);
      if (aside == 0) break;
    }
}

void Player::Rest() {
  m_order = nullptr;
  LetGo();
}

void Player::LetGo() {
  Steer({});
  while (!m_held.empty()) Release(m_held.back());
}

// --- waiting

void Player::Wait(float seconds) {
  m_test.Wait(seconds);
}

void Player::Until(std::string_view what, const Condition& done, float seconds) {
  for (; !Do(done); seconds -= PlayTest::kFrame) {
    if (seconds < 0) GiveUp(what);
    m_test.Frames();
  }
}

void Player::GiveUp(std::string_view what) const {
  rt::Peer::Scope scope(m_machine.peer());
  std::string where = "in the scene " + rt::World::current().activeScene().name();
  if (Find(heroID())) {
    Vec3 at = position();
    where += fmt::format(" at ({:.1f}, {:.1f}, {:.1f}) with health {}, carrying", at.x, at.y, at.z, hero().health());
    for (auto& slot : hero().backpack().slots())
      where += slot.empty() ? " -" : fmt::format(" {}*{}", slot.item()->itemID(), slot.amount());
  }
  std::string picture = m_machine.PictureOfFailure();
  throw std::runtime_error(fmt::format("\nThe player wanted {}, and is stuck {}.\nIt sees {}:\n{}The last events:\n{}",
                                       what, where, picture, UiDriver::Dump(), m_machine.LastEvents(12)));
}

// --- on the screen

rt::Control* Player::Await(std::string_view path) {
  rt::Control* control = nullptr;
  auto usable = [&] {
    rt::SceneObject* object = UiDriver::Find(path);
    control = object ? object->GetInParents<rt::Control>() : nullptr;
    if (object && !control) control = object->GetInChildren<rt::Control>();
    return object && (control ? control->canBeUsed() : clicks());
  };
  Until(fmt::format("to work {}", path), usable, 5);
  return control;
}

// Windows slide in, and cover each other while they do.
void Player::WithMouse(std::string_view path, testing::AssertionResult (UiDriver::*action)(std::string_view)) {
  for (int tries = 0;; ++tries) {
    testing::AssertionResult done = (m_machine.ui().*action)(path);
    if (done) return;
    if (tries == 30) GiveUp(fmt::format("to point at {}, but {}", path, done.message()));
    m_test.Frames();
  }
}

// Until it has seen what has come up, and its last press is no blow any more.
void Player::RestHands() {
  auto now = [] { return rt::Clock::current().unscaledTime; };
  for (const double seen = now() + 0.51; now() < seen || now() - m_lastPress < 0.81;) m_test.Frames();
}

void Player::Select(std::string_view path) {
  rt::Peer::Scope scope(m_machine.peer());
  Rest();
  rt::Ref<rt::Control> goal = Await(path);
  const auto* window = goal->object().GetInParents<rpg::ui::Window>();
  if (App::state() == App::State::NonGameScene || (window && window->_Deliberate)) RestHands();
  if (clicks()) return WithMouse(path, &UiDriver::Hover);
  for (int moves = 0; rt::Focus::selectedControl() != goal.get() || !rt::Focus::isRingVisible(); ++moves) {
    if (moves == 80 || !goal) GiveUp(fmt::format("to move the selection to {}", path));
    rt::Control* selected = rt::Focus::selectedControl();
    std::optional<Side> move = selected ? FirstMove(*selected, *goal) : std::nullopt;
    Tap(kMoves[move ? int(*move) : moves % 4]);  // without a selection, any move brings one
  }
}

void Player::Press(std::string_view path) {
  rt::Peer::Scope scope(m_machine.peer());
  Select(path);
  // It reads what has come up before it answers, and thinks a little longer before it buys the next thing.
  const rt::SceneObject* goal = UiDriver::Find(path);
  const double pause = goal && goal->GetInParents<rpg::ui::ShopWindow>() ? 0.81 : 0.51;
  while (std::abs(rt::Clock::current().unscaledTime - m_lastPress) < pause) m_test.Frames();
  if (!clicks()) return Tap(ControlType::Submit);
  WithMouse(path, &UiDriver::Press);
  m_lastPress = rt::Clock::current().unscaledTime;
}

}  // namespace kit
