#pragma once

#include "kit/kit.h"
#include "kit/party.h"
#include "quests/quest_system.h"

namespace quests {

using namespace rpg::questsystem;
namespace TQEvents = rpg::game::TQEvents;
using Texts = std::vector<std::string>;

// A node in its stored form. Ports are ids between blanks, "-" for an empty one.
std::string N(std::string_view kind, std::string_view id, std::string_view in, std::string_view out,
              std::string_view members = {});
std::string Graph(const Texts& nodes);

// A graph that runs offline, without a game: the test gives the answers.
class GraphTest : public testing::Test {
 protected:
  GraphTest();

  // These start the graph and give what it sends until all is quiet.
  Texts Load(const Texts& nodes, std::string_view state = {});
  Texts Play(std::string_view script);
  Texts Reload();  // from its saved state

  Texts Settle();
  Texts Next(std::string_view nodeID);  // what follows the M2A_DialogNext
  Texts current() const;
  template <class T>
  T& node(std::string_view id) const {
    return dynamic_cast<T&>(*graph->GetNodeInChildren(id));
  }

  kit::CapturedLog log;
  kit::Party party;
  rt::Peer::Scope scope{party[0].peer};
  std::shared_ptr<QuestCallbacks> callbacks = std::make_shared<QuestCallbacks>();
  std::map<std::string, std::string, std::less<>> graphs;  // stored, by subquest id
  std::map<std::string, int, std::less<>> items;
  std::shared_ptr<QuestSystem> graph;

 private:
  Texts Start(std::string_view state);
};

Texts Only(std::string_view start, Texts events);

}  // namespace quests
