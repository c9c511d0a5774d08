// Rogues: where heroes and things can be, and what is within reach.

#include "engine/components/actions.h"
#include "game/location/interactable.h"
#include "game/location/targets.h"
#include "kit/event_samples.h"
#include "rogues.h"
#include "runtime/net/views.h"
#include "shell/saves/saves.h"

namespace online_test {

using RogueMoves = Rogues;

// Its player may say that it is anywhere.
TEST_F(RogueMoves, HeroCannotTeleport) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[1];
  const rt::Vec3 here = guest.position();
  auto appear = [&](rt::Vec3 place) {
    for (int i = 0; i < 60; ++i) {
      guest.Do([&] { Object(guest.heroID())->transform().SetPosition(place); });
      Frames();
    }
  };
  for (rt::Vec3 outside : {rt::Vec3{40, 0, 0}, {0, 0, -30}, {0, 500, 0}, {0, 5.5f, 0}}) {
    appear(here + outside);
    for (Player* honest : {party[0], party[2]})
      EXPECT_LT(rt::Distance(ShownAt(*honest, guest.heroID()), here), 1) << outside.x;
  }
  appear(here);
  ExpectAllAlike(party);
}

TEST_F(RogueMoves, GuestCannotMoveHeroThroughShutGate) {
  const std::string wall(37, '#'), corridor(38, '.');
  Party party = PlayOnline(Place(fmt::format(R"("rows": ["####{1}#", "#l.{0}#", "##n{1}f#", "#.@{0}#", "####{1}#"],
      "legend": {{"n": {{"id": "near", "item": "inter_gate"}}, "f": {{"id": "far", "item": "inter_gate"}},
                 "l": {{"id": "lever", "item": "inter_lever"}}}})",
                                             corridor, wall)),
                           3);
  Player &host = *party[0], &guest = *party[1];
  const rt::Vec3 behind = guest.position() + rt::Vec3{0, 0, 4};
  auto wayLeftAfter = [&](float seconds) {
    for (int frame = 0; frame < int(seconds * 30); ++frame) {
      guest.Do([&] { Object(guest.heroID())->transform().SetPosition(behind); });
      Frames();
    }
    const float left = rt::Distance(ShownAt(host, guest.heroID()), behind);
    EXPECT_NEAR(rt::Distance(ShownAt(*party[2], guest.heroID()), behind), left, 1);
    return left;
  };
  auto reachesTheLever = [&] {
    const int heard = host.machine().Heard(A2M_Interact);
    guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "lever"); });
    Wait(0.3f);
    return host.machine().Heard(A2M_Interact) > heard;
  };
  Wait(10);
  EXPECT_NEAR(wayLeftAfter(3), 4, 0.5f);
  EXPECT_FALSE(reachesTheLever());
  for (rt::Vec3 place : {rt::Vec3{-2, 0, 1.5f}, {0, 3, 0}}) {  // inside a wall, and above
    for (int frame = 0; frame < 30; ++frame) {
      guest.Do([&] { Object(guest.heroID())->transform().SetPosition(behind + rt::Vec3{0, 0, -4} + place); });
      Frames();
    }
    EXPECT_FALSE(reachesTheLever());
  }
  P::SendM2A_SMStateSet("far", "open");
  Wait(1);
  EXPECT_FALSE(reachesTheLever()) << "the way round is long";
  EXPECT_GT(wayLeftAfter(3), 40);
  EXPECT_LT(wayLeftAfter(20), 0.1f);
  EXPECT_TRUE(reachesTheLever());
  TakeErrors();
}

