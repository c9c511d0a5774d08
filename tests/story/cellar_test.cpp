#include "places.h"
#include "runtime/scene/world.h"
#include "ui/hud/hud.h"

namespace story {
namespace {

using Way = std::vector<rt::Vec3>;

// Along the middle of the ledges.
const Way kOverThePit = {{19, 0, 7}, {19, 0, 11}, {15, 0, 11}, {15, 0, 15}, {19, 0, 15}, {19, 0, 19}};
const Way kToTheFarBox = {{29, 0, 19}, {37, 0, 19}, {37, 0, 15}, {33, 0, 15}, {33, 0, 13}};

void Go(Player& player, const Way& way) {
  for (rt::Vec3 point : way) player.WalkTo(point);
}

Way Back(const Way& way) {
  return {way.rbegin(), way.rend()};
}

// One by one, the leader first: who follows on a ledge steps off it. On a couch nobody can be left far behind.
void Cross(Party& party, const Way& way) {
  auto aside = [&](Player* each) { return rt::kRight * (each == &party.leader() ? -3.0f : 3.0f); };
  for (Player* each : party.players) each->Rest();
  for (Player* each : party.players) each->WalkTo(way.front() + aside(each), 1.5f);
  for (Player* each : party.players) {
    Go(*each, way);
    each->WalkTo(way.back() + aside(each), 1.5f);  // a friend may rest there already
  }
}

void PutOn(Player& player, std::string_view plate) {
  player.WalkTo(plate, 1.3f);
  player.Face(plate);
  player.Tap(ControlType::Action);
  player.Wait(1.5f);
}

void WeighDownTheFirstPlate(Party& party) {
  Player& player = party.leader();
  player.WalkTo(kOverThePit.front());
  player.Fight(9);
  for (Player* each : party.players) each->Rest();
  player.Use("box_near");
  Cross(party, kOverThePit);
  PutOn(player, "plate_west");
}

void OpenTheGate(Party& party) {
  Player& player = party.leader();
  WeighDownTheFirstPlate(party);
  for (Player* each : party.players)
    if (each != &player) each->WalkTo({15.5f, 0, 21.2f}, 1.2f);  // they wait by the wall, where nothing shoves them off
  Go(player, kToTheFarBox);
  player.Use("box_far");
  if (party.WorstMoment()) player.Use("box_far");  // it is back in its place
  Go(player, Back(kToTheFarBox));
  PutOn(player, "plate_east");
}

void Walk(Party& party) {
  Player& player = party.leader();
  OpenTheGate(party);
  player.WalkTo("cage", 3);
  player.Fight(9);
  player.Attack("cage");
  if (party.Variable("gf_pumpkin_saved") != "true") player.Talk("npc_pumpkinSeller", {1, 1, 1});
  Cross(party, Back(kOverThePit));
  party.GoThrough("exit");
  EXPECT_EQ(party.Variable("gf_pumpkin_saved"), "true");
  EXPECT_EQ(player.locationID(), kVillage.place);
  EXPECT_LT(Distance(player.position(), player.PlaceOf("cellar_door")), 4);
}

}  // namespace

const Visit kCellar{"level_gloamfen_04_dungeon1",
                    {.level = 12,
                     .items = {{"weapon_axe", 1, 2}, {"shield_02"}, {"item_potion_heal", 3}},
                     .open = {"level_gloamfen_04"}},
                    Walk};

using Cellar = Party;
VISIT_TESTS(Cellar, kCellar)

// The way from the last fight leads to a corner of the cage, which a click must reach too.
TEST_F(Cellar, LongHeroReachesCornerOfCageByClick) {
  Arrive(kCellar);
  players = {&AddPlayer(machine(), Hands::Mouse, 0)};
  Walk(*this);
}

TEST_F(Cellar, ArrowPointsToPressurePlateWithoutBox) {
  Player& player = Arrive(kCellar);
  auto arrow = [] { return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskArrow(); };
  WeighDownTheFirstPlate(*this);
  Go(player, kToTheFarBox);
  player.WalkTo("box_far");
  Frames(2);
  EXPECT_EQ(arrow(), player.PlaceOf("plate_east"));
  Go(player, Back(kToTheFarBox));
  player.Use("box_near");
  PutOn(player, "plate_east");
  EXPECT_EQ(arrow(), player.PlaceOf("plate_west"));
}

TEST_F(Cellar, BoxReturnsToItsPlaceAfterFallingWithHero) {
  Player& player = Arrive(kCellar);
  const rt::Vec3 home = player.PlaceOf("box_near");
  player.Use("box_near");
  player.Steer({-0.5f, 1});
  TryAgain(*this);
  EXPECT_LT(Distance(player.PlaceOf("box_near"), home), 0.3f);
  OpenTheGate(*this);
  player.WalkTo("cage", 3);
}

TEST_F(Cellar, BoxOnPressurePlateOpensPantry) {
  Player& player = Arrive(kCellar);
  OpenTheGate(*this);
  player.Fight();
  player.Use("box_near");
  player.WalkTo({7, 0, 21});
  PutOn(player, "plate_pantry");
  player.WalkTo("thief_trap", 0.3f);
  player.Run({0, 1}, 1);
  ASSERT_LT(Distance(player.position(), player.PlaceOf("thief_trap")), 0.7f) << "caught";
  for (int blows = 0; blows < 4; ++blows) player.Tap(ControlType::Action), Wait(0.8f);
  player.Use("pantry");
  Wait(1);
  EXPECT_EQ(Secrets(kCellar.place), 1);
  player.WalkTo("cage", 3);  // the first gate has stayed open
}

}  // namespace story
