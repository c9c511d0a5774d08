#pragma once

#include "../hud/hud_test.h"
#include "data/localization.h"
#include "runtime/ui/image.h"
#include "runtime/ui/scroll_view.h"

namespace hud_test {

class SheetsTest : public HudTest {
 protected:
  static std::string selected() { return rt::Focus::selected() ? rt::Focus::selected()->name() : ""; }

  // The rows of a list, also those that are scrolled out of sight.
  template <class Row>
  static std::vector<Row*> Rows(const rt::Ref<rt::Transform>& list) {
    std::vector<Row*> rows = list->object().GetAllInChildren<Row>(false);
    std::erase_if(rows, [](Row* row) { return row->object().isDestroyed(); });
    return rows;
  }

  // A gamepad has no button of its own for it.
  void OpenSheet(Player& player) {
    player.Tap(ControlType::Inventory);
    player.Tap(ControlType::TabRight);
    Frames(2);
  }

  static void LevelUp(Player& player, int level) {
    while (player.hero().level() < level) player.hero().AddExperience(player.hero().GetNextLevelExperience());
  }
};

class SheetsByDevice : public SheetsTest, public testing::WithParamInterface<Hands> {};

}  // namespace hud_test