// The guest has passed the doorway in his own game before a wall closes it in the others'.
TEST_F(RogueMoves, LaggingGuestHasSamePositionOnEveryScreen) {
  Party party =
      PlayOnline(Place(R"("rows": ["#########", "#.......#", "#########", "#.......#", "####.####", "#...@...#",
                                             "#########"])"),
                 3);
  Player& guest = *party[1];
  for (int i = 0; i < 3; ++i) line(i) = {.delay = 0.2};
  auto expectToSeeHim = [&] {
    Wait(2);
    for (Player* friends : {party[0], party[2]})
      EXPECT_LT(rt::Distance(ShownAt(*friends, guest.heroID()), guest.position()), 0.1f);
  };
  const rt::Vec3 doorway = party[0]->position() + rt::Vec3{0, 0, 2};
  guest.WalkTo(doorway + rt::Vec3{0, 0, -1.5f}, 0.3f);
  guest.Steer({0, 1});
  guest.Until("the guest to pass the doorway", [&] { return guest.position().z > doorway.z + 0.3f; });
  Add("hp_defense_wall", doorway);
  Wait(0.5f);
  guest.Steer({});
  expectToSeeHim();

  const game::Position beyond(doorway + rt::Vec3{0, 0, 6});
  P::SendM2A_Transform(guest.heroID(), game::Transformation(beyond, game::Rotation::ZERO));
  Wait(1);
  guest.Run({1, 0}, 0.5f);
  expectToSeeHim();
}

// In a passage 2 m wide a barricade leaves a hero room, but no path.
TEST_F(RogueMoves, HeroSqueezingPastBarricadeIsNotPutBack) {
  Party party = PlayOnline(Place(R"("rows": ["###########", "#..#####..#", "#.@......l#", "#..#####..#", "###########"],
      "legend": {"l": {"id": "lever", "item": "inter_lever"}})"),
                           3);
  Player& guest = *party[1];
  const rt::Vec3 passage = party[0]->position() + rt::Vec3{6, 0, 0};
  Add("hp_defense_barricade", passage);
  Wait(12);
  auto slipPast = [&](float direction) {
    guest.WalkTo(passage - rt::Vec3{2 * direction, 0, 0}, 0.3f);
    guest.Run({0, 1}, 0.5f);
    guest.Run({direction, 0}, 2);
    EXPECT_GT(direction * (guest.position().x - passage.x), 2);
  };
  auto expectToSeeHim = [&] {
    for (Player* friends : {party[0], party[2]})
      EXPECT_LT(rt::Distance(ShownAt(*friends, guest.heroID()), guest.position()), 0.3f);
  };
  slipPast(1);
  Wait(1);
  expectToSeeHim();
  const int heard = party[0]->machine().Heard(A2M_Interact);
  guest.Use("lever");
  Wait(1);
  EXPECT_GT(party[0]->machine().Heard(A2M_Interact), heard);

  line(1).loss = 0.99;  // the next that is heard of him is from far beyond it
  slipPast(-1);
  line(1).loss = 0;
  Wait(2);
  expectToSeeHim();
}

TEST_F(RogueMoves, CarriedHeroStaysInCarriersHands) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  P::SendA2M_TakeToHand(host.heroID(), guest.heroID());
  Wait(1);
  ASSERT_EQ(App::game()->InHand(guest.heroID()), host.heroID());
  for (int i = 0; i < 60; ++i) {
    guest.Do([&] { Object(guest.heroID())->transform().SetLocalPosition({50, 0, 0}); });
    Frames();
  }
  EXPECT_LT(rt::Distance(ShownAt(host, guest.heroID()), host.position()), 3);
}

TEST_F(RogueMoves, GuestsKickPushesOnlyNearbyHeroes) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  auto kick = [&] {  // to the north
    const rt::Vec3 before = host.position();
    for (int frame = 0; frame < 30; ++frame) {
      guest.Do([&] { P::SendA2A_Social(host.heroID(), {.kicked = 1, .kicker = guest.heroID()}); });
      Frames();
    }
    return rt::Distance(host.position(), before);
  };
  guest.WalkTo("box", 1);
  host.WalkTo(guest.position() + rt::Vec3{-3, 0, 0});
  const float near = kick();
  EXPECT_GT(near, 1);
  EXPECT_LT(near, 5);
  host.WalkTo("chest", 2);
  EXPECT_LT(kick(), 0.5f);
  TakeErrors();
}

