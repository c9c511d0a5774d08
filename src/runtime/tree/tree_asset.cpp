/*
 * Builds the plan of a tree asset from the text of a .tree file. Load lets Outline::Read split the
 * text, declares the variables and then reads the root lines, so that tasks can refer to variables
 * by index. ReadTask makes a prototype, sets its members, fills the slots left over and goes down
 * to the children. ReadMembers, ReadSlot and FillSlots share state that belongs to one task and is
 * reset by the next. Constants pass through JSON to the content reader, and mistakes go to Fail,
 * which doesn't return.
 */
#include "runtime/tree/tree_asset.h"

#include <map>

#include "runtime/scene/content_reader.h"
#include "runtime/tree/comparison.h"
#include "runtime/tree/composites.h"
#include "runtime/tree/outline.h"

RT_DESCRIBE(rt::TreeAsset) {}

namespace rt::tree {

namespace {

using Words = std::span<const Word>;

// All task classes by their short names; those that share a short name also by their full ones.
const std::multimap<std::string_view, const Type*>& taskClasses() {
  // Built once, on first use, so task classes must be registered before the first tree is loaded.
  static const auto classes = [] {
    std::multimap<std::string_view, const Type*> result;
    for (const Type* type : allTypes()) {
      if (!type->create || !type->Is(TypeOf<Task>())) continue;
      result.emplace(ShortName(*type), type);
      if (ShortName(*type) != type->name) result.emplace(type->name, type);
    }
    return result;
  }();
  return classes;
}

const Type& TaskClass(const Word& name) {
  if (name.isVariable()) return *taskClasses().find("rt.tree.Compare")->second;
  auto [first, end] = taskClasses().equal_range(name.text);
  if (!name.isPlain() || first == end)
    Fail(name.place, "there is no task " + (name.key.empty() ? name.text : name.key));
  // Two classes a.Wait and b.Wait both stand under "Wait", so the short name is refused and the
  // message gives both full names; "a.Wait" finds just one.
  if (auto second = std::next(first); second != end)
    Fail(name.place, fmt::format("write {} or {}", first->second->name, second->second->name));
  return *first->second;
}

std::string NamesOf(const auto& all, auto name) {
  std::string names;
  for (auto& one : all) names.append(names.empty() ? "" : ", ").append(std::invoke(name, one));
  return names.empty() ? "none" : names;
}

const VariableKind& FindKind(const Word& name) {
  for (const VariableKind* kind : VariableKind::all())
    if (name.Is(kind->name)) return *kind;
  Fail(name.place,
       fmt::format("there is no kind {}; there are: {}", name.text, NamesOf(VariableKind::all(), &VariableKind::name)));
}

// The word as JSON, the form in which all content is read.
Json ToJson(const Word& word, const Type& type) {
  if (word.isVariable()) Fail(word.place, "no variable can stand here: " + word.text);
  if (word.list) {
    Json::Array elements;
    // Where the type is no list but is written as one, as a vector can be, the elements are
    // converted by the type itself.
    for (const Word& element : *word.list) elements.push_back(ToJson(element, type.list ? type.element() : type));
    return elements;
  }
  if (type.optional) return ToJson(word, type.element());
  // Texts leave before parsing, or 12 and true would turn into a number and a boolean.
  if (type.kind == Kind::Text) return word.text;
  if (auto sign = std::ranges::find(kComparisonSigns, word.text); sign != std::end(kComparisonSigns))
    if (&type == &TypeOf<Comparison>()) return sign - kComparisonSigns;
  // Quotes keep "12" a string. An unquoted word that isn't JSON, such as an enumerator, falls
  // through and is passed on as text.
  if (Json json; !word.quoted && Json::Parse(word.text, json)) return json;
  if (word.text.starts_with('.') || word.text.starts_with('*'))
    Fail(word.place, word.text + " is no value; the objects of a template reach a tree as variables");
  return word.text;
}

void ReadConstant(const Word& word, std::string_view name, const Type& type, void* value) {
  Json json = ToJson(word, type);
  try {
    ContentReader().Read(type, value, json);
  } catch (const std::runtime_error& error) {
    Fail(word.place, std::string(name) + error.what());
  }
}

}  // namespace

// Resolves the words of an outline to classes, members and variables, and so makes the plan.
class Reader {
 public:
  static std::unique_ptr<Asset> Load(std::string_view text);

