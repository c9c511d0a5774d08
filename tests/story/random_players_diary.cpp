#include "random_players_diary.h"

#include "app/scene_flow.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "kit/play_test.h"
#include "net/net_server.h"

namespace story {

using kit::Player;
using rpg::game::IEvent;
using rpg::game::TQEventType;

namespace {

struct Deed {
  TQEventType event;
  const char* ofHeroes;
  const char* ofOthers = nullptr;  // used for anybody who isn't one of the players' heroes
};

// Events that every peer gets: read on the master.
constexpr Deed kShared[] = {
    {TQEventType::A2A_Hit, "struck", "were struck"},
    {TQEventType::S2S_Dead, "died", "killed"},
    {TQEventType::M2A_Resurrected, "got up", "got up"},
    {TQEventType::A2A_Dig, "dug"},
    {TQEventType::A2A_Social, "waved"},
    {TQEventType::M2A_TakenToHand, "carried", "carried"},
    {TQEventType::A2M_PlaceFromHand, "set up"},
    {TQEventType::M2A_Exploded, "blew up", "blew up"},
    {TQEventType::M2A_Interacted, "used", "used"},
    {TQEventType::M2A_ItemPicked, "picked up"},
    {TQEventType::M2A_DialogStart, "talked", "talked"},
    {TQEventType::M2A_TaskComplete, "did tasks", "did tasks"},
    {TQEventType::A2A_ItemUpgraded, "had something upgraded"},
};
// Events that only the hero's own peer gets.
constexpr Deed kOwn[] = {{TQEventType::S2S_HeroSkillUsed, "cast"},
                         {TQEventType::S2S_ItemBought, "bought"},
                         {TQEventType::S2S_ItemSold, "sold"},
                         {TQEventType::S2S_ItemUsed, "ate and drank"},
                         {TQEventType::S2S_ItemEquipped, "changed clothes"},
                         {TQEventType::S2S_BackpackSlotsSwapped, "tidied up"},
                         {TQEventType::S2S_HeroSkillUpgraded, "learned"},
                         {TQEventType::S2S_HeroPointUsed, "learned"},
                         {TQEventType::S2S_DropFromBackpack, "threw away"}};

std::string Where(const Player& player) {
  if (player.isPlaying()) return player.locationID() + (player.Do(&App::isMaster) ? "" : " as a guest");
  if (player.onMap()) return "the map";
  return player.Do([] {
    if (App::isLoadingShown()) return "loading screens";
    if (!App::isInMainMenu()) return "cutscenes";
    return App::server().inGame() ? "the lobby" : "the main menu";
  });
}

}  // namespace

Diary::Diary() {
  for (auto deeds : {std::span<const Deed>(kShared), std::span<const Deed>(kOwn)})
    for (const Deed& deed : deeds)
      for (const char* name : {deed.ofHeroes, deed.ofOthers})
        if (name) m_deeds[name] = 0;
}

void Diary::Look(const std::vector<Player*>& party) {
  ++m_frames[Where(*party.front())];
  kit::Machine* master = &party.front()->machine();
  for (const Player* player : party) {
    kit::Machine& machine = player->machine();
    const std::size_t read = std::exchange(m_read[&machine], machine.eventCount());
    if (read == machine.eventCount() || !player->isPlaying()) continue;
    player->Do([&] {
      auto count = [&](const IEvent& e, std::span<const Deed> deeds) {
        const auto deed = std::ranges::find(deeds, e.eventType(), &Deed::event);
        if (deed == deeds.end()) return;
        const char* name = App::game()->GetHero(e.receiver()) ? deed->ofHeroes : deed->ofOthers;
        if (name) Enter(name);
      };
      for (const IEvent& e : machine.EventsSince(read)) {
        if (&machine == master) count(e, kShared);
        count(e, kOwn);
      }
    });
  }
}

std::string Diary::Summary() const {
  std::string text;
  for (const auto& [place, frames] : m_frames)
    text += fmt::format("{:.0f} s in {}, ", float(frames) * kit::PlayTest::kFrame, place);
  for (const auto& [deed, times] : m_deeds) text += fmt::format("{} {}, ", deed, times);
  return text;
}

}  // namespace story