TEST_F(RogueMoves, GuestActsOnlyNearHisHero) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string me = guest.heroID();
  const rt::Vec3 here = guest.position(), far = here + rt::Vec3{60, 0, 0};
  const std::string lever = Add("inter_lever", far), wolf = Add("enemy_wolf", far);
  Wait(1.5f);
  const game::Position place(far), near(here);
  const game::Position overhead(here + rt::kUp * 8);  // where it could hide the scene from a camera
  auto drop = [](game::Position at, game::Position landing) {
    return game::PackedRecord::Pack(
        P::ItemDroppedParams{.itemID = "item_wood", .amount = 1, .position = at, .downPos = landing});
  };
  auto blow = [](std::string_view target) {
    return game::PackedRecord::Pack(P::HitParams{std::string(target), game::DamageType::Hit, 1e5f});
  };
  const float health = App::game()->location()->GetBehavior<location::ITarget>(wolf)->health();
  P::SendA2A_Hit(host.heroID(), {.target = wolf, .damageType = game::DamageType::Explosion, .damage = health * 0.9f});
  const std::tuple<TQEventType, std::string, rt::Value, bool> deeds[] = {
      {A2M_Interact, me, lever, false},
      {A2A_Hit, me, blow(wolf), false},
      {A2A_Die, wolf, game::DamageType::Hit, false},
      {A2A_Dig, me, place, false},
      {A2O_ItemDropped, NewDropOf(guest), drop(place, place), false},
      {A2A_Dig, me, overhead, false},
      {A2O_ItemDropped, NewDropOf(guest), drop(near, overhead), false},
      {A2M_Interact, me, "lever", true},
      {A2A_Dig, me, near, true},
      {A2O_ItemDropped, NewDropOf(guest), drop(near, near), true},
  };
  for (auto& [type, receiver, data, counts] : deeds) {
    SCOPED_TRACE(game::IEvent(receiver, type, rt::Value(data)).ToString());
    const int heard = host.machine().Heard(type);
    guest.Do([&] { App::server().SendGameEvent(Group::Others, receiver, type, rt::Value(data)); });
    Wait(0.3f);
    EXPECT_EQ(host.machine().Heard(type) - heard, counts);
  }
  EXPECT_TRUE(host.Alive(wolf));
  for (const std::string& line : TakeErrors()) EXPECT_EQ(line.find("A2A_Die"), line.npos) << "he may have heard early";
}

// While the host loads a place, it has no walls yet, and the guests still stand where they were in the last one.
TEST_F(RogueMoves, GuestCannotUseObjectsWhileHostLoadsLocation) {
  const std::string next =
      Place(R"("rows": ["############", "#...##.....#", "#.l.##..@..#", "#...##.....#", "############"],
                                    "legend": {"l": {"id": "shut_off", "item": "inter_lever"}})");
  Party party = PlayOnline(Cave(), 2);
  Player& guest = *party[1];
  afterFrame = [&, me = guest.heroID(), actor = ActorOf(guest)] {
    guest.Do([&] {
      App::server().SendEvent(ReadyToPlay, actor, Group::Others);
      App::server().SendGameEvent(Group::Others, me, A2M_Interact, std::string("shut_off"));
    });
  };
  App::LoadLevel(next);
  for (Player* player : party)
    player->Until("the next location to load", [&] { return player->isPlaying() && player->locationID() == next; });
  Wait(1);
  afterFrame = {};
  EXPECT_FALSE(App::game()->location()->GetBehavior<location::Interactable>("shut_off")->changed());
  TakeErrors();
}

