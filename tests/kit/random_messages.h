#pragma once

#include <functional>
#include <random>

#include "data/game_item.h"
#include "game/events/byte_stream_buffer.h"
#include "game/events/event.h"

namespace kit {

// The messages of a cheating player: well formed, chosen at random from the tables of events, and filled with ids,
// items and places of the running game. A message depends only on the seed, its number and what the player knows: so it
// stays the same if others are left out.
class RandomMessages {
 public:
  struct Word {
    std::string name, text;  // "Bob's axe", and the id that it has in this run
  };
  struct Message {
    int code = 0;  // 0: none
    vald::Bytes bytes;
    std::string meaning;  // with names in place of ids
  };

  void LookAround();  // adds the ids and places of whatever is in the running peer's location

  std::uint32_t seed = 1;

  // --- the cheating player, and what he knows
  int actorID = 0;
  std::string heroID;
  bool isMaster = false;
  std::vector<Word> ids;
  std::function<bool(std::string_view itemID)> sparesItem;  // never names such items
  std::vector<rt::Vec3> places{{}};                         // the first is where his hero stands
  std::function<bool(const rpg::game::IEvent&)> spares;     // leaves such events out

  // Call it as a peer that receives the message: most of what that peer would refuse at once is left out.
  Message Next(int number);
  static Message Pose(int viewID, rt::Vec3 place);  // says where something of his is

  // --- for what the player does besides, by the same dice
  void Begin(int number);
  int Dice(int sides) { return int(m_chance() % unsigned(sides)); }
  auto& Any(const auto& all) { return *std::next(std::begin(all), Dice(int(std::size(all)))); }
  std::string AnyWord(const std::vector<Word>& words);
  std::string WithNames(std::string text) const;

 private:
  void Fill(const rt::Type& type, void* at, std::string_view member);
  rt::Value AnyData(rpg::game::TQEventType type);
  std::string AnyText(std::string_view member = {});
  rt::Vec3 AnyPlace();
  std::shared_ptr<rpg::gameitem::GameItem> AnyItem();
  Message GameEvent();
  Message CoopEvent();
  Message ViewEvent();

  std::vector<Word> m_itemIDs;
  std::mt19937 m_chance;
  std::uint32_t m_focus = 0;
};

}  // namespace kit
