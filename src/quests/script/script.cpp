#include "quests/script/script.h"

#include "quests/nodes/condition_nodes.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/flow_nodes.h"
#include "quests/nodes/task_nodes.h"
#include "quests/script/script_linter.h"
#include "quests/script/script_words.h"

namespace rpg::questsystem {

namespace {

struct Port {
  Node* node;
  int index;
};
using OpenPorts = std::vector<Port>;  // the outputs from which the flow comes to the next line
using Lines = std::vector<ScriptLine>;

constexpr int kExitPort = DialogBranchNode::SPEECH_EXIT;

void Append(OpenPorts& ends, const OpenPorts& more) {
  ends.insert(ends.end(), more.begin(), more.end());
}

void Link(Port from, Node& to, int input) {
  from.node->SetOut(from.index, &to);
  to.SetIn(input, from.node);
}

void NumberLines(Lines& lines, const std::string& label, int& count) {
  for (ScriptLine& line : lines) {
    ++count;
    if (line.id.empty()) line.id = fmt::format("{}.{}", label, count);
    NumberLines(line.block, label, count);
  }
}

Lines TakeBlock(ScriptLine& line) {
  line.ExpectEnd();
  if (line.block.empty()) line.Fail("expected indented lines under this one");
  return std::exchange(line.block, {});
}

// Data that the graphs of one script share.
struct Translation {
  std::string_view locationID;
  Script script;
  // subquests that a "run" names and that haven't been defined yet, each with the line of its "run"
  rt::OrderedMap<std::string, int> awaitedSubquests;
};

// Turns threads into one graph. A line's node has the line's id; the helper nodes around it have that id with a suffix.
class GraphWriter {
 public:
  explicit GraphWriter(Translation& translation) : m_translation(translation) {}

  void Write(const std::string& subquestID, Lines lines) {
    m_translation.script.graphs[subquestID] = nullptr;
    ForEach(lines, [&](ScriptLine& line) { line.Take("subquest") ? ParseSubquest(line) : ParseThread(line); });
    for (auto& [label, thread] : m_threads) {
      if (!thread.head) ReportMistake(thread.line, fmt::format("expected a thread \"{}\" in this quest", label));
      else if (thread.arrivals.empty()) ReportMistake(thread.line, "expected a line that starts this thread");
      else Attach(thread.arrivals, *thread.head);
    }
    m_translation.script.graphs[subquestID] = std::make_shared<QuestSystem>(std::move(m_nodes));
  }

 private:
  struct ThreadHead {
    Node* head = nullptr;
    OpenPorts arrivals;
    int line = 0;
  };
  struct DialogContext {
    rt::OrderedMap<std::string, Node*> answers;  // the answers of this dialogue, by id
    OpenPorts* backToQuestion = nullptr;
  };

  void ReportMistake(int line, const std::string& what) { m_translation.script.mistakes.emplace_back(line, what); }

  // A mistake ends only its own line: it is recorded, and the next line is read.
  void ForEach(Lines& lines, const std::function<void(ScriptLine&)>& read) {
    for (ScriptLine& line : lines) {
      try {
        read(line);
        line.ExpectEnd();
        if (!line.block.empty()) line.block[0].Fail("expected this line not to be indented");
      } catch (const ScriptMistake& mistake) {
        m_translation.script.mistakes.push_back(mistake);
      }
    }
  }

  // --- Nodes and links

  Node& Add(std::shared_ptr<Node> node, std::string id) {
    node->nodeID = std::move(id);
    return *m_nodes.emplace_back(std::move(node));
  }
  template <class T>
  Node& Add(std::string id) {
    return Add(std::make_shared<T>(), std::move(id));
  }
  Node& AddSwitch(const std::string& id) { return m_talk ? Add<DialogSwitchNode>(id) : Add<SwitchNode>(id); }

