// Presses two buttons in quick succession, beside all kinds of things: the hero ignores neither press.
#include "data/game_item_manager.h"
#include "game/events/tq_event_names.h"
#include "hero_kit.h"
#include "shell/settings.h"

namespace hero_test {

constexpr const char* kItems[] = {"item_potion_speed", "item_bomb", "item_defense_barricade", "item_apple"};
constexpr const char* kThings[] = {"",           "enemy_toll_keeper", "inter_lever", "inter_hearth", "inter_chest",
                                   "inter_well", "inter_powder_keg",  "inter_block", "inter_odo"};

class CommandPairs : public HeroTest, public testing::WithParamInterface<bool> {
 protected:
  using enum ControlType;
  static constexpr ControlType kPresses[] = {Action,      Block,       Dig,         Skill1,      Skill2,
                                             QuickPanel1, QuickPanel2, QuickPanel3, QuickPanel4, MoveLeft};

  struct Moment {
    std::size_t events, states;
    int potions, apples;
    bool handsFull;
  };

  void Begin() {
    std::vector<std::string> rows(7, ",,,,,,,,,,,,,,,,,");
    rows[3][4] = rows[0][16] = '@';
    m_players = GetParam() ? PlayOnline(Meadow(rows), 2) : std::vector{&Play(Meadow(rows))};
    player = m_players.back();
    m_home = player->position();
    for (Player* one : m_players) one->fightsOnTheWay = one->usesPotions = false;
    Give(*player, "weapon_shovel");
    for (SkillType skill : {SkillType::Aura, SkillType::RoundAttack}) Learn(*player, skill);
    player->Do([&] {
      player->hero().SetQuickSkill(SkillType::Aura, 0);
      player->hero().SetQuickSkill(SkillType::RoundAttack, 1);
      for (int slot = 0; slot < 4; ++slot) player->hero().SetQuickPanelItem(slot, kItems[slot]);
    });
    for (const auto& object : App::game()->location()->GetAllLocationObjects()) m_original.push_back(object->loid());
    afterFrame = [this] {
      const auto& states = HeroOfPlayer().parts().states;
      if (states.state() != m_state || states.stateTime() < m_stateTime) m_states.push_back(states.state());
      m_state = states.state(), m_stateTime = states.stateTime();
    };
  }

  // Puts the hero back, with all that he needs, beside a new thing.
  void Arrange(std::string_view thing) {
    player->Rest();
    player->Do([&] {
      HeroOf(*player).parts().hands.DropCarriedItem();
      HeroOf(*player).Stop();
    });
    if (!player->hero().alive()) App::game()->ResurrectHero(player->heroID()), Wait(2);  // his own bomb
    Frames(6);
    std::vector<std::string> left;
    for (const auto& object : App::game()->location()->GetAllLocationObjects())
      if (!std::ranges::count(m_original, object->loid())) left.push_back(object->loid());
    for (const std::string& loid : left) App::game()->RemoveFromLocation(loid);
    player->Do([&] {
      for (const char* item : kItems)
        if (player->Has(item) < 3)
          App::game()->PutToBackpack(player->heroID(), gameitem::GameItemManager::CreateGameItem(item), 3);
      player->hero().ClearSkillCooldowns();
      player->hero().SetHealth(float(player->hero().maxHealth()) - 20);
      TQEvents::SendM2A_Transform(player->heroID(), game::Transformation(m_home, {}));
      HeroOf(*player).parts().body.forwardDirection = rt::kRight;
    });
    if (!thing.empty())
      App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem(thing),
                                 game::Position(m_home + rt::kRight * 1.2f), {}, "thing");
    Frames(12);
  }

  Moment Press(ControlType button) {
    if (button == MoveLeft) player->Steer({});
    const Moment before{
        player->machine().eventCount(), m_states.size(), player->Do([&] { return player->Has(kItems[0]); }),
        player->Do([&] { return player->Has(kItems[3]); }), HeroOfPlayer().isCarrying() || m_state == State::PushPull};
    player->Hold(button);
    return before;
  }

