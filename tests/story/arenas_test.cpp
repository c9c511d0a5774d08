// The arenas to their last wave and the keep to its last night, on a couch: each time one falls early, and the others
// see it through.

#include "characters/creatures/enemy_bt.h"
#include "data/game_item_manager.h"
#include "foundation/game_time.h"
#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/hero/new_heroes.h"
#include "kit/play_test.h"
#include "levels/arenas/level_citadel.h"
#include "levels/arenas/level_halloween.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/audio/audio_source.h"
#include "runtime/scene/world.h"
#include "shell/app.h"

namespace story {

using namespace rpg;
using kit::Player;

// Keeps whoever stands on its feet: it is the creatures that are watched, not the fighters.
struct Healer : rt::Component {
  RT_CLASS(Healer, rt::Component)
 public:
  void OnUpdate() override {
    for (const auto& hero : App::game()->heroes())
      if (hero->alive()) hero->SetHealth(1e5f);
  }
};

class Arenas : public kit::PlayTest, public testing::WithParamInterface<int> {
 protected:
  std::vector<Player*> players;

  template <class Level>
  Level& Begin(std::string_view place) {
    players = PlayOnCouch(place, GetParam());
    for (Player* player : players) {
      while (player->hero().level() < 10) player->hero().AddExperience(player->hero().GetNextLevelExperience());
      App::game()->PutToBackpack(player->heroID(), gameitem::GameItemManager::CreateGameItem("weapon_thornblade"), 1);
    }
    Level& level = *rt::World::current().All<Level>().at(0);
    level.object().template Add<Healer>();
    return level;
  }

  // Somebody else falls each time. The next one leads, and the rest follow.
  Player& Fell(int round) {
    Player& leader = *players[std::size_t(round + 1) % players.size()];
    game::TQEvents::SendA2A_Die(players[std::size_t(round) % players.size()]->heroID(), game::DamageType::Hit);
    Frames(3);
    for (Player* player : players)
      if (player != &leader && player->hero().alive()) player->Follow(leader);
    return leader;
  }

  static std::string Left() {
    std::string lines;
    for (auto* enemy : rt::World::current().All<gameobject::Enemy_BT>())
      if (enemy->sceneTarget())
        lines += fmt::format("{} at {:.1f} {:.1f}\n", enemy->itemID(), enemy->transform().position().x,
                             enemy->transform().position().z);
    return lines;
  }

  // Nobody looks for the creatures: they are to come.
  void StandUntil(Player& leader, const std::function<bool()>& over, float seconds) {
    auto now = [] { return vald::GameTime::gameTime(); };
    const double end = now() + seconds;
    while (!over()) {
      ASSERT_LT(now(), end) << Left();
      leader.Guard("the end", [&, pause = now() + 20] { return over() || now() > pause; });
    }
    for (Player* player : players) player->Rest();
    Wait(0.5f);
    for (Player* player : players) EXPECT_TRUE(player->hero().alive());
  }

  void PlayArena(std::string_view place) {
    auto& level = Begin<Level_Halloween>(place);
    for (int wave = 0; wave + 1 < std::ssize(level._Waves); ++wave) {
      SCOPED_TRACE(wave);
      players[std::size_t(wave + 1) % players.size()]->Use("lever");
      Player& leader = Fell(wave);
      ASSERT_NO_FATAL_FAILURE(StandUntil(
          leader, [&] { return level.completedWaveCount() > wave; }, 200));
    }
  }
};
INSTANTIATE_TEST_SUITE_P(, Arenas, testing::Values(2, 4),
                         [](const auto& row) { return fmt::format("{}Players", row.param); });

TEST_P(Arenas, LongLetPlayersCompleteWavesInGraveyard) {
  PlayArena("level_survival_graveyard");
}

TEST_P(Arenas, LongLetPlayersCompleteWavesAtHalloween) {
  PlayArena("level_survival_halloween");
}

TEST_P(Arenas, LongSendCreaturesToCastleEveryNight) {
  auto& level = Begin<Level_Citadel>("level_citadel_keep");
  level._Day._DayDuration = 8;
  for (int night = 0; night < 10; ++night) {
    SCOPED_TRACE(night);
    ASSERT_NO_FATAL_FAILURE(StandUntil(
        *players[0], [&] { return level.isNight(); }, 20));
    const std::size_t dusk = machine().eventCount();
    Player& leader = Fell(night);
    ASSERT_NO_FATAL_FAILURE(StandUntil(
        leader, [&] { return level.dayNumber() > night; }, 90));
    EXPECT_GT(machine().Heard(game::TQEventType::S2S_Dead, {}, dusk), 1) << "creatures come for who is left";
  }
}

using Keep = kit::PlayTest;

TEST_F(Keep, PlaysItsMusicInLoop) {
  Player& player = Play("level_citadel_keep");
  for (int attempt = 0; attempt < 2; ++attempt) {
    Wait(2);
    std::vector<std::string> heard;
    for (const auto* source : rt::World::current().All<rt::AudioSource>())
      if (source->isPlaying() && source->_Clip->path().starts_with("Music/"))
        heard.push_back(source->_Clip->path() + (source->_Loop ? ", looped" : ""));
    EXPECT_EQ(heard, std::vector<std::string>{"Music/siege, looped"}) << "at attempt " << attempt;
    game::TQEvents::SendA2A_Die(player.heroID(), game::DamageType::Hit);
    player.Until("the window with the score", [&] { return player.Sees("_SurvivalDeathWindow/_Caption"); });
    Wait(1);  // to read it
    player.Press("_SurvivalDeathWindow/Restart");
    UntilShown();
  }
}

// An invisible fence keeps heroes out of an arena's vaults. A creature behind it has to come out to fight: otherwise it
// could hit heroes who can't hit back.
struct Vault : kit::PlayTest, testing::WithParamInterface<std::string> {};
INSTANTIATE_TEST_SUITE_P(, Vault, testing::Values("vault", "gatehouse"), [](const auto& row) { return row.param; });

TEST_P(Vault, CreatureComesOutToHeroAtItsMouth) {
  const std::string legend = R"({"N": {"ground": "path", "position": [0, 0, -1.5], "rotation": [0, 180, 0],
                                       "template": "Scenery/Arena/)" +
                             GetParam() + "\"}}";
  Player& player = Play(Place(R"("rows": ["#####", "##N##", "##,##", "#,,,#", "#,@,#", "#####"],
    "objects": [{"id": "foe", "item": "enemy_skeleton", "position": [5, 0, 7.5]}], "legend": )" +
                              legend));
  GameHelpers::GiveStartItemsToHero(player.hero(), false);
  rt::World::current().All<gameobject::Enemy_BT>().at(0)->object().Add<Healer>();
  player.stands = true;
  player.Attack("foe", 20);
}

}  // namespace story

RT_DESCRIBE(story::Healer) {}
