// Players who keep the rules: joining, moving, travelling and leaving.

#include "online_test.h"

namespace online_test {

class Together : public OnlineTest, public testing::WithParamInterface<bool> {};

TEST_P(Together, FourJoinWalkTravelAndStayAlike) {
  Cave();
  Party party = PlayOnline(Yard(), 3);
  if (GetParam()) MakeLinesBad(3);
  rt::Vec3 start = party[0]->position();
  party[1]->WalkTo(start + rt::Vec3{-4, 0, -2});
  party[2]->Steer({1, -0.3f});
  party.push_back(&Join());
  if (GetParam()) MakeLinesBad(4);
  UntilPlaying(*party[3]);
  party[2]->Rest();
  ExpectAllAlike(party);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(CoopIDOf(*party[i]), i);
    EXPECT_EQ(ViewOf(party[i]->heroID())->owner(), ActorOf(*party[i]));
  }
  party[3]->machine().Picture("party");

  App::LoadLevel(std::string(kCave));
  Until("all in the cave", [&] {
    return std::ranges::all_of(party, [](Player* it) { return it->playing() && it->locationID() == kCave; });
  });
  ExpectAllAlike(party);
  for (Player* player : party) EXPECT_LT(rt::Distance(player->position(), party[0]->position()), 1.5f);
}
INSTANTIATE_TEST_SUITE_P(, Together, testing::Bool(), [](auto& it) { return it.param ? "OnBadLines" : "OnGoodLines"; });

}  // namespace online_test