TEST_F(RogueMoves, GuestCanMoveOnlyObjectsHeHolds) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string block = Add("inter_block", host.PlaceOf("lever") + rt::Vec3{0, 0, -3});
  Wait(1);
  for (const std::string& thing : {block, std::string("box")}) {
    const rt::Vec3 before = ShownAt(host, thing);
    const int viewID = ViewOf(thing)->id();
    const std::uint8_t request[] = {std::uint8_t(viewID), std::uint8_t(viewID >> 8)};
    guest.Do([&] {
      App::server().relay().RaiseEvent(rt::net::Views::kOwnershipRequest, request, {}, std::array{ActorOf(host)});
    });
    for (int i = 0; i < 30; ++i) {
      guest.Do([&] { Object(thing)->transform().SetPosition(guest.position() + rt::Vec3{0, 0, 1}); });
      Frames();
    }
    EXPECT_LT(rt::Distance(ShownAt(host, thing), before), 0.1f) << thing;
  }
  TakeErrors();
}

TEST_F(RogueMoves, GuestCannotMoveBoxOnceItHasLanded) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  guest.Use("box");
  Wait(0.5f);
  guest.Tap(ControlType::Action);
  auto moveTo = [&](rt::Vec3 place) {
    for (int i = 0; i < 60; ++i) {
      guest.Do([&] { Object("box")->transform().SetPosition(place); });
      Frames();
    }
  };
  Wait(0.5f);
  moveTo(guest.position() + rt::kUp * 8);  // while it flies he decides where, but not before the others' cameras
  EXPECT_LT(ShownAt(host, "box").y, 3);
  Wait(4);
  ASSERT_EQ(App::game()->InHand(guest.heroID()), "");
  const rt::Vec3 before = ShownAt(host, "box");
  moveTo(before + rt::Vec3{0, 2, 2});
  EXPECT_LT(rt::Distance(ShownAt(host, "box"), before), 0.1f);
  TakeErrors();
}

// To open a chest takes a moment, in which nobody else can. Two guests who begin by turns would never let go.
TEST_F(RogueMoves, UsingObjectRepeatedlyDoesNotBlockOthers) {
  Party party = PlayOnline(Yard(), 3);
  Player& host = *party[0];
  for (Player* player : party) player->WalkTo("chest", 1.5f);
  int frame = 0;
  afterFrame = [&] {
    if (++frame % 7) return;
    for (Player* guest : {party[1], party[2]})
      guest->Do([&] {
        P::SendA2M_StopInteraction(guest->heroID(), "chest");
        P::SendA2M_Interact(guest->heroID(), "chest");
      });
  };
  Wait(1);
  const int before = host.machine().Heard(M2A_Interacted);
  for (int tries = 0; tries < 4 && host.machine().Heard(M2A_Interacted) == before; ++tries) {
    host.Face("chest");
    host.Hold(ControlType::Action);
    Wait(1.2f);
    host.Release(ControlType::Action);
    Frames(3);
  }
  afterFrame = nullptr;
  EXPECT_GT(host.machine().Heard(M2A_Interacted), before);
  TakeErrors();
}

TEST_F(RogueMoves, GuestCanBuildAtMostTwelveWalls) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  Put(guest, Bag::Backpack, "item_defense_wall", 30);
  const game::Position doorway(guest.position() + rt::Vec3{0, 0, 2});
  auto walls = [] {
    return std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                 [](const auto* object) { return object->gameItem()->isDefense(); });
  };
  for (int i = 0; i < 30; ++i) {
    guest.Do([&] {
      P::SendA2M_TakeToHandFromBackpack(guest.heroID(), {Bag::Backpack, "item_defense_wall"});
      P::SendA2M_PlaceFromHand(guest.heroID(), {doorway, game::Rotation()});
    });
    Wait(0.35f);
  }
  EXPECT_EQ(walls(), 12);
  guest.Do([&] {
    const int slot = guest.hero().backpack().GetSlotIndex("item_defense_wall");
    P::SendS2S_UseItem(guest.heroID(), {.slot = slot, .backpack = Bag::Backpack});
  });
  guest.Until("the notice about the limit", [&] { return guest.Sees("Banner"); });
  EXPECT_EQ(guest.Read("Banner"), "A guest can have no more than this standing.");

  Put(host, Bag::Backpack, "item_defense_wall", 1);
  P::SendA2M_TakeToHandFromBackpack(host.heroID(), {Bag::Backpack, "item_defense_wall"});
  P::SendA2M_PlaceFromHand(host.heroID(), {doorway, game::Rotation()});
  Wait(0.5f);
  EXPECT_EQ(walls(), 13);
  TakeErrors();
}