  // Adds a node whose members were read from the line: moves its text into the table of texts, and records the ids that
  // it names.
  Node& AddFromLine(std::shared_ptr<Node> node, const ScriptLine& line, std::string_view suffix = {}) {
    std::string id = line.id + std::string(suffix);
    ReserveID(id, line);
    for (const rt::Member& member : node->type().members) {
      if (!member.name.ends_with("ID") || member.type->kind != rt::Kind::Text) continue;
      auto& value = *reinterpret_cast<std::string*>(static_cast<char*>(node->type().self(node.get())) + member.offset);
      if (value.empty()) continue;
      if (member.name == "speechID" || member.name == "taskDescriptionID")
        m_translation.script.texts[id] = std::exchange(value, Script::TextID(m_translation.locationID, id));
      else m_translation.script.mentions.push_back({line.number, member.name, value});
    }
    return Add(std::move(node), id);
  }

  void ReserveID(const std::string& id, const ScriptLine& line) {
    if (!m_translation.script.lineNumbers.Add(id, line.number))
      line.Fail(fmt::format("expected a new name, found \"{}\" again", id));
  }

  // Links all `ends` to the node. A node has one input for the flow, so several ends are joined by switches in front of
  // it.
  void Attach(OpenPorts ends, Node& node) {
    for (int n = 1; ends.size() > 1; ++n) {
      Node& join = AddSwitch(fmt::format("{}.join{}", node.nodeID, n));
      for (int input = 0; input < std::ssize(join.inNodes()) && !ends.empty(); ++input, ends.pop_back())
        Link(ends.back(), join, input);
      ends.push_back({&join, 0});
    }
    Link(ends.at(0), node, 0);
  }

  OpenPorts AttachNext(const OpenPorts& ends, Node& node) {
    Attach(ends, node);
    return {{&node, 0}};
  }

  // Branches off to a node that the flow doesn't go through. Returns the port for that node; `ends` then lead past it.
  Port Fork(OpenPorts& ends, const ScriptLine& line) {
    Node& fork = AddSwitch(line.id + ".fork");
    Attach(std::exchange(ends, {{&fork, 1}}), fork);
    return {&fork, 0};
  }

  // --- Threads

  static std::string TakeLabel(ScriptLine& line) {
    std::string label = line.TakeName("a name");
    if (label.empty() || !std::ranges::all_of(label, [](unsigned char c) { return std::isalnum(c) || c == '_'; }))
      line.Fail(fmt::format("expected a name of letters, digits and \"_\", found \"{}\"", label));
    return label;
  }

  void ParseSubquest(ScriptLine& line) {
    std::string id = TakeLabel(line);
    line.ExpectColon();
    if (!m_translation.awaitedSubquests.erase(id)) line.Fail(fmt::format("expected \"run {}\" further up", id));
    GraphWriter(m_translation).Write(id, TakeBlock(line));
  }

  void ParseThread(ScriptLine& line) {
    bool later = line.Take("later");
    std::string label = TakeLabel(line);
    line.ExpectColon();
    ReserveID(label, line);
    Node& head = Add<SwitchNode>(label + ".0");
    ThreadHead& thread = m_threads[label];
    thread.head = &head;
    thread.line = line.number;
    if (!later) {
      thread.arrivals.push_back({&Add<StartNode>(label), 0});
      // Update runs start nodes from the last to the first. Putting each new one in front lets threads start in the
      // script's order.
      std::rotate(m_nodes.begin(), m_nodes.end() - 1, m_nodes.end());
    }
    int count = 0;
    NumberLines(line.block, label, count);
    ParseBlock(TakeBlock(line), {{&head, 0}});
  }

  OpenPorts& ArrivalsAt(ScriptLine& line) {
    ThreadHead& thread = m_threads[TakeLabel(line)];
    if (!thread.line) thread.line = line.number;
    return thread.arrivals;
  }

