/*
 * Turns short node lists and scripts into stored graphs and runs them for the tests. Load and Play
 * put JSON into the graph table, and Start reads the main graph from there, applies a saved state
 * and settles. The same table and the item counts answer the callbacks, so a test can change the
 * world between steps.
 */
#include "quest_kit.h"
#include "game/events/story.h"

#include <sstream>

#include "foundation/record_json.h"
#include "quests/script/script.h"

namespace quests {

static std::string Ports(std::string_view ids) {
  std::istringstream words{std::string(ids)};
  std::string list;
  // For example "a - b" becomes ["a",null,"b"], and an empty text becomes [].
  for (std::string id; words >> id;) list += (list.empty() ? "" : ",") + (id == "-" ? "null" : '"' + id + '"');
  return "[" + list + "]";
}

std::string N(std::string_view kind, std::string_view id, std::string_view in, std::string_view out,
              std::string_view members) {
  // The members are inserted as raw JSON, so they come without braces or a leading comma.
  return fmt::format(R"({{"$type":"rpg.questsystem.{}, editor","nodeID":"{}","in":{},"out":{}{}{}}})", kind, id,
                     Ports(in), Ports(out), members.empty() ? "" : ",", members);
}

std::string Graph(const Texts& nodes) {
  std::string list;
  for (const std::string& node : nodes) list += (list.empty() ? "" : ",") + node;
  return R"({"m_nodes":[)" + list + "]}";
}

Texts Only(std::string_view start, Texts events) {
  std::erase_if(events, [&](const std::string& e) { return !e.starts_with(start); });
  return events;
}

GraphTest::GraphTest() {
  callbacks->SetDummy();
  callbacks->loadQuestCallback = [this](std::string_view id) {
    return vald::FromJSON<QuestSystem>(graphs[std::string(id)]);
  };
  // An item that was never set counts as 0.
  callbacks->getItemAmount = [this](std::string_view id) { return items[std::string(id)]; };
  // The party may step before a graph has been started, hence the check. Updating first lets the
  // graph's events go out in the same step.
  party[0].step = [this](float dt) {
    if (graph) graph->Update(dt);
    rpg::game::GameEvents::SendAllEvents();
  };
  log.Clear();
}

Texts GraphTest::Load(const Texts& nodes, std::string_view state) {
  // The empty id stands for the main graph; other ids are subquests.
  graphs[""] = Graph(nodes);
  return Start(state);
}

Texts GraphTest::Play(std::string_view text) {
  Script script = Script::Translate("t", text);
  // Throws the first mistake, so a test can't go on with a badly translated script.
  for (const ScriptMistake& mistake : script.mistakes) throw mistake;
  for (auto& [id, made] : script.graphs) graphs[id] = vald::ToJSON(*made);
  return Start({});
}

Texts GraphTest::Reload() {
  // The state is written to text before Start replaces the graph, so a reload covers the stored
  // form as well.
  return Start(vald::ToJSON(graph->GetState()));
}

Texts GraphTest::Start(std::string_view state) {
  // Events left over from the previous graph must not show up in the result.
  party[0].TakeEvents();
  graph = callbacks->loadQuestCallback("");
  if (!graph) throw std::runtime_error(log.errors().at(0));
  // The state object lives only until this call is over.
  graph->Init(vald::FromJSON<QuestSystemState>(state).get(), callbacks);
  return Settle();
}

Texts GraphTest::Settle() {
  party.Settle();
  return party[0].TakeEvents();
}

Texts GraphTest::Next(std::string_view nodeID) {
  TQEvents::SendM2A_DialogNext(nodeID);
  // Takes the test's own event out of the record, so only the reply is returned.
  party[0].TakeEvents();
  return Settle();
}

Texts GraphTest::current() const {
  Texts ids;
  graph->ForeachCurrentNode([&](Node& node) { ids.push_back(node.nodeID); });
  return ids;
}

}  // namespace quests
