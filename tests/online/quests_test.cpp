// What is to be done, as the guests' screens say it.

#include "game/events/story.h"
#include "online_test.h"
#include "runtime/ui/rect.h"

namespace online_test {

namespace {

constexpr std::string_view kErrand = R"(
errand:
  talk npc_smith !
    npc: The anvil wants apples.
  quest npc_smith
    task "Pull the lever": use lever
    task "Find apples": has item_apple 4
    task "Look into the chest": use chest
  talk npc_smith !
    npc: Well done.
  quest
    task "Pull it again": all(var pulled = yes, uses lever, uses chest)
)";

using Lines = std::vector<std::string>;

Lines MarksOfTheMap() {
  Lines marks;
  for (rt::Transform* mark : kit::UiDriver::Find("_Map/Places")->transform().children())
    if (mark->object().activeSelf())
      marks.push_back(
          fmt::format("{} at {:.0f} {:.0f}", mark->name(), mark->localPosition().x, mark->localPosition().y));
  std::ranges::sort(marks);
  return marks;
}

}  // namespace

class GuestTasks : public OnlineTest {
 protected:
  void ExpectOneView(const Party& party, std::string_view when) {
    SCOPED_TRACE(when);
    const Lines ours = party[0]->Do(&kit::WhatIsToDo);
    for (Player* player : party) player->Tap(ControlType::Map);
    Frames(3);
    const Lines map = party[0]->Do(&MarksOfTheMap);
    EXPECT_FALSE(ours.empty() || map.empty());
    for (Player* guest : party) {
      EXPECT_EQ(guest->Do(&kit::WhatIsToDo), ours);
      EXPECT_EQ(guest->Do(&MarksOfTheMap), map);
    }
    for (Player* player : party) player->Tap(ControlType::Map);
    Frames(3);
  }
};

TEST_F(GuestTasks, MatchHostsTaskListAndMapMarkers) {
  Party party = PlayOnline(Yard(kErrand), 2);
  Player &master = *party[0], &bob = *party[1];
  ExpectOneView(party, "at first");
  master.Talk("npc_smith");
  Wait(0.5f);
  bob.Use("lever");
  Give(master, "item_apple", 3);
  Give(bob, "item_apple", 1);
  Wait(0.5f);
  ExpectOneView(party, "with one task done, and another begun");

  party.push_back(&Join());
  UntilPlaying(*party[2]);
  ExpectOneView(party, "for who comes late");

  App::LoadLevel(std::string(kPlace));
  UntilShown();
  ExpectOneView(party, "after a change of scene");

  Give(master, "item_apple", 1);
  master.Use("chest");
  Wait(0.5f);
  ExpectOneView(party, "with all done");
  party[2]->Talk("npc_smith");
  Wait(0.5f);
  ExpectOneView(party, "with a task that leads from one thing to the next");
  TQEvents::SendM2M_SetQuestVariable({"pulled", "yes"});
  Wait(0.5f);
  ExpectOneView(party, "at its second half");
}

// The master's quests begin in the frame in which its level is ready. A guest who has waited for a second is admitted
// even if events are still on their way.
TEST_F(GuestTasks, ReachGuestWhoJoinsAsQuestsBegin) {
  constexpr int kJoins = 5;  // a frame apart
  std::vector<std::string> places;
  for (int i = 0; i <= kJoins; ++i)
    places.push_back(Place(R"("rows": ["#####", "#.l.#", "#.@.#", "#####"],
      "legend": {"l": {"id": "lever", "item": "inter_lever"}})",
                           "errand:\n  quest\n    task \"Pull the lever\": use lever\n",
                           fmt::format("level_errand{}", i)));
  Party party = PlayOnline(Yard(), 2);
  App::LoadLevel(places[kJoins]);
  int frames = 0;
  for (; !App::coop()->onLevel(); ++frames) Frames();
  for (int i = 0; i < kJoins; ++i) {
    SCOPED_TRACE(i);
    party[1]->Do(&App::LoadMainMenu);
    UntilShown();
    App::LoadLevel(places[i]);
    Frames(frames - int(1 / kFrame) - 3 + i);
    Rejoin(*party[1]);
    UntilPlaying(*party[1]);
    UntilShown();
    EXPECT_EQ(party[1]->Do(&kit::WhatIsToDo), kit::WhatIsToDo());
  }
}

TEST_F(OnlineTest, GuestPaysAndTradesOnlyInHisOwnDialogue) {
  Party party = PlayOnline(Place(R"("rows": ["#########", "#.s...t.#", "#.......#", "#...@...#", "#########"],
      "legend": {"s": {"id": "npc_smith", "item": "inter_villager"}, "t": {"id": "stall", "item": "inter_stall"}})",
                                 "goods:\n  talk npc_smith !\n    pay item_wood 3\n    npc: Look.\n    use stall\n"),
                           2);
  Player& guest = *party[1];
  Give(guest, "item_wood", 10);
  TQEvents::SendM2A_DialogStart({.heroID = guest.heroID(), .npcID = "npc_smith", .senderID = "goods.1"});
  Wait(0.5f);
  TQEvents::SendM2P_TakeFromBackpack(guest.heroID(), {.entityID = "item_wood", .amount = 3});
  TQEvents::SendM2A_Interacted("stall", guest.heroID());
  TQEvents::SendM2A_DialogEnd({}, "npc_smith");
  Wait(0.5f);
  EXPECT_TRUE(guest.Has("item_wood") == 10 && !guest.Sees("_ShopWindow/Goods")) << "the guest hasn't asked for this";

  guest.Talk("npc_smith");
  Wait(1);
  EXPECT_EQ(guest.Has("item_wood"), 7);
  EXPECT_TRUE(guest.Sees("_ShopWindow/Goods"));
}

}  // namespace online_test