  OpenPorts ParseBlock(Lines lines, OpenPorts ends) {
    bool afterIf = false;  // After an "if", the last of `ends` is its output for "else".
    ForEach(lines, [&](ScriptLine& line) {
      bool mayBeElse = std::exchange(afterIf, false), isElse = line.Take("else");
      if (isElse && !mayBeElse) line.Fail("expected an \"if\" before this \"else\"");
      if (ends.empty()) line.Fail("expected no further line: this one is never reached");
      afterIf = line.next() && line.next()->text == "if";
      if (isElse) {
        OpenPorts more = afterIf ? ParseStatement(line, {ends.back()}) : ParseBlock(TakeBlock(line), {ends.back()});
        ends.pop_back();
        Append(ends, more);
      } else {
        ends = ParseStatement(line, ends);
      }
    });
    return ends;
  }

  OpenPorts ParseStatement(ScriptLine& line, OpenPorts ends) {
    if (line.Take("start")) {
      Port port = Fork(ends, line);
      ArrivalsAt(line).push_back(port);
      return ends;
    }
    if (line.Take("goto")) {
      if (m_talk) ends = AttachNext(ends, Add<DialogEndNode>(line.id));
      Append(ArrivalsAt(line), ends);
      return {};
    }
    if (line.Take("again")) {
      if (!m_talk || !m_talk->backToQuestion) line.Fail("expected \"again\" to stand under an answer");
      Append(*m_talk->backToQuestion, ends);
      return {};
    }

    const ScriptWord& row = ScriptWord::Take(line, m_talk ? ScriptWord::Talk : ScriptWord::Flow);
    std::string_view word = row.word;
    Node& node = AddFromLine(row.Read(line), line, word == "sleep" ? ".time" : "");
    if (word == "if") return ParseIf(line, ends, node);
    if (word == "talk") return ParseConversation(line, ends, node);
    if (word == "ask") return ParseQuestion(line, ends, static_cast<DialogBranchNode&>(node));
    if (word == "sleep") return ParseSleep(line, ends, node);
    if (word == "wait") ReadCondition(line, node, 1);
    if (word == "quest") ReadTasks(line, node);
    if (word == "gift") ReadGifts(line, node);
    if (word == "run") AwaitSubquest(line, static_cast<SubquestNode&>(node).subquestID);
    if (!node.outNodes().empty() && word != "mutter") return AttachNext(ends, node);
    Link(Fork(ends, line), node, 0);
    return ends;
  }

  OpenPorts ParseIf(ScriptLine& line, const OpenPorts& ends, Node& node) {
    ReadCondition(line, node, 1);
    OpenPorts after = ParseBlock(TakeBlock(line), AttachNext(ends, node));
    after.push_back({&node, 1});
    return after;
  }

  OpenPorts ParseSleep(const ScriptLine& line, const OpenPorts& ends, Node& time) {
    Node& delay = Add<DelayNode>(line.id);
    Link({&time, 0}, delay, 1);
    return AttachNext(ends, delay);
  }

  // Allows only one "run" for each subquest, above its definition: so no subquest contains itself, and no id is in the
  // game twice.
  void AwaitSubquest(const ScriptLine& line, const std::string& id) {
    if (m_translation.script.graphs.Get(id) || !m_translation.awaitedSubquests.Add(id, line.number))
      line.Fail(fmt::format("expected one \"run {}\" alone, above that subquest", id));
  }

  // --- Conditions and tasks

  void ReadCondition(ScriptLine& line, Node& asker, int input, const std::string& suffix = ".if") {
    const ScriptWord& row = ScriptWord::Take(line, ScriptWord::Condition);
    Node& node = AddFromLine(row.Read(line), line, suffix);
    Link({&node, 0}, asker, input);

    if (row.word == "after" && !dynamic_cast<TriggerNode*>(&AskingNode(node)))
      line.Fail("expected \"after\" to stand in a \"wait\": elsewhere its time doesn't run");
    if (auto* regex = dynamic_cast<ConditionNode_ObjectTriggerRegex*>(&node); regex && !regex->Compile(regex->pattern))
      line.Fail(fmt::format("expected a regular expression, found \"{}\"", regex->pattern));
    if (row.word == "not") ReadCondition(line, node, 0, suffix + ".1");
    if (row.word != "all" && row.word != "any") return;
    line.Expect("(");
    int count = 0;
    do {
      ReadCondition(line, node, count, fmt::format("{}.{}", suffix, count + 1));
    } while (++count < std::ssize(node.inNodes()) && line.Take(","));
    line.Expect(")");
  }

