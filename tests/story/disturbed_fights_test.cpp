// What comes between a party and a boss: somebody falls, leaves, ends the game or loses the line, or the boss is beaten
// just then. He can be beaten all the same, the place can be finished, and nothing of the fight stays behind.
//
//   TRIES=100 KIND=fall SEED=5 build/release/test_story --gtest_filter='*DisturbedFights*Registrar*'
//
// The party walks up to him once. Each try is a copy of the process, made at the first blow, and has a number, which is
// also its luck: FIRST=17 TRIES=1 plays that one again.

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <set>

#include "characters/creatures/creature_host.h"
#include "engine/effects/auto_effect.h"
#include "game/events/fights.h"
#include "kit/shared_state.h"
#include "places.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/text.h"
#include "shell/on_ui_type.h"
#include "shell/saves/saves.h"
#include "stage/signs.h"
#include "ui/hud/hud.h"
#include "ui/hud/tasks/fight_line.h"

namespace story {
namespace {

using Company = Party::Company;
namespace TQEvents = rpg::game::TQEvents;

struct Boss {
  const char* name;
  const Visit* visit;
};

constexpr Boss kBosses[] = {
    {"TollKeeper", &kTollYard}, {"Bailiff", &kBridge},      {"Sexton", &kGraveyard},      {"Press", &kMill},
    {"AuntBilge", &kMire},      {"Registrar", &kLabyrinth}, {"FenColossus", &kStoneRing}, {"SpareN", &kSpring}};

int Setting(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

class DisturbedFights : public Party, public testing::WithParamInterface<std::tuple<Boss, Company>> {
 protected:
  void TryAll() {
    difficulty = rpg::game::GameDifficulty::Normal;
    Arrive(visit(), company());
    for (Player* player : players) player->alert = true;  // whether a person wins is asked by the whole story
    m_before = Traces();
    m_arrival = leader().position();
    for (auto* creature : rt::World::current().All<rpg::gameobject::CreatureHost>())
      if (leader().Alive(creature->loid())) m_bystanders.insert(creature->loid());
    afterFrame = [this] { Frame(); };
    try {
      Play();
      FAIL() << (m_number ? "he was never beaten" : "there was no fight");
    } catch (AllTried) {
    } catch (Finished) {
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
    }
    if (m_number) EndOfTry();
  }

 private:
  struct Kind {
    const char* name;
    Company company;
    void (DisturbedFights::*happen)();
  };
  static const Kind kKinds[];

  // None of them is an error, which a walk might take for a fall.
  struct AllTried {};
  struct Finished {};
  struct Again {};  // the walk has to begin anew, from wherever they are

  static const Boss& boss() { return std::get<Boss>(GetParam()); }
  static const Visit& visit() { return *boss().visit; }
  static Company company() { return std::get<Company>(GetParam()); }

  bool isHere() { return leader().isPlaying() && leader().locationID() == visit().place; }
  bool isBeaten() { return isHere() && HealthShareOf(visit().boss) <= 0; }
  bool fights() {
    return isHere() && leader().hero().alive() && leader().Alive(visit().boss) && !leader().Alive("cage") &&
           HealthShareOf(visit().boss) < 1;
  }

  void Play() {
    for (int falls = 0, failures = 0;;) try {
        if (!m_won) visit().walk(*this);
        else visit().leave(*this), throw Finished();
        return;
      } catch (Again) {
        StartAfresh();
      } catch (const std::exception& error) {
        m_isBusy = true;
        const bool stands = leader().isPlaying() && leader().hero().alive();
        if (!m_number || ++(stands ? failures : falls) > 3) throw;  // one may be hemmed in, or out of luck
        const std::string trouble = error.what();
        fmt::print("{} {}, once more:{}\n", boss().name, m_number, trouble.substr(0, trouble.find(", carrying")));
        if (!stands) GetUp(false);
        StartAfresh();
      }
  }

  void StartAfresh() {
    m_isBusy = false;
    m_won = isBeaten();
    for (Player* player : players) {
      player->Rest();
      player->spared.clear();
      player->avoided.clear();
      player->sidesteps = false;
      player->fightsOnTheWay = true;
    }
    Regroup();
  }

  void Frame() {
    if (m_isBusy || !machine().isRunning()) return;
    if (!m_number) return fights() ? MakeTries() : void();
    KeepAlive();
    if (m_hasSwappedDevices && App::state() == App::State::NonGameScene) SwapDevices();  // an ending asks player 1
    if (m_framesLeft > 0 && fights() && --m_framesLeft == 0) {
      m_isBusy = true;
      (this->*m_kind->happen)();
      m_isBusy = false;
    }
    LookAtTheFight();
    if (m_framesLeft == 0 && !m_won && isBeaten()) {
      m_isBusy = true;
      LookForTraces();
      throw Again();
    }
  }

  // His music, his bar and his name come and go together, and whoever has come back to him finds all of them.
  void LookAtTheFight() {
    constexpr int kFade = 90, kGreeting = 150;  // frames
    if (!isHere() || App::onUI() != rpg::OnUIType::None) return;
    const auto* he = rpg::gameobject::GameItemObject::GetByLOID<rpg::gameobject::CreatureHost>(visit().boss);
    const bool hasBar = he && he->healthBar() && he->healthBar()->object().activeInHierarchy();
    const bool hasName = !rt::World::current().All<rpg::ui::FightLine>().front()->_Name->text().empty();
    const bool hasMusic = Plays("Music/boss") || (hasBar && Plays("Music/registrar"));  // that also plays before
    m_framesApart = hasBar == hasName && hasBar == hasMusic ? 0 : m_framesApart + 1;
    if (m_framesApart == kFade)
      ADD_FAILURE() << fmt::format("bar {}, name {}, music {}, {:.0f} steps from him", hasBar, hasName, hasMusic,
                                   he ? Distance(leader().position(), he->transform().position()) : 0);

    if (m_framesLeft > 0 || !fights() || Distance(leader().position(), m_ring) > 7) return;
    if (Distance(leader().position(), leader().PlaceOf(visit().boss)) > 4 || ++m_framesThere != kGreeting) return;
    EXPECT_TRUE(hasBar) << "no bar";
    EXPECT_TRUE(std::ranges::any_of(kit::WhatIsToDo(), [](const std::string& line) {
      return line.find("is done: false") != line.npos;
    })) << "no task";
  }

  // They aren't here to fight well.
  void KeepAlive() {
    for (Player* player : players) {
      if (!player->isPlaying()) continue;
      rpg::gameitem::Hero& hero = player->hero();
      if (hero.alive() && hero.health() < 0.4f * float(hero.maxHealth())) hero.SetHealth(float(hero.maxHealth()));
    }
  }

  // --- the tries
  void MakeTries() {
    m_ring = leader().PlaceOf(visit().boss);
    for (Player* player : players) player->Do([] { rt::Graphics::Close(); });  // a copy can't draw on it
    std::vector<const Kind*> kinds;
    for (const Kind* kind = kKinds; kind->name; ++kind)
      if (kind->company == company() && (!std::getenv("KIND") || std::string(std::getenv("KIND")) == kind->name))
        kinds.push_back(kind);
    std::string wrong;
    const int first = Setting("FIRST", 1), count = kinds.empty() ? 0 : Setting("TRIES", 2);
    for (int number = first; number < first + count; ++number) {
      m_kind = kinds[std::size_t(number) % kinds.size()];
      std::fflush(nullptr);
      const pid_t child = fork();
      if (child == 0) return BeginTry(number);
      int status = 0;
      waitpid(child, &status, 0);
      const bool isTried = !WIFSIGNALED(status) || WTERMSIG(status) != SIGALRM;
      fmt::print("{:11} {:12} {:3}: {}\n", boss().name, m_kind->name, number,
                 !isTried      ? "not tried"
                 : status == 0 ? "won"
                               : "NOT AS IT SHOULD BE");
      if (isTried && status != 0) wrong += fmt::format(" {} {}", m_kind->name, number);
    }
    EXPECT_EQ(wrong, "");  // not before: the copies would have failed with it
    throw AllTried();
  }

  void BeginTry(int number) {
    alarm(900);  // a thread that bakes the ground is not copied, and would be waited for
    m_number = number;
    m_chance.seed(std::uint32_t(number));
    m_framesLeft = 1 + any(400);
    for (Player* player : players) player->machine().MoveToACopy();
    if (any(3)) Hurt(0.52f);  // he soon turns
  }

  [[noreturn]] void EndOfTry() {
    for (const std::string& error : TakeErrors()) ADD_FAILURE() << "the log: " << error;
    for (Player* player : players) std::filesystem::remove_all(player->machine().folder());
    std::fflush(nullptr);
    _exit(HasFailure());
  }

  // --- what may stay behind
  std::set<std::string> Traces() {
    std::set<std::string> found;
    const rt::World& world = rt::World::current();
    for (auto* effect : world.All<AutoEffect>()) found.insert(effect->object().name());
    for (const char* music : {"Music/boss", "Music/registrar"})
      if (Plays(music)) found.insert(music);
    for (auto* line : world.All<rpg::ui::FightLine>())
      if (line->shown()) found.insert("the line of the fight");
    return found;
  }

  // One whom he has called, and who still lives; or none.
  std::string Called() {
    for (auto* creature : rt::World::current().All<rpg::gameobject::CreatureHost>())
      if (!m_bystanders.contains(creature->loid()) && leader().Alive(creature->loid()) &&
          leader().CanReach(creature->transform().position(), 2))
        return creature->loid();
    return {};
  }

  void LookForTraces() {
    for (Player* player : players) player->Rest(), player->spared.clear(), player->avoided.clear();
    Wait(12);
    if (!isHere()) return;
    for (std::string called; !(called = Called()).empty(); Wait(2)) leader().Attack(called);
    Wait(5);
    std::vector<std::set<std::string>> seen;
    for (Player* player : players) seen.push_back(player->Do([&] { return Traces(); }));
    Wait(5);  // by then the effects of a potion or a blow have gone
    for (std::size_t i = 0; i < players.size(); ++i)
      for (const std::string& trace : players[i]->Do([&] { return Traces(); }))
        EXPECT_TRUE(m_before.contains(trace) || !seen[i].contains(trace))
            << trace << " stays behind" << players[i]->machine().name();
  }

  // --- what happens
  int any(int count) { return int(m_chance() % unsigned(count)); }

  void Hurt(float share) {  // down to so much of his health
    const auto* target = App::game()->location()->GetBehavior<rpg::location::ITarget>(visit().boss);
    const float damage = target ? target->health() - share * target->maxHealth() : 0;
    if (damage > 0)
      TQEvents::SendA2A_Hit(
          leader().heroID(),
          {.target = std::string(visit().boss), .damageType = rpg::game::DamageType::Hit, .damage = damage});
  }

  void Kill() {
    for (int frames = 0; frames < 900 && !isBeaten(); ++frames) {  // now and then nothing hurts him
      Hurt(-1);
      Frames(2);
    }
  }
  void KillAsHeTurns() {
    Hurt(0.499f);
    Frames(any(300));
    Kill();
  }

  static void Fell(Player& player) {
    player.Do([&] {
      if (player.isPlaying() && player.hero().alive()) TQEvents::SendA2A_Die(player.heroID(), {});
    });
  }
  void FellAll() {
    for (Player* player : players) Fell(*player);
    Frames(3);
  }
  void GetUp(bool atHome) {
    for (Player* player : players) player->Rest();
    FellAll();  // on a couch, whoever still stands
    TryAgain(*this, 40, atHome);
    if (isHere()) return;
    App::LoadLevel(std::string(visit().place));
    UntilShown();
  }
  void FallAndTryAgain() {
    FellAll();
    GetUp(false);
    throw Again();
  }
  void FallAndGoHome() {
    FellAll();
    GetUp(true);
    throw Again();
  }
  void FallAsHeDoes() {
    const bool heFirst = any(2);
    heFirst ? Hurt(-1) : FellAll();
    Frames(any(8));
    heFirst ? FellAll() : Hurt(-1);
    GetUp(false);
    throw Again();
  }
  void KillAndFall() {
    Kill();
    Frames(any(200));
    if (isHere()) FallAndTryAgain();
  }

  void Leave() {
    for (Player* player : players) player->Rest();
    LeaveAndReturn();
    throw Again();
  }
  void KillAndLeave() {
    Kill();
    Frames(any(200));
    Leave();
  }

  void EndTheGame() {
    for (Player* player : players) player->Rest();
    if (any(2)) App::SaveGame();
    Continue();
    if (!isHere()) {
      App::LoadLevel(std::string(visit().place));
      UntilShown();
    }
    throw Again();
  }
  void KillAndEndTheGame() {
    Kill();
    Frames(any(200));
    EndTheGame();
  }

  void LeadHimAway() {
    m_isBusy = false;  // all the way he has his music
    for (Player* player : players) player->fightsOnTheWay = false;
    try {
      leader().WalkTo(m_arrival);
    } catch (const std::exception&) {  // there may be no way back
    }
    throw Again();
  }

  void OpenWindows() {
    using enum ControlType;
    constexpr ControlType kWindows[] = {Pause, Inventory, Character, Map, Journal, Quests, Info, SocialMenu};
    for (int i = 0; i < 25 && fights(); ++i) {
      leader().Tap(kWindows[any(int(std::size(kWindows)))]);
      Frames(any(20));
      for (int presses = 0; App::onUI() != rpg::OnUIType::None; ++presses) {
        if (presses == 20) leader().GiveUp("to close a window");
        leader().Tap(Cancel);
        Frames(5);
      }
      Frames(any(40));
    }
  }

  // In company
  void FellOne() {  // player 1 as often as another; who stands leads, by the same hands
    if (any(2)) SwapDevices();
    Fell(*players.back());
  }
  void SwapDevices() {
    m_hasSwappedDevices = !m_hasSwappedDevices;
    leader().SwapDevices(*players.back());
    Regroup();
  }
  void FellTheGuest() { Fell(*players.back()); }
  void UnplugAPad() {
    kit::Gamepad& pad = players.back()->gamepad();
    pad.Unplug();
    Frames(any(200));
    if (any(2)) Hurt(-1);
    Frames(any(60));
    pad.Plug();
  }
  void LetOneJoin() {
    Player& late = Join();
    if (any(2)) Frames(any(60)), Hurt(-1);
    late.Until(
        "the late guest to join", [&] { return late.isPlaying(); }, 60);
    late.alert = true;
    kit::KeepComparing(leader(), late);
    players.push_back(&late);
    late.Follow(leader());
  }
  void LoseTheGuest() {
    Player& guest = *players.back();
    guest.cutOff = true;
    if (any(2)) line(int(players.size()) - 1).cut = true;
    else guest.Do([] { App::SaveCoop(), App::LoadMainMenu(); });
    guest.Rest();
    players.pop_back();
    Wait(8);
  }
  void LoseTheLine() {  // and go on alone
    line(0).cut = true;
    for (Player* player : players) player->cutOff = true;
    for (Player* player : players) {
      player->Rest();
      player->Until("the message about the lost connection",
                    [&] { return player->Sees("_DisconnectedWindow/Ok") || App::isInMainMenu(); });
      if (player->Sees("_DisconnectedWindow/Ok")) player->Press("_DisconnectedWindow/Ok");
      player->Until("the main menu", &App::isInMainMenu);
    }
    players.resize(1);
    leader().Press("_Single/Slot0");
    UntilShown();
    throw Again();
  }

  int m_number = 0;  // 0: the process from which the tries are copied
  const Kind* m_kind = nullptr;
  std::mt19937 m_chance;
  int m_framesLeft = 0;        // until it happens
  rt::Vec3 m_arrival, m_ring;  // where they came in; where he was met
  int m_framesThere = 0, m_framesApart = 0;
  bool m_isBusy = false, m_won = false, m_hasSwappedDevices = false;
  std::set<std::string> m_before, m_bystanders;  // traces and creatures, on their arrival
};

const DisturbedFights::Kind DisturbedFights::kKinds[] = {
    {"kill", Company::Alone, &DisturbedFights::Kill},
    {"killturn", Company::Alone, &DisturbedFights::KillAsHeTurns},
    {"killfall", Company::Alone, &DisturbedFights::KillAndFall},
    {"killleave", Company::Alone, &DisturbedFights::KillAndLeave},
    {"killcontinue", Company::Alone, &DisturbedFights::KillAndEndTheGame},
    {"fall", Company::Alone, &DisturbedFights::FallAndTryAgain},
    {"inn", Company::Alone, &DisturbedFights::FallAndGoHome},
    {"both", Company::Alone, &DisturbedFights::FallAsHeDoes},
    {"leave", Company::Alone, &DisturbedFights::Leave},
    {"continue", Company::Alone, &DisturbedFights::EndTheGame},
    {"leadaway", Company::Alone, &DisturbedFights::LeadHimAway},
    {"windows", Company::Alone, &DisturbedFights::OpenWindows},
    {"onefalls", Company::Couch, &DisturbedFights::FellOne},
    {"pad", Company::Couch, &DisturbedFights::UnplugAPad},
    {"guestfalls", Company::Online, &DisturbedFights::FellTheGuest},
    {"join", Company::Online, &DisturbedFights::LetOneJoin},
    {"guestleaves", Company::Online, &DisturbedFights::LoseTheGuest},
    {"hostcut", Company::Online, &DisturbedFights::LoseTheLine},
    {}};

TEST_P(DisturbedFights, LongCanStillBeWon) {
  TryAll();
}

std::string NameOf(const testing::TestParamInfo<std::tuple<Boss, Company>>& row) {
  constexpr const char* kCompany[] = {"Alone", "OnCouch", "Online"};
  return fmt::format("{}_{}", std::get<Boss>(row.param).name, kCompany[int(std::get<Company>(row.param))]);
}

INSTANTIATE_TEST_SUITE_P(Each, DisturbedFights,
                         testing::Combine(testing::ValuesIn(kBosses),
                                          testing::Values(Company::Alone, Company::Couch, Company::Online)),
                         NameOf);

}  // namespace
}  // namespace story