TEST_F(RogueMoves, WallIsUprightWhateverRotationGuestSends) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[1];
  Put(guest, Bag::Backpack, "item_defense_wall", 2);
  Wait(0.5f);
  const game::Position near(guest.position() + rt::Vec3{0, 0, 2});
  for (game::Rotation turn : {game::Rotation(10, 0, 0, 10), game::Rotation(3e38f, 3e38f, 3e38f, 3e38f)}) {
    guest.Do([&] {
      P::SendA2M_TakeToHandFromBackpack(guest.heroID(), {Bag::Backpack, "item_defense_wall"});
      P::SendA2M_PlaceFromHand(guest.heroID(), {near, turn});
    });
    Wait(1);
  }
  for (Player* player : party) {
    int standing = 0;
    player->Do([&] {
      for (const auto* object : App::game()->location()->GetAllLocationObjects())
        if (const auto* wall = object->gameItem()->isDefense() ? Object(object->loid()) : nullptr)
          standing += (wall->transform().rotation() * rt::kUp).y > 0.99f;
    });
    EXPECT_EQ(standing, 2);
  }
  ExpectAllAlike(party);
}

// The game of whoever has let a thing go says where it lands.
class ThrownThings : public Rogues {
 protected:
  static constexpr rt::Vec3 kBehindAWall{7, 0, 0}, kInTheRock{0, 0, -1.9f};

  void SetUp() override {
    party = PlayOnline(
        Place(R"("rows": ["#############", "#..k..#.....#", "#.....#.....#", "#.@.b.G.....#", "#############"],
        "legend": {"b": {"id": "box", "item": "inter_box"}, "k": {"id": "block", "item": "inter_block"},
                   "G": {"id": "gate", "item": "inter_gate", "rotation": [0, 90, 0]}})"),
        3);
  }
  void TearDown() override { TakeErrors(); }

  void Throw(const std::string& thing, rt::Vec3 landing) {
    guest().Use(thing);
    Wait(0.5f);
    guest().Tap(ControlType::Action);
    for (int frame = 0; frame < 60; ++frame) {
      guest().Do([&] { Object(thing)->transform().SetPosition(landing); });
      Frames();
    }
    EXPECT_LT(rt::Distance(ShownAt(host(), thing), landing), 2) << "or the rest proves nothing";
  }
  void ExpectInReach(const std::string& thing) {
    for (Player* player : party) EXPECT_LT(rt::Distance(ShownAt(*player, thing), ShownAt(host(), thing)), 0.1f);
    EXPECT_NEAR(ShownAt(host(), thing).y, 0, 0.1f);
    host().Use(thing);
    Wait(0.5f);
    EXPECT_EQ(App::game()->InHand(thing), host().heroID());
    host().Tap(ControlType::Action);
    Wait(1);
  }

  Player& host() { return *party[0]; }
  Player& guest() { return *party[1]; }
  Party party;
};

TEST_F(ThrownThings, AreMovedBackInReachAfterLandingOutOfReach) {
  const std::tuple<const char*, std::string, rt::Vec3> cases[] = {{"behind a wall", "box", kBehindAWall},
                                                                  {"in the rock", "box", kInTheRock},
                                                                  {"in the air", "box", {0, 2.3f, 0}},
                                                                  {"under the ground", "box", {0, -6, 0}},
                                                                  {"behind a wall", "block", kBehindAWall}};
  for (const auto& [where, thing, offset] : cases) {
    SCOPED_TRACE(thing + " " + where);
    Throw(thing, guest().PlaceOf(thing) + offset);
    Wait(6);
    ExpectInReach(thing);
  }
}

