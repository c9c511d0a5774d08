#pragma once

#include "game/location/location.h"
#include "game/location/markers.h"
#include "hud/hud_test.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_slot.h"

namespace items_test {

using namespace hud_test;
using gameitem::Hero;
using BackpackType = Hero::BackpackType;
using Amounts = std::vector<std::pair<std::string, int>>;

// The real game, beside a camp chest and three stalls.
class ItemsTest : public HudTest {
 protected:
  std::string Market() {
    return Place(R"(
      "rows": ["##############",
               "#.k..s..w..h.#",
               "#............#",
               "#...@........#",
               "#............#",
               "##############"],
      "legend": {"k": {"id": "storage", "item": "inter_camp_chest"},  "s": {"id": "smith", "item": "inter_stall_smith"},
                 "w": {"id": "worker", "item": "inter_stall_worker"}, "h": {"id": "huckster", "item": "inter_stall"}})");
  }

  // A hero with the shovel in its hand, and only this in its backpack, a slot each. Its chest is empty.
  Player& PlayWith(const Amounts& things, Hands hands = Hands::Mouse) {
    Player& player = Play(Market(), hands);
    Pack(player, things);
    return player;
  }
  void Pack(Player& player, const Amounts& things) {
    Hero& hero = player.hero();
    for (BackpackType type : {BackpackType::Backpack, BackpackType::CampChest})
      for (auto slot : hero.GetBackpack(type)->slots())
        if (!slot.empty()) hero.TakeFromBackpack(type, slot.item()->instanceID(), slot.amount());
    for (int i = 0; i < Hero::QUICK_SLOT_COUNT; ++i) hero.SetQuickPanelItem(i, {});
    if (!hero.weapon()) Give(player, "weapon_shovel", 1);
    for (int i = 0; auto& [id, amount] : things)
      hero.PutToBackpack(BackpackType::Backpack, gameitem::GameItemManager::CreateGameItem(id), amount, i++);
    Frames(2);
  }
  void Open(Player& player, std::string_view loid) {
    player.Use(loid);
    player.Until("a window to open", [] { return !top().empty(); });
    Frames(3);
  }
  void Press(Player& player, std::initializer_list<std::string_view> paths) {
    for (std::string_view path : paths) {
      player.Press(path);
      Frames(3);
    }
  }
  void Drag(std::string_view from, std::string_view to, int machineIndex = 0) {
    ASSERT_TRUE(machine(machineIndex).ui().Drag(from, to));
    Frames(2);
  }

  static std::string Entry(const std::shared_ptr<gameitem::GameItem>& item, int amount) {
    if (!item) return "-";
    std::string name = item->itemID().substr(item->itemID().starts_with("item_") ? 5 : 0);
    return amount == 1 ? name : fmt::format("{}*{}", name, amount);
  }
  // As "apple*3 - weapon_club", without the empty slots at the end.
  static std::string Joined(Lines entries) {
    while (!entries.empty() && entries.back() == "-") entries.pop_back();
    std::string all;
    for (const std::string& entry : entries) all += (all.empty() ? "" : " ") + entry;
    return all;
  }
  static std::string Held(Hero& hero, BackpackType type = BackpackType::Backpack) {
    Lines entries;
    for (auto& slot : hero.GetBackpack(type)->slots()) entries.push_back(Entry(slot.item(), slot.amount()));
    return Joined(entries);
  }
  static std::string Worn(const Hero& hero) {
    return Joined({Entry(hero.hat(), 1), Entry(hero.shield(), 1), Entry(hero.weapon(), 1)});
  }
  // The pictures that lie in the slots below a part of the screen.
  static std::string Shown(std::string_view path) {
    rt::SceneObject* part = UiDriver::Find(path);
    if (!part) return UiDriver::Read(path);
    Lines entries;
    for (ui::UISlot* slot : part->GetAllInChildren<ui::UISlot>()) {
      auto views = slot->object().GetAllInChildren<ui::UIItem>();
      entries.push_back(views.size() > 1 ? "several"
                        : views.empty()  ? "-"
                                         : Entry(views[0]->gameItem(), views[0]->amount()));
    }
    return Joined(entries);
  }
  // What the hero has and the window shows, or how the two differ.
  static std::string Agreed(const std::string& held, std::string_view path) {
    return held == Shown(path) ? held : fmt::format("{} is shown as {}", held, Shown(path));
  }
  static std::string Carried(Player& player) { return Agreed(Held(player.hero()), "Carried/Slots"); }
  static std::string Stored(Player& player) {
    return Agreed(Held(player.hero(), BackpackType::CampChest), "Stored/Slots");
  }
  static std::string Wearing(Player& player) { return Agreed(Worn(player.hero()), "_Inventory/Worn"); }

  static std::string OnTheGround() {
    std::string all;
    game().location()->ForEach([&](location::ILocationObject& object) {
      if (auto* drop = object.behaviorAs<location::Drop>(); drop && drop->dropItem)
        all += fmt::format("{}*{} ", drop->dropItem->itemID(), drop->dropAmount);
    });
    return all;
  }

  static int Flying() {
    int count = 0;
    hud().object().Visit([&](rt::SceneObject& object) { return count += object.name() == "FlyingIcon", false; });
    return count;
  }
};

class WithEachDevice : public ItemsTest, public testing::WithParamInterface<Hands> {};
inline const auto kEachDevice = testing::Values(Hands::Mouse, Hands::Keyboard, Hands::Gamepad);

}  // namespace items_test
