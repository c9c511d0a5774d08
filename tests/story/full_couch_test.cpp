#include "places.h"

namespace story {
namespace {

// Three and four players on a couch, in places where one of them has to go far away, or where there is little room.
class FullCouch : public Party, public testing::WithParamInterface<std::tuple<const Visit*, int>> {};

TEST_P(FullCouch, LongCanFinishEachLocation) {
  const auto [visit, count] = GetParam();
  couchPlayers = count;
  Finish(*visit, Company::Couch);
}

std::string NameOf(const testing::TestParamInfo<std::tuple<const Visit*, int>>& test) {
  return fmt::format("{}_by_{}", std::get<0>(test.param)->place, std::get<1>(test.param));
}
INSTANTIATE_TEST_SUITE_P(OnCouch, FullCouch,
                         testing::Combine(testing::Values(&kWoods, &kMill, &kLabyrinth, &kReeds, &kCellar, &kStoneRing),
                                          testing::Values(3, 4)),
                         &NameOf);

}  // namespace
}  // namespace story
