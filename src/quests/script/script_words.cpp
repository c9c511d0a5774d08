#include "quests/script/script_words.h"

#include <charconv>

#include "quests/nodes/condition_nodes.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/nodes/flow_nodes.h"
#include "quests/nodes/task_nodes.h"

namespace rpg::questsystem {

namespace {

using enum ScriptWord::Place;
using rt::TypeOf;

// clang-format off
constexpr ScriptWord kWords[] = {
    {"show",     Anywhere,  TypeOf<GameObjectActivationNode>,            "objectID activate=1"},
    {"hide",     Anywhere,  TypeOf<GameObjectActivationNode>,            "objectID"},
    {"use",      Anywhere,  TypeOf<InteractionNode>,                     "objectID"},
    {"state",    Anywhere,  TypeOf<InterStateMachineNode_SetState>,      "objectID = state"},
    {"point",    Anywhere,  TypeOf<PointerNode>,                         "objectID?"},
    {"give",     Anywhere,  TypeOf<GiveQuestItemNode>,                   "itemID"},
    {"take",     Anywhere,  TypeOf<TakeQuestItemNode>,                   "itemID"},
    {"set",      Anywhere,  TypeOf<VariableNode>,                        "name = value"},
    {"open",     Anywhere,  TypeOf<OpenLevelNode>,                       "levelID"},
    {"scene",    Anywhere,  TypeOf<LoadSceneNode>,                       "sceneName"},
    {"cutscene", Anywhere,  TypeOf<PlayCutsceneNode>,                    "cutscene"},
    {"music",    Anywhere,  TypeOf<PlayMusicNode>,                       "music"},
    {"signal",   Anywhere,  TypeOf<SendDecorationEventNode>,             "eventName"},
    {"achieve",  Anywhere,  TypeOf<CompleteAchievementNode>,             "achievementID"},
    {"close",    Anywhere,  TypeOf<CloseTasksNode>,                      "npcID"},
    {"secret",   Anywhere,  TypeOf<SecretFoundNode>,                     ""},

    {"if",       Flow,      TypeOf<IfNode>,                              ""},
    {"xp",       Flow,      TypeOf<ExperienceNode>,                      "experienceID"},
    {"wait",     Flow,      TypeOf<TriggerNode>,                         ""},
    {"sleep",    Flow,      TypeOf<FloatValueNode_Constant>,             "fvalue"},
    {"run",      Flow,      TypeOf<SubquestNode>,                        "subquestID"},
    {"talk",     Flow,      TypeOf<DialogStartNode>,                     "!>needInteraction npcID"},
    {"say",      Flow,      TypeOf<DialogOneSpeechNode>,                 "hero>hero npcID :speechID"},
    {"mutter",   Flow,      TypeOf<DialogOneSpeechLoopedNode>,           "hero>hero npcID :speechID"},
    {"quest",    Flow,      TypeOf<QuestNode>,                           "pointer=1 arrow=1 unmarked>pointer noarrow>arrow "
                                                                         "unlisted>notJournal npcToPassID?"},
    {"task",     Quest,     TypeOf<TaskNode_Condition>,                  "taskDescriptionID guardedID?"},

    {"npc",      Talk,      TypeOf<DialogSpeechNode>,                    ":speechID"},
    {"hero",     Talk,      TypeOf<DialogSpeechNode>,                    "hero=1 :speechID"},
    {"ask",      Talk,      TypeOf<DialogBranchNode>,                    "hero>hero all>exitAfterAll wary>exitFirst :speechID"},
    {"if",       Talk,      TypeOf<DialogIfNode>,                        ""},
    {"xp",       Talk,      TypeOf<DialogExperienceNode>,                "experienceID"},
    {"pay",      Talk,      TypeOf<DialogTakeItemNode>,                  "amount=1 itemID amount?"},
    {"gift",     Talk,      TypeOf<DialogGiveItemsNode>,                 ""},
    {"gift",     Gift,      TypeOf<DialogGiveItemNode>,                  "amount=1 itemID amount?"},
    {"answer",   Ask,       TypeOf<DialogBranchSpeechNode>,              ":speechID"},
    {"leave",    Ask,       TypeOf<DialogBranchSpeechNode>,              ":speechID"},
    {"same",     Ask,       TypeOf<DialogBranchJoinNode>,                ""},

    {"all",      Condition, TypeOf<ConditionConjunctionNode>,            ""},
    {"any",      Condition, TypeOf<ConditionDisjunctionNode>,            ""},
    {"not",      Condition, TypeOf<ConditionInvertNode>,                 ""},
    {"has",      Condition, TypeOf<ConditionNode_Item>,                  "amount=1 itemID compOp? amount?"},
    {"wears",    Condition, TypeOf<ConditionNode_ItemEquipped>,          "itemID"},
    {"var",      Condition, TypeOf<ConditionNode_Variable>,              "name = value"},
    {"mode",     Condition, TypeOf<ConditionNode_GameMode>,              "gameMode"},
    {"dead",     Condition, TypeOf<ConditionNode_Death>,                 "objectID"},
    {"picked",   Condition, TypeOf<ConditionNode_ObjectPicked>,          "objectID"},
    {"used",     Condition, TypeOf<ConditionNode_Interaction>,           "objectID"},
    {"uses",     Condition, TypeOf<ConditionNode_OnInteraction>,         "objectID"},
    {"state",    Condition, TypeOf<ConditionNode_InterSM_State>,         "objectID = state"},
    {"inside",   Condition, TypeOf<ConditionNode_ObjectTrigger>,         "triggerID objectID"},
    {"holds",    Condition, TypeOf<ConditionNode_ObjectTriggerItemType>, "triggerID itemID"},
    {"matches",  Condition, TypeOf<ConditionNode_ObjectTriggerRegex>,    "triggerID pattern"},
    {"arrived",  Condition, TypeOf<ConditionNode_LocationEnter>,         ""},
    {"leaving",  Condition, TypeOf<ConditionNode_LocationExit>,          "toLocationID?"},
    {"event",    Condition, TypeOf<ConditionNode_QuestEvent>,            "eventName"},
    {"after",    Condition, TypeOf<ConditionNode_Delay>,                 "delay"},
};
// clang-format on

constexpr std::string_view kComparisons[] = {">=", ">", "<", "<=", "="};  // in the order of CompOp

// A member of a node, which a word of the script can set.
class NodeMember {
 public:
  NodeMember(Node& node, std::string_view name)
      : m_member(*node.type().FindMember(name)),
        m_value(static_cast<char*>(node.type().self(&node)) + m_member.offset) {}

