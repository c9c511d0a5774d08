#include <gtest/gtest.h>

#include "ui/hud/items/amount_window.h"
#include "ui/hud/items/flying_icons.h"

namespace items_test {

using rpg::ui::FlyingIcons;
using rpg::ui::HeldStepper;

TEST(HeldStepper, AmountChangesFasterWhileButtonIsHeld) {
  HeldStepper stepper;
  std::vector<int> changes;
  for (int frame = 0; frame < 196; ++frame)
    if (int change = stepper.Update(true, 1, 1 / 60.0f)) changes.push_back(change);
  EXPECT_EQ(changes, (std::vector{1, 1, 1, 1, 1, 1, 5, 5, 5, 5, 5, 5, 25, 25, 25, 25, 25, 25, 100, 100}));

  EXPECT_EQ(stepper.Update(true, 0.05f, 9), 0) << "a stick near its middle only waits";
  EXPECT_EQ(stepper.Update(true, -1, 0.3f), -200) << "a long frame, the other way";
  EXPECT_EQ(stepper.Update(false, 0, 1), 0);
  EXPECT_EQ(stepper.Update(true, -1, 1), -1);
  EXPECT_EQ(stepper.Update(true, -1, 0.4f), 0);
}

TEST(FlyingIcons, IconCountGrowsSlowlyWithItemAmount) {
  for (auto [amount, picked, traded] :
       {std::tuple{0, 0, 0}, {3, 3, 3}, {4, 7, 4}, {7, 9, 6}, {10, 11, 7}, {100, 21, 12}, {1000, 31, 17}}) {
    EXPECT_EQ(FlyingIcons::IconCountForPickUp(amount), picked) << amount;
    EXPECT_EQ(FlyingIcons::IconCountForTrade(amount), traded) << amount;
  }
}

}  // namespace items_test