 private:
  // --- variables
  void Declare(const Line& line);
  int Add(std::string name, const VariableKind& kind);
  int IndexOf(const Word& variable) const;

  // --- tasks
  void ReadRoot(const Line& line);
  void ReadTasks(const std::vector<Line>& lines, std::vector<Node>& nodes);
  Node ReadTask(Words words, const std::vector<Line>& nestedLines);
  void ReadChildren(Node& node, Words first, const std::vector<Line>& nestedLines);
  Words ReadMembers(Task& task, Words words);
  void ReadValue(const Word& word, std::string_view name, const Type& type, void* value);
  void ReadSlot(const Word& word, std::string_view name, const Type& type, Slot& slot);
  void FillSlots(const Node& node);

  Plan m_plan;
  std::multimap<std::string, int> m_slotVariables;  // slot -> variable
  // State of the task that is being read
  std::unordered_set<const Member*> m_setMembers;
  const VariableKind* m_anyKind = nullptr;
};

static const Resources::RegisteredLoader s_loader(".tree", &TypeOf<TreeAsset>, &Reader::Load);

std::unique_ptr<Asset> Reader::Load(std::string_view text) {
  Outline outline = Outline::Read(text);
  Reader reader;
  // Place 0 is held for the ticked task, so a listener that stands first in the file still lands
  // behind it.
  reader.m_plan.roots.emplace_back();
  for (const Line& line : outline.variables) reader.Declare(line);
  for (const Line& line : outline.tasks) reader.ReadRoot(line);
  if (!reader.m_plan.roots[0].pattern) throw std::runtime_error("a tree needs a task");

  auto asset = std::make_unique<TreeAsset>();
  asset->plan = std::make_shared<Plan>(std::move(reader.m_plan));
  return asset;
}

// --- variables

void Reader::Declare(const Line& line) {
  Words words = line.words;
  const Place& place = words[0].place;
  const bool isNew = words[0].Is("var");
  const char* form = isNew ? "expected: var NAME KIND = VALUE fills _Slot" : "expected: $NAME = VALUE";
  if (words.size() < 3 || !words[1].isPlain() || words[1].isVariable() || !line.nestedLines.empty()) Fail(place, form);
  if (isNew && std::ranges::count(m_plan.names, words[1].text))
    Fail(place, "there are two variables $" + words[1].text);
  const int index = isNew ? Add(words[1].text, FindKind(words[2])) : IndexOf(words[0]);
  const Variable& variable = m_plan.firstValues[index];

  // "var patience float = 2" leaves "= 2" here, and "$patience = 0.5" leaves "= 0.5". Either may
  // go on with "fills", or have that alone.
  words = words.subspan(isNew ? 3 : 1);
  if (words.size() >= 2 && words[0].Is("=")) {
    ReadConstant(words[1], "$" + m_plan.names[index], variable.kind->type(), variable.held.get());
    words = words.subspan(2);
  }
  if (words.empty()) return;
  if (!words[0].Is("fills") || words.size() < 2) Fail(place, form);
  for (const Word& slot : words.subspan(1)) {
    auto hasIt = [&](auto& task) { return task.second->FindMember(slot.text) != nullptr; };
    if (std::ranges::none_of(taskClasses(), hasIt)) Fail(place, "no task has a member " + slot.text);
    // Variables of different kinds may fill the same slot name, since FillSlots picks by type. Two
    // of one kind would leave the choice open.
    for (auto [other, end] = m_slotVariables.equal_range(slot.text); other != end; ++other)
      if (m_plan.firstValues[other->second].kind == variable.kind)
        Fail(place, fmt::format("${} fills {} already", m_plan.names[other->second], slot.text));
    m_slotVariables.emplace(slot.text, index);
  }
}

int Reader::Add(std::string name, const VariableKind& kind) {
  // Both vectors grow together, because one index serves both. Slots bound earlier survive the
  // growth: their Variable shares the held value and doesn't point into the vector.
  m_plan.names.push_back(std::move(name));
  m_plan.firstValues.push_back({&kind, kind.make()});
  return int(m_plan.names.size()) - 1;
}

int Reader::IndexOf(const Word& variable) const {
  auto found = std::ranges::find(m_plan.names, variable.text.substr(1));
  // A lone "$" would match the empty name of an AnySlot constant; the check for an empty name
  // turns it away.
  if (found == m_plan.names.end() || found->empty()) Fail(variable.place, "there is no variable " + variable.text);
  return int(found - m_plan.names.begin());
}

// --- tasks

void Reader::ReadRoot(const Line& line) {
  Node node = ReadTask(line.words, line.nestedLines);
  if (node.pattern->type().Is(TypeOf<On>())) m_plan.roots.push_back(std::move(node));
  else if (!m_plan.roots[0].pattern) m_plan.roots[0] = std::move(node);
  else Fail(node.place, "only one task can stand at the margin");
}

void Reader::ReadTasks(const std::vector<Line>& lines, std::vector<Node>& nodes) {
  // A part leaves no node of its own: its lines join the surrounding children where the part
  // stands, and parts within parts are unfolded too.
  for (const Line& line : lines)
    if (line.isPart()) ReadTasks(line.nestedLines, nodes);
    else nodes.push_back(ReadTask(line.words, line.nestedLines));
}

Node Reader::ReadTask(Words words, const std::vector<Line>& nestedLines) {
  const Type& type = TaskClass(words[0]);
  Node node{std::unique_ptr<Task>(static_cast<Task*>(type.create())), words[0].place};
  Words rest = ReadMembers(*node.pattern, words.subspan(words[0].isVariable() ? 0 : 1));
  // Has to come before the children are read, because their ReadMembers clears m_setMembers.
  FillSlots(node);
  if (const char* mistake = node.pattern->ValidationError()) Fail(node.place, mistake);

  if (type.Is(TypeOf<Composite>())) ReadChildren(node, rest, nestedLines);
  else if (!rest.empty())
    Fail(rest[0].place, fmt::format("{} has no member left for {}", ShortName(type), rest[0].text));
  else if (!nestedLines.empty())
    Fail(nestedLines[0].words[0].place, fmt::format("nothing can stand below {}", ShortName(type)));
  return node;
}

void Reader::ReadChildren(Node& node, Words first, const std::vector<Line>& nestedLines) {
  const Type& type = node.pattern->type();
  if (first.empty() && nestedLines.empty() && !type.Is(TypeOf<On>()))
    Fail(node.place, fmt::format("{} needs tasks below it", ShortName(type)));
  // The nested lines stay with this node, so a child on the same line gets none of them and
  // becomes their elder sibling.
  if (!first.empty()) node.children.push_back(ReadTask(first, {}));
  ReadTasks(nestedLines, node.children);
  for (const Node& child : node.children)
    if (child.pattern->type().Is(TypeOf<On>())) Fail(child.place, "a listener stands at the margin");

  // child() reads only the first entry, so other counts are wrapped in one Sequence. Even with no
  // children, as when only an empty part stands below, the decorator then has something to tick.
  if (!type.Is(TypeOf<Decorator>()) || node.children.size() == 1) return;
  Node sequence{std::make_unique<Sequence>(), node.place, std::exchange(node.children, {})};
  node.children.push_back(std::move(sequence));
}

// Returns the words that are left: the line's first child, if the task can have one.
Words Reader::ReadMembers(Task& task, Words words) {
  const Type& type = task.type();
  // Inherited members come first in `members` and are passed over: with 2 of them among 5, values
  // without a name go to indexes 2, 3 and 4. The inherited ones can still be set by name.
  std::size_t unnamed = type.base->members.size();
  m_setMembers.clear();
  m_anyKind = nullptr;
  for (; !words.empty(); words = words.subspan(1)) {
    const Word& word = words[0];
    // For a task with children, a bare word that names a class ends the members even if some are
    // unset; to be a value it needs quotes or a member name. A variable is left over only when no
    // own member remains, and ReadTask then makes it a comparison.
    bool isChild = type.Is(TypeOf<Composite>()) && word.isPlain() && taskClasses().contains(word.text);
    if (isChild || (word.key.empty() && unnamed == type.members.size())) break;
    const Member* member = word.key.empty() ? &type.members[unnamed++] : type.FindMember(word.key);
    if (!member)
      Fail(word.place,
           fmt::format("{} has no {}; it has: {}", ShortName(type), word.key, NamesOf(type.members, &Member::name)));
    if (!m_setMembers.insert(member).second) Fail(word.place, member->name + " is set twice");
    ReadValue(word, member->name, *member->type, static_cast<char*>(type.self(&task)) + member->offset);
  }
  return words;
}

void Reader::ReadValue(const Word& word, std::string_view name, const Type& type, void* value) {
  if (IsSlot(type)) return ReadSlot(word, name, type, *static_cast<Slot*>(value));
  if (!word.list || !type.list || !IsSlot(type.element())) return ReadConstant(word, name, type, value);
  type.list->clear(value);
  for (const Word& element : *word.list) ReadValue(element, name, type.element(), type.list->append(value));
}

void Reader::ReadSlot(const Word& word, std::string_view name, const Type& type, Slot& slot) {
  const bool ofAnyKind = !type.element;
  if (word.isVariable()) {
    Plan::Bind(slot, IndexOf(word), m_plan.firstValues);
    const VariableKind& kind = *slot.m_variable.kind;
    // The first slot of any kind fixes the kind for the others in this task, so later ones must
    // match it. Types are compared by address.
    if (ofAnyKind && !m_anyKind) m_anyKind = &kind;
    if (&kind.type() != &(ofAnyKind ? m_anyKind->type() : type.element()))
      Fail(word.place, fmt::format("{} is of the kind {}, which {} doesn't take", word.text, kind.name, name));
  } else if (!ofAnyKind) {
    slot.m_constant = true;
    // Goes straight into the slot's own storage, which operator* uses as long as no variable is
    // held.
    ReadConstant(word, name, type.element(), reinterpret_cast<char*>(&slot) + type.members[0].offset);
  } else if (m_anyKind) {
    // An AnySlot has no storage of its own, so its constant becomes an unnamed variable. In
    // "$phase < 2", with an int $phase and 4 variables so far, the 2 is read as an int into index
    // 4.
    int constant = Add("", *m_anyKind);
    Plan::Bind(slot, constant, m_plan.firstValues);
    ReadConstant(word, name, m_anyKind->type(), slot.m_variable.held.get());
  } else {
    Fail(word.place, fmt::format("{} needs a variable", name));
  }
}

void Reader::FillSlots(const Node& node) {
  const Type& type = node.pattern->type();
  for (const Member& member : type.members) {
    if (!IsSlot(*member.type)) continue;
    auto& slot = *reinterpret_cast<Slot*>(static_cast<char*>(type.self(node.pattern.get())) + member.offset);
    // Slots of any kind have no element and are not filled. A variable bound here outranks a
    // default from the slot's constructor, because operator* looks for a held variable first.
    for (auto [fill, end] = m_slotVariables.equal_range(member.name); fill != end && member.type->element; ++fill)
      if (!m_setMembers.contains(&member) && &m_plan.firstValues[fill->second].kind->type() == &member.type->element())
        Plan::Bind(slot, fill->second, m_plan.firstValues);
    // A constant in a slot of one kind leaves it unbound, so this also refuses a constant where a
    // variable is needed.
    if (slot.m_needsVariable && !slot.isBound()) Fail(node.place, member.name + " needs a variable");
  }
}

}  // namespace rt::tree