  bool HasAnswered(ControlType button, const Moment& since) const {
    auto entered = [&](auto... any) {
      return std::any_of(m_states.begin() + std::ptrdiff_t(since.states), m_states.end(),
                         [&](State state) { return ((state == any) || ...); });
    };
    auto heard = [&](TQEventType event) { return player->machine().Heard(event, player->heroID(), since.events) > 0; };
    const bool takes = heard(TQEventType::M2A_TakenToHand), drops = heard(TQEventType::M2A_DroppedFromHand);
    switch (button) {
      case QuickPanel1: return player->Do([&] { return player->Has(kItems[0]); }) < since.potions;
      case QuickPanel4: return player->Do([&] { return player->Has(kItems[3]); }) < since.apples;
      // With something in his hands, the hero can't take another thing or use a skill.
      case QuickPanel2:
      case QuickPanel3: return takes || since.handsFull;
      case Skill1: return entered(State::CastSkill) || takes || since.handsFull;
      case Skill2: return entered(State::AttackSkill) || takes || since.handsFull;
      case Dig: return entered(State::Dig);
      case Block: return entered(State::Block) || since.handsFull;
      case MoveLeft: return entered(State::Move, State::Block) || m_state == State::Move || m_state == State::PushPull;
      default: return entered(State::Attack, State::Action, State::PushPull, State::Kick) || takes || drops;
    }
  }

  Hero& HeroOfPlayer() const {
    return player->Do([&]() -> Hero& { return HeroOf(*player); });
  }

  Player* player = nullptr;

 private:
  std::vector<Player*> m_players;
  std::vector<std::string> m_original;
  Vec3 m_home;
  std::vector<State> m_states;  // all that the hero has entered
  State m_state{};
  double m_stateTime = 0;
};

INSTANTIATE_TEST_SUITE_P(, CommandPairs, testing::Bool(),
                         [](const auto& row) { return row.param ? "AsGuest" : "Alone"; });

// Each pair once, with other conditions in each run. For many more:
//   ROUNDS=100 SEED=2 test_hero --gtest_filter='*CommandPairs*'
TEST_P(CommandPairs, SecondOfTwoQuickPressesIsNeverLost) {
  auto setting = [](const char* name) { return std::getenv(name) ? std::atoi(std::getenv(name)) : 1; };
  std::mt19937 chance{std::uint32_t(setting("SEED"))};
  Begin();
  for (int round = 0; round < setting("ROUNDS"); ++round)
    for (ControlType first : kPresses)
      for (ControlType second : kPresses) {
        if (first == second) continue;
        const char* thing = kThings[chance() % std::size(kThings)];
        const bool steers = chance() % 2, attacksOn = chance() % 2;
        // A guest's potion begins a frame later.
        const int apart = 1 + GetParam() + int(chance() % 12);
        unevenFrames = chance() % 4 == 0;
        player->Do([&] { App::settings().game.SetAutoAttack(attacksOn); });
        Arrange(thing);
        if (steers) player->Steer({1, 0}), Frames(6);

        const Moment before = Press(first);
        Frames(apart);
        const Moment between = Press(second);
        if (steers && first != MoveLeft && second != MoveLeft) Frames(2), player->Steer({1, 0.5f});  // turns on the run
        Wait(1);
        player->Release(Block);  // what needs both hands waits for that
        Wait(1);
        const bool hasBlownUp = *thing && !App::game()->location()->Exist("thing");  // a keg that his skill has hit
        if (hasBlownUp || !player->hero().alive()) continue;
        const std::string pair =
            fmt::format("{}, {} frames later {}, beside \"{}\"{}{}", rt::EnumName(first), apart, rt::EnumName(second),
                        thing, steers ? ", running" : "", attacksOn ? ", with auto attack" : "");
        EXPECT_TRUE(HasAnswered(second, between)) << pair;
        // The second press may replace a strike, a run or work, but nothing that is used up.
        const bool isReplaceable = first == Action || first == Dig || first == Block || first == MoveLeft;
        EXPECT_TRUE(isReplaceable || HasAnswered(first, before)) << pair;
      }
}

}  // namespace hero_test