  static Node& AskingNode(Node& node) {
    return dynamic_cast<ConditionNode*>(&node) ? AskingNode(*node.GetOutNode(0)) : node;
  }

  void ReadTasks(ScriptLine& questLine, Node& quest) {
    int port = 0;  // port 0 carries the flow, the others the tasks
    Lines lines = TakeBlock(questLine);
    ForEach(lines, [&](ScriptLine& line) {
      if (++port >= std::ssize(quest.outNodes())) line.Fail("expected at most three tasks in a quest");
      auto task = std::static_pointer_cast<TaskNode>(ScriptWord::Take(line, ScriptWord::Quest).Read(line));
      line.ExpectColon();
      bool byUse = line.Take("use");
      if (byUse) {
        auto use = std::make_shared<TaskNode_Interaction>();
        use->taskDescriptionID = task->taskDescriptionID;
        use->objectID = line.TakeName("its objectID");
        task = use;
      }
      Link({&quest, port}, AddFromLine(task, line), 0);
      if (!byUse) ReadCondition(line, *task, 1);
    });
  }

  // --- Dialogues

  OpenPorts ParseConversation(ScriptLine& line, const OpenPorts& ends, Node& start) {
    Lines lines = TakeBlock(line);
    OpenPorts after = AttachNext(ends, start);
    m_talk = DialogContext();
    after = ParseBlock(std::move(lines), after);
    if (!after.empty()) after = AttachNext(after, Add<DialogEndNode>(line.id + ".end"));
    m_talk.reset();
    return after;
  }

  void ReadGifts(ScriptLine& line, Node& gifts) {
    int input = 1;
    do {
      auto gift = ScriptWord::Get("gift", ScriptWord::Gift).Read(line);
      Link({&AddFromLine(gift, line, fmt::format(".{}", input)), 0}, gifts, input);
    } while (++input < std::ssize(gifts.inNodes()) && line.Take(","));
  }

  OpenPorts ParseQuestion(ScriptLine& askLine, OpenPorts ends, DialogBranchNode& question) {
    Lines lines = TakeBlock(askLine);
    OpenPorts after, back;
    OpenPorts* outerBack = std::exchange(m_talk->backToQuestion, &back);
    std::size_t mistakesBefore = m_translation.script.mistakes.size();
    int answers = 0;
    ForEach(lines, [&](ScriptLine& line) {
      const ScriptWord& row = ScriptWord::Take(line, ScriptWord::Ask);
      bool isLeave = row.word == "leave";
      Port port{&question, kExitPort};
      if (!isLeave) port.index = answers < kExitPort ? answers : answers + 1;
      if (!isLeave && ++answers == DialogBranchNode::SPEECH_COUNT) line.Fail("expected at most six answers");
      if (question.GetOutNode(port.index)) line.Fail("expected one \"leave\" alone");
      if (row.word == "same") return ParseSameAnswer(line, port);
      if (!isLeave && line.Take("if")) {
        Node& check = Add<DialogBranchIfNode>(line.id + ".check");
        Link(std::exchange(port, {&check, 0}), check, 0);
        ReadCondition(line, check, 1);
      }
      Node& answer = AddFromLine(row.Read(line), line);
      if (!isLeave) m_talk->answers[line.id] = &answer;
      Append(after, ParseBlock(std::exchange(line.block, {}), AttachNext({port}, answer)));
    });
    m_talk->backToQuestion = outerBack;

    if (m_translation.script.mistakes.size() == mistakesBefore)
      if (const char* expected = EnsureAnswerRemains(question, /*isRepeated=*/!back.empty()))
        ReportMistake(askLine.number, expected);
    Append(ends, back);
    Attach(ends, question);
    return after;
  }

