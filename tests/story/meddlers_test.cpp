// Players who don't care for the story: they go from thing to thing, and press whatever comes to mind. Whatever they
// do, nothing may break. A long run, and one finding again:
//
//   RANDOM_SECONDS=3600 SEED=7 PLACE=level_woods build/release/test_story --gtest_filter='*Meddlers*'

#include "app/scene_flow.h"
#include "input/game_input.h"
#include "kit/referee.h"
#include "visit.h"

namespace story {
namespace {

constexpr const Visit* kPlaces[] = {
    &kCamp, &kWoods,  &kArchive,   &kTollYard, &kInnYard, &kInnRoom, &kBridge,          &kGraveyard, &kMill,
    &kMire, &kStilts, &kLabyrinth, &kReeds,    &kVillage, &kCellar,  &kVillageBesieged, &kStoneRing, &kSpring};

class Careless : public Party {
 protected:
  void TearDown() override {
    for (const std::string& error : TakeErrors())  // who leaves in the middle of a talk finds it at its beginning again
      EXPECT_TRUE(error.ends_with("detected save on dialog")) << error;
  }
};

class Meddlers : public Careless, public testing::WithParamInterface<Party::Company> {
 protected:
  Visit Destination() const {
    const char* wanted = std::getenv("PLACE");
    const Visit* visit = kPlaces[seed % std::size(kPlaces)];
    for (const Visit* place : kPlaces)
      if (wanted && place->place == wanted) visit = place;
    Visit wellEquipped = *visit;
    for (const char* toy : {"item_bomb", "item_defense_barricade", "item_torch", "item_wood", "item_potion_speed"})
      wellEquipped.outfit.items.push_back({toy, 8});
    return wellEquipped;
  }

  static bool HasLeft(const Player& player) {
    return player.Do([] { return App::isInMainMenu() && !App::loadingShown(); });
  }

  void ComeBack(Player& guest) {
    if (!leader().playing() || !App::isCoop()) return;
    Rejoin(guest);
    Wait(5);
    guest.Meddle(++chance);
  }

  // From the map, an ending or the main menu.
  void GoBack(std::string_view place) {
    if (!App::isInMainMenu()) return App::LoadLevel(std::string(place));
    if (!std::ranges::all_of(players, [](Player* player) { return HasLeft(*player); })) return;
    switch (GetParam()) {
      case Company::Alone: Play({}); break;
      case Company::Couch:
        for (Player* player : players)
          if (player != &leader()) player->gamepad().Plug();
        PlayOnCouch({}, int(players.size()));
        break;
      case Company::Online: Rejoin(leader()); UntilShown();
    }
    for (Player* player : players) player->Meddle(++chance);
  }

  std::uint32_t chance = seed * 100;  // of whoever begins next
};

TEST_P(Meddlers, BreakNothing) {
  const Visit visit = Destination();
  unevenFrames = seed % 4 == 3;  // as on a slow machine
  Arrive(visit, GetParam());
  kit::Referee referee;
  afterFrame = [&] {
    referee.Look(players);
    for (Player* player : players)
      if (HasLeft(*player)) player->Rest();  // or it would close the game
  };
  for (Player* player : players) player->Meddle(++chance);
  const char* setting = std::getenv("RANDOM_SECONDS");
  const float seconds = setting ? float(std::atof(setting)) : 30;
  for (float elsewhere = 0; referee.seconds() < seconds && referee.findings() < 5; Frames()) {
    for (Player* guest : players)
      if (guest != &leader() && HasLeft(*guest)) ComeBack(*guest);
    elsewhere = leader().playing() ? 0 : elsewhere + kFrame;
    if (elsewhere < 10 && !HasLeft(leader())) continue;
    GoBack(visit.place);
    elsewhere = 0;
  }
  fmt::print("{}: {:.0f} s in {}, {} findings\n", seed, referee.seconds(), visit.place, referee.findings());
}

// Who has tried, broken and carried about whatever there is can still do what the story asks for.
class Curious : public Careless, public testing::WithParamInterface<const Visit*> {};

TEST_P(Curious, LongStillFinishThePlace) {
  const Visit& visit = *GetParam();
  Player& player = Arrive(visit);
  player.alert = true;  // it isn't about the fights
  player.Meddle(seed);
  for (int frames = 0; frames < 180 * 30 && player.playing() && player.locationID() == visit.place; ++frames) Frames();
  player.Rest();
  UntilShown();
  if (App::isInMainMenu()) player.Press("_Single/Slot0");
  UntilShown();
  rpg::GameInput::ResetToDefaults();                   // it may have bound other keys
  Equip(player, Outfit{.items = visit.outfit.items});  // and may have lost anything
  App::LoadMap();
  UntilShown();
  App::LoadLevel(std::string(visit.place));
  UntilShown();
  PlayThrough(visit);
}

INSTANTIATE_TEST_SUITE_P(In, Curious, testing::ValuesIn(kPlaces),
                         [](const auto& row) { return fmt::format("{}_{}", row.index, row.param->place); });

INSTANTIATE_TEST_SUITE_P(Alone, Meddlers, testing::Values(Party::Company::Alone));
INSTANTIATE_TEST_SUITE_P(OnACouch, Meddlers, testing::Values(Party::Company::Couch));
INSTANTIATE_TEST_SUITE_P(Online, Meddlers, testing::Values(Party::Company::Online));

}  // namespace
}  // namespace story
