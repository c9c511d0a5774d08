// Chords: people nearly always hold a direction or a mouse button while they press something else. The press has its
// effect, then the hero runs on, and only a new direction cancels what was pressed.
#include "data/game_item_manager.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/location/markers.h"
#include "hero_kit.h"

namespace hero_test {

enum class Company { Alone, OnCouch, AsGuest };
enum class Held { Direction, TwoKeys, MouseButton };  // TwoKeys: one of them is let go after the press
RT_ENUM(Company, Alone, OnCouch, AsGuest)
RT_ENUM(Held, Direction, TwoKeys, MouseButton)

constexpr ControlType kClick = ControlType::None, kButton = ControlType::Action;

struct Chord {
  std::string_view itemID;  // what the player presses at; none: nothing stands there
  float ahead;              // metres from the hero to its middle when he presses; negative: behind him
  ControlType button;
  TQEventType effect;
  int presses = 1;  // each has its effect
  Held held = Held::Direction;

  std::string ToString() const {
    return fmt::format("holds {}, presses {} at \"{}\" {} m ahead", rt::EnumName(held), rt::EnumName(button), itemID,
                       ahead);
  }
};

struct Seat {
  Company company;
  Hands hands;
  int framesPerStep;  // 1 for a screen of 30 Hz, 8 for 240 Hz
};
void PrintTo(const Seat& seat, std::ostream* out) {
  *out << rt::EnumName(seat.company) << (seat.hands == Hands::Gamepad ? "WithGamepad" : "WithKeysAndMouse");
}

class Chords : public HeroTest, public testing::WithParamInterface<Seat> {
 protected:
  void Begin();
  bool IsPlayable(const Chord& chord) const {
    return GetParam().hands == Hands::Keyboard || (chord.button != kClick && chord.held == Held::Direction);
  }
  void RunAndPress(const Chord& chord);
  int CountEffects(const Chord& chord) { return machine().Heard(chord.effect, {}, m_eventsBefore); }
  bool RunsTo(Vec3 way);

  void RemoveThing() {
    if (App::game()->location()->Exist(m_thing)) App::game()->RemoveFromLocation(m_thing);
  }

  Player* player = nullptr;