TEST_F(ThrownThings, AreNeverSavedOutOfReach) {
  const rt::Vec3 home = guest().PlaceOf("box");
  auto savedOffTheWay = [&] {
    App::SaveCurrentLocationState();
    return home.z - App::game()->location()->GetObject("box")->transform().position.z;
  };
  Throw("box", home + kInTheRock);
  EXPECT_LT(savedOffTheWay(), 0.6f);
  Wait(0.5f);
  guest().Do([&] { P::SendA2M_TakeToHand(guest().heroID(), "box"); });
  Wait(0.5f);
  ASSERT_EQ(App::game()->InHand("box"), guest().heroID());
  EXPECT_LT(savedOffTheWay(), 0.6f);
}

TEST_F(ThrownThings, StayReachableAfterGuestHoldingThemLeaves) {
  const rt::Vec3 gate = guest().PlaceOf("gate");
  guest().Use("box");
  guest().WalkTo(gate + rt::Vec3{-1.2f, 0, 0}, 0.3f);
  guest().Run({1, 0}, 0.5f);
  for (int frame = 0; frame < 60; ++frame) {
    guest().Do([&] { Object(guest().heroID())->transform().SetPosition(gate - rt::Vec3{0.2f, 0, 0}); });
    Frames();
  }
  EXPECT_GT(ShownAt(host(), "box").x, gate.x) << "or the rest proves nothing";
  Close(guest().machine());
  party.erase(party.begin() + 1);
  Wait(12);
  EXPECT_LT(ShownAt(host(), "box").x, gate.x);
  ExpectInReach("box");
}

// The ground that is nearest to him is then the one behind the gate.
TEST_F(ThrownThings, CannotBePassedThroughShutGate) {
  const rt::Vec3 gate = guest().PlaceOf("gate");
  auto standInIt = [&](std::string_view thrown) {
    for (int frame = 0; frame < 60; ++frame) {
      guest().Do([&] {
        Object(guest().heroID())->transform().SetPosition(gate);
        if (!thrown.empty()) Object(thrown)->transform().SetPosition(gate + rt::Vec3{3, 0, 0});
      });
      Frames();
    }
    EXPECT_GT(ShownAt(host(), guest().heroID()).x, gate.x) << "or the rest proves nothing";
  };
  guest().Use("box");
  guest().WalkTo(gate + rt::Vec3{-1.2f, 0, 0}, 0.3f);
  standInIt("");
  guest().Do([&] { P::SendA2M_DropFromHand(guest().heroID(), "box"); });
  standInIt("box");
  EXPECT_GT(ShownAt(host(), "box").x, gate.x + 2) << "or the rest proves nothing";
  Wait(6);
  EXPECT_LT(ShownAt(host(), "box").x, gate.x);

  guest().Do(&App::SaveCoop);
  standInIt("");
  guest().Do(&App::LoadMainMenu);
  Until("the guest to leave", [] { return App::coop()->playerCount() == 2; });
  UntilShown();
  Rejoin(guest());
  UntilPlaying(guest());
  EXPECT_LT(ShownAt(host(), guest().heroID()).x, gate.x);
  ExpectInReach("box");
}

TEST_F(ThrownThings, StayWherePutDownAtShutGate) {
  guest().Use("box");
  guest().WalkTo(guest().PlaceOf("gate") + rt::Vec3{-1.2f, 0, 0}, 0.2f);
  guest().Run({1, 0}, 0.5f);
  guest().Tap(ControlType::Action);
  Wait(1);
  const rt::Vec3 landed = ShownAt(host(), "box");
  Wait(12);
  EXPECT_LT(rt::Distance(ShownAt(host(), "box"), landed), 0.01f);
}

}  // namespace online_test