  // Makes sure that a question always has something to offer: otherwise its thread would end for good. The game offers
  // the exit only after an answer, so one line gets two ports: "leave" also stands among the answers, or else the last
  // answer also stands on the exit. Returns an error text if the question can't be asked as it is written, else null.
  static const char* EnsureAnswerRemains(DialogBranchNode& question, bool isRepeated) {
    constexpr int kLast = DialogBranchNode::SPEECH_COUNT - 1;
    if (!question.GetOutNode(0)) return "expected an \"answer\" under this line";
    Node* leave = question.GetOutNode(kExitPort);
    if (isRepeated && !leave) return "expected a \"leave\" under this line: with \"again\", its answers run out";
    if (leave && !question.exitAfterAll && !question.GetOutNode(kLast)) question.SetOut(kLast, leave);

    std::vector<Node*> alwaysOffered;  // offered whether or not any "if" holds
    for (int port = 0; port <= kLast; ++port)
      if (port != kExitPort && question.GetOutNode(port) && !question.GetOutNode<DialogBranchIfNode>(port))
        alwaysOffered.push_back(question.GetOutNode(port));
    if (std::ssize(alwaysOffered) > DialogBranchNode::SPEECH_MAX && !isRepeated)
      return "expected at most three lines to choose from: the box shows no more, and nothing says \"again\"";
    if (alwaysOffered.empty() && !(leave && question.exitAfterAll))
      return "expected something to choose when no \"if\" holds: a \"leave\", or an answer without one";
    if (!leave) {
      question.SetOut(kExitPort, alwaysOffered.back());
      question.exitAfterAll = true;
    }
    return nullptr;
  }

  // Offers an earlier answer at `from`, too. A join node in front of the answer collects all questions that offer it.
  void ParseSameAnswer(ScriptLine& line, Port from) {
    Node** known = line.next() ? m_talk->answers.Get(line.next()->text) : nullptr;
    if (!known) line.FailExpecting("the id of an earlier answer of this talk");
    line.TakeNext();
    Node& answer = **known;
    Node* join = answer.GetInNode<DialogBranchJoinNode>(0);
    if (!join) {
      Node* first = answer.GetInNode(0);
      join = &Add<DialogBranchJoinNode>(answer.nodeID + ".same");
      for (int port = 0; port < std::ssize(first->outNodes()); ++port)
        if (first->GetOutNode(port) == &answer) Link({first, port}, *join, 0);
      Link({join, 0}, answer, 0);
    }
    auto free = std::ranges::find(join->inNodes(), nullptr);
    if (free == join->inNodes().end()) line.Fail("expected at most four questions to offer one answer");
    Link(from, *join, int(free - join->inNodes().begin()));
  }

  Translation& m_translation;
  std::vector<std::shared_ptr<Node>> m_nodes;
  rt::OrderedMap<std::string, ThreadHead> m_threads;  // by label
  std::optional<DialogContext> m_talk;
};

}  // namespace

Script Script::Translate(std::string_view locationID, std::string_view text) {
  Translation all{locationID};
  std::vector<ScriptMistake>& mistakes = all.script.mistakes;
  try {
    GraphWriter(all).Write({}, ScriptLine::Split(text));
  } catch (const ScriptMistake& mistake) {  // thrown by Split: the text has no valid lines to go on with
    mistakes.push_back(mistake);
  }
  for (auto& [id, line] : all.awaitedSubquests)
    mistakes.emplace_back(line, fmt::format("expected \"subquest {}:\" further down", id));
  if (mistakes.empty()) mistakes = LintScript(all.script);
  std::ranges::stable_sort(mistakes, {}, &ScriptMistake::line);
  return std::move(all.script);
}

std::string Script::TextID(std::string_view locationID, std::string_view lineID) {
  return fmt::format("{}.{}", locationID, lineID);
}

}  // namespace rpg::questsystem