 private:
  std::string m_thing;  // the loid of what the player presses at
  std::size_t m_eventsBefore = 0;
};

INSTANTIATE_TEST_SUITE_P(, Chords,
                         testing::Values(Seat{Company::Alone, Hands::Keyboard, 2},
                                         Seat{Company::Alone, Hands::Gamepad, 8},
                                         Seat{Company::OnCouch, Hands::Gamepad, 1},
                                         Seat{Company::AsGuest, Hands::Keyboard, 4},
                                         Seat{Company::AsGuest, Hands::Gamepad, 1}),
                         testing::PrintToStringParamName());

void Chords::Begin() {
  std::vector<std::string> rows(9, std::string(15, ','));
  rows[0][7] = '@';  // a friend stays there, out of the way
  const auto [company, hands, framesPerStep] = GetParam();
  if (company == Company::Alone) player = &Play(Meadow(rows), hands);
  else player = (company == Company::OnCouch ? PlayOnCouch(Meadow(rows), 2) : PlayOnline(Meadow(rows), 2, hands))[1];
  if (company == Company::AsGuest) line(1).delay = 0.04;
  player->machine().framesPerStep = framesPerStep;
  player->fightsOnTheWay = player->usesPotions = false;
  Give(*player, "weapon_shovel");
}

// Runs to the east until the thing is where the chord wants it, and presses.
void Chords::RunAndPress(const Chord& chord) {
  constexpr float kRunUp = 2.5f;  // metres
  const Vec3 home{17, 0, 11}, way = Vec3{1, 0, chord.held == Held::TwoKeys ? 1.0f : 0.0f}.Normalized();
  player->Rest();
  player->Do([&] {
    HeroOf(*player).parts().hands.DropCarriedItem();
    HeroOf(*player).Stop();
  });
  Wait(1.7f);  // until a fight is over: before that, he opens no chest
  RemoveThing();
  TQEvents::SendM2A_Transform(player->heroID(), game::Transformation(home - way * kRunUp, {}));
  m_thing.clear();
  if (!chord.itemID.empty()) {
    const auto item = gameitem::GameItemManager::CreateGameItem(chord.itemID);
    const game::Position place(home + way * chord.ahead + rt::kForward * 0.2f);
    if (chord.effect != TQEventType::M2A_ItemPicked) m_thing = App::game()->AddToLocation(item, place, {})->loid();
    else
      m_thing =
          App::game()->DropGameItem(item, 1, place, game::Game::DropType::Other, false, 0, {}, place)->me()->loid();
  }
  Wait(1);

  const bool byMouse = chord.held == Held::MouseButton;
  const auto far = player->Do([&] { return player->PixelOf(home + Vec3{6, 0, -0.5f}); });
  if (byMouse) player->machine().mouse().Move(*far), player->machine().mouse().Press();
  else player->Steer({way.x, way.z});
  Until(
      "the hero to run there", [&] { return player->position().x > home.x - 0.05f; }, 3);
  m_eventsBefore = machine().eventCount();
  for (int presses = 0; presses < chord.presses; ++presses) {
    if (chord.button == kClick) player->Click(player->PlaceOf(m_thing) + rt::kUp * 0.3f);
    else player->Tap(chord.button);
    Wait(0.2f);
  }
  if (byMouse) player->machine().mouse().Move(*far + rt::Vec2{0, 20}), Frames(2), player->machine().mouse().Release();
  else player->Steer({1, 0});
}

// Whether the hero gets half a metre ahead within a second.
bool Chords::RunsTo(Vec3 way) {
  const Vec3 from = player->position();
  for (float seconds = 0; seconds < 1 && rt::Dot(player->position() - from, way) < 0.5f; seconds += kFrame) Frames();
  return rt::Dot(player->position() - from, way) >= 0.5f;
}

TEST_P(Chords, PressHasItsEffectWhateverIsHeld) {
  using enum TQEventType;
  constexpr std::string_view kFoe = "enemy_toll_keeper", kChest = "inter_chest", kKeg = "inter_powder_keg";
  constexpr Chord kChords[] = {{kFoe, -4.5f, kClick, S2S_Damaged},
                               {kFoe, 1.5f, kClick, S2S_Damaged, 2},
                               {kFoe, 1.5f, kButton, S2S_Damaged, 2},
                               {kFoe, 2.1f, kButton, S2S_Damaged},  // one step before the foe is in reach
                               {kChest, -4.5f, kClick, M2A_Interacted},
                               {kKeg, -4.5f, kClick, M2A_TakenToHand},
                               {"item_apple", -4.5f, kClick, M2A_ItemPicked},
                               {kChest, 1.1f, kButton, M2A_Interacted},
                               {"inter_lever", 0.9f, kButton, M2A_Interacted},
                               {"inter_hearth", 1.1f, kButton, M2A_Interacted},
                               {"inter_tomb", 1.2f, kButton, M2A_Interacted},
                               {"", 0, ControlType::Dig, A2A_Dig},
                               {kChest, 1.1f, kButton, M2A_Interacted, 1, Held::TwoKeys},
                               {kChest, 1.1f, kButton, M2A_Interacted, 1, Held::MouseButton},
                               {"", 0, ControlType::Dig, A2A_Dig, 1, Held::MouseButton}};
  Begin();
  for (const Chord& chord : kChords) {
    if (!IsPlayable(chord)) continue;
    SCOPED_TRACE(chord.ToString());
    RunAndPress(chord);
    for (float patience = 4; patience > 0 && CountEffects(chord) < chord.presses; patience -= kFrame) Frames();
    EXPECT_GE(CountEffects(chord), chord.presses) << machine().LastEvents(8);
    RemoveThing();  // it may be in his way
    EXPECT_TRUE(chord.held == Held::MouseButton || RunsTo(rt::kRight)) << "he runs on";
  }
}

TEST_P(Chords, NewDirectionCancelsPress) {
  constexpr Chord kChords[] = {{"enemy_toll_keeper", -4.5f, kClick, TQEventType::S2S_Damaged},
                               {"inter_chest", -4.5f, kClick, TQEventType::M2A_Interacted},
                               {"inter_chest", 1.1f, kButton, TQEventType::M2A_Interacted}};
  Begin();
  for (const Chord& chord : kChords) {
    if (!IsPlayable(chord)) continue;
    SCOPED_TRACE(chord.ToString());
    RunAndPress(chord);
    player->Steer({0, 1});
    EXPECT_TRUE(RunsTo(rt::kForward));
    EXPECT_EQ(CountEffects(chord), 0);
  }
}

TEST_P(Chords, GestureChosenOnTheRunIsPlayedOut) {
  Begin();
  player->Steer({-1, 0});
  Wait(0.5f);
  player->Tap(ControlType::SocialMenu);
  Wait(0.4f);
  if (player->hasGamepad()) {
    player->gamepad().LeftStick({0.5f, 0.866f});
    Wait(0.2f);
    player->Tap(ControlType::Submit);
  } else {
    ASSERT_TRUE(player->Do([&] { return player->machine().ui().Press("_SocialMenu/Wave"); }));
  }
  Wait(1);
  EXPECT_EQ(StateOf(*player), State::Gesture);
}

using WornGamepad = HeroTest;

TEST_F(WornGamepad, StickThatIsLetGoNeitherTurnsHeroNorCancelsPress) {
  Player& player = PlayArmed({",,,,,,,,,,,", ",,,@,,,,,,,", ",,,,,,,,,,,"}, Hands::Gamepad,
                             R"(, "objects": [{"id": "tomb", "item": "inter_tomb", "position": [14, 0, 5]}])");
  player.hasWornStick = true;
  player.Steer({1, 0});
  Wait(0.5f);
  player.Steer({});
  Wait(0.5f);
  const Vec3 place = player.position();
  Wait(0.5f);
  EXPECT_EQ(player.position(), place);
  EXPECT_GT(HeroOf(player).transform().forward().x, 0.9f);

  player.Approach("tomb");
  player.Steer({1, 0});
  player.Tap(ControlType::Action);
  Wait(0.4f);
  player.Steer({});
  Until(
      "the tomb to open", [&] { return machine().Heard(TQEventType::M2A_Interacted, "tomb") > 0; }, 5);

  Give(player, "shield_01");
  player.Hold(ControlType::Block);
  Wait(0.5f);
  for (float way : {-1.0f, 0.3f, 0.2f}) player.gamepad().RightStick({way, 0}), Wait(way == -1 ? 0.5f : kFrame);
  Wait(0.5f);
  EXPECT_LT(HeroOf(player).transform().forward().x, -0.9f) << "nor does his shield turn back";
}

}  // namespace hero_test