  template <class T>
  T& as() const {
    if (m_member.type != &rt::TypeOf<T>()) throw std::logic_error("a word can't set " + m_member.name);
    return *static_cast<T*>(m_value);
  }

  // Returns false if the word doesn't fit the member's type.
  bool Set(const ScriptLine::Word& word) const {
    switch (m_member.type->kind) {
      case rt::Kind::Bool: return as<bool>() = true;
      case rt::Kind::Int32: return SetNumber<int>(word.text);
      case rt::Kind::Float: return SetNumber<float>(word.text);
      case rt::Kind::Enum: return SetEnumerator(word.text);
      default: break;
    }
    if (!word.isMark()) as<std::string>() = word.text;
    return !word.isMark();
  }

  std::string expected() const {
    if (m_member.type->kind == rt::Kind::Text) return "its " + m_member.name;
    if (m_member.type->kind != rt::Kind::Enum) return "a number";
    std::string names = "one of";
    for (auto& [name, number] : m_member.type->enumerators) names += " " + name;
    return names;
  }

 private:
  template <class T>
  bool SetNumber(std::string_view text) const {
    T number{};
    auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end() || !std::isfinite(number) || number < 0) return false;
    as<T>() = number;
    return true;
  }

  bool SetEnumerator(std::string_view text) const {
    std::optional<int> number = m_member.type->EnumeratorNumber(text);
    if (auto* found = std::ranges::find(kComparisons, text);
        m_member.name == "compOp" && found != std::end(kComparisons))
      number = int(found - kComparisons);
    if (number) rt::WriteEnum(*m_member.type, m_value, *number);
    return number.has_value();
  }

  const rt::Member& m_member;
  void* m_value;
};

void ReadPart(std::string_view part, Node& node, ScriptLine& line) {
  if (part == "=") return line.Expect(part);
  if (part.starts_with(':')) {
    NodeMember(node, part.substr(1)).as<std::string>() = line.TakeText();
  } else if (std::size_t at = part.find('='); at != part.npos) {
    NodeMember(node, part.substr(0, at)).Set({std::string(part.substr(at + 1))});
  } else if (at = part.find('>'); at != part.npos) {
    NodeMember(node, part.substr(at + 1)).as<bool>() ^= line.TakeAnywhere(part.substr(0, at));
  } else {
    NodeMember member(node, part.substr(0, part.find('?')));
    if (line.next() && member.Set(*line.next())) line.TakeNext();
    else if (!part.ends_with('?')) line.FailExpecting(member.expected());
  }
}

}  // namespace

const ScriptWord& ScriptWord::Take(ScriptLine& line, Place place) {
  std::string words = "one of";
  for (const ScriptWord& row : kWords) {
    if (!(row.place & place)) continue;
    if (line.Take(row.word)) return row;
    words.append(" ").append(row.word);
  }
  line.FailExpecting(words);
}

const ScriptWord& ScriptWord::Get(std::string_view word, Place place) {
  return *std::ranges::find_if(kWords, [&](const ScriptWord& row) { return row.word == word && row.place == place; });
}

std::shared_ptr<Node> ScriptWord::Read(ScriptLine& line) const {
  auto node = std::static_pointer_cast<Node>(type().make());
  for (std::size_t start = 0, end; start < syntax.size(); start = end + 1) {
    end = std::min(syntax.find(' ', start), syntax.size());
    ReadPart(syntax.substr(start, end - start), *node, line);
  }
  return node;
}

}  // namespace rpg::questsystem
