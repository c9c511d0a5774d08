/*
 * Keeps conversations and tasks by location and character, and limits how much is kept.
 * StartConversation finds or creates the location and the character, makes room in the whole
 * journal and then appends an empty conversation, to which speeches can be added. Tasks refer to
 * conversations by their index in the character's list, so a change to that list must take the
 * tasks into account. After reading, the AfterRead methods remove or replace null records, because
 * other methods dereference records without a test.
 */
#include "game/journal.h"

#include <unordered_set>

RT_DESCRIBE(rpg::game::Journal) {
  type.stored("locations", &Journal::locations).afterRead(&Journal::AfterRead);
}
RT_DESCRIBE_NESTED(rpg::game::Journal, Location) {
  type.stored("npcs", &Location::npcs).afterRead(&Location::AfterRead);
}
RT_DESCRIBE_NESTED(rpg::game::Journal, NPC) {
  type.stored("conversations", &NPC::conversations).stored("tasks", &NPC::tasks).afterRead(&NPC::AfterRead);
}
RT_DESCRIBE_NESTED(rpg::game::Journal, Conversation) {
  type.stored("speeches", &Conversation::speeches).stored("heroName", &Conversation::heroName);
}
RT_DESCRIBE_NESTED(rpg::game::Journal, Speech) {
  type.stored("h", &Speech::hero).stored("s", &Speech::speech);
}
RT_DESCRIBE_NESTED(rpg::game::Journal, Task) {
  type.stored("ci", &Task::conversationIndex).stored("ts", &Task::taskState).stored("d", &Task::descriptionID);
}

namespace rpg::game {

namespace {

template <class T>
std::shared_ptr<T> Find(const Journal::ByID<T>& records, std::string_view id) {
  const auto* found = id.empty() ? nullptr : records.Get(id);
  return found ? *found : nullptr;
}

template <class T>
std::shared_ptr<T> FindOrMake(Journal::ByID<T>& records, std::string_view id) {
  if (id.empty()) return nullptr;
  // A new key starts with a null pointer, which is filled through this reference; otherwise the
  // journal would hold a null record.
  std::shared_ptr<T>& record = records[id];
  if (!record) record = std::make_shared<T>();
  return record;
}

// Removes null records: a save, or the data of a master, may contain them.
template <class T>
void RemoveNulls(Journal::ByID<T>& records) {
  records.EraseIf([](const auto& entry) { return !entry.second; });
}

}  // namespace

void Journal::Conversation::AddSpeech(Speech speech) {
  if (std::ssize(speeches) < kMaxSpeeches) speeches.push_back(std::move(speech));
}

std::shared_ptr<Journal::Conversation> Journal::NPC::CreateConversation(std::string_view heroName) {
  return conversations.emplace_back(std::make_shared<Conversation>(heroName));
}

int Journal::NPC::lineCount() const {
  // Counting the conversations themselves makes empty ones use room, too: two conversations with 3
  // and 5 speeches give 2 + 3 + 5 = 10.
  int lines = conversationCount();
  for (auto& conversation : conversations) lines += int(conversation->speeches.size());
  return lines;
}

void Journal::NPC::ForgetConversation() {
  if (conversations.empty()) return;
  std::unordered_set<std::string_view> openings;
  // Finds the first conversation that is empty or opens with the same speech as an earlier one.
  // For the openings A, B, A, C that is index 2; without a repeat, index 0 is taken below. The set
  // holds views into the speeches, so these must not change during the search.
  auto repeat = std::ranges::find_if(conversations, [&](const auto& conversation) {
    return conversation->speeches.empty() || !openings.insert(conversation->speeches[0].speech).second;
  });
  int index = repeat == conversations.end() ? 0 : int(repeat - conversations.begin());
  conversations.erase(conversations.begin() + index);
  // Later conversations have moved down by one, so their tasks must follow: after index 2 is
  // erased, a task with index 5 gets 4.
  for (auto& [id, task] : tasks)
    if (task->conversationIndex >= index) --task->conversationIndex;
}

std::shared_ptr<Journal::Task> Journal::NPC::GetTask(std::string_view taskID) const {
  return Find(tasks, taskID);
}

std::shared_ptr<Journal::Task> Journal::NPC::AddTask(std::string_view taskID, int conversationIndex,
                                                     std::string_view descriptionID) {
  // An index of -1 passes, for a task that was given without a conversation. An existing task is
  // left as it is.
  if (taskID.empty() || tasks.contains(taskID) || conversationIndex >= conversationCount()) return nullptr;
  return tasks[taskID] = std::make_shared<Task>(conversationIndex, descriptionID);
}

void Journal::NPC::AfterRead() {
  RemoveNulls(tasks);
  for (auto& conversation : conversations)
    // Replaces missing conversations, so that the others keep their indices, by which tasks refer to them.
    if (!conversation) conversation = std::make_shared<Conversation>();
}

std::shared_ptr<Journal::NPC> Journal::Location::GetNPC(std::string_view npcID) const {
  return Find(npcs, npcID);
}

std::shared_ptr<Journal::NPC> Journal::Location::GetCreateNPC(std::string_view npcID) {
  return FindOrMake(npcs, npcID);
}

void Journal::Location::AfterRead() {
  RemoveNulls(npcs);
}

std::shared_ptr<Journal::Location> Journal::GetLocation(std::string_view locationID) const {
  return Find(locations, locationID);
}

std::shared_ptr<Journal::Location> Journal::GetCreateLocation(std::string_view locationID) {
  return FindOrMake(locations, locationID);
}

std::shared_ptr<Journal::Conversation> Journal::StartConversation(std::string_view locationID, std::string_view npcID,
                                                                  std::string_view heroName) {
  auto location = GetCreateLocation(locationID);
  auto npc = location ? location->GetCreateNPC(npcID) : nullptr;
  if (!npc) return nullptr;
  // This has to come before the new conversation is added: that one is still empty, and
  // ForgetConversation picks empty ones, so it could be lost at once.
  ForgetLongestConversations();
  return npc->CreateConversation(heroName);
}

void Journal::ForgetLongestConversations() {
  while (true) {
    NPC* talker = nullptr;
    int total = 0, most = 0;
    for (auto& [locationID, location] : locations)
      for (auto& [npcID, npc] : location->npcs) {
        int lines = npc->lineCount();
        total += lines;
        // Of characters with equal counts, the first one found is kept.
        if (lines > most) most = lines, talker = npc.get();
      }
    if (total <= kMaxLines) return;
    // The total is above kMaxLines here, so some character has lines and talker isn't null. Each
    // call removes at least one line, so the loop ends.
    talker->ForgetConversation();
  }
}

void Journal::SetTaskState(std::string_view locationID, std::string_view npcID, std::string_view taskID,
                           Task::TaskState state) {
  auto npc = GetNPC(locationID, npcID);
  auto task = npc ? npc->GetTask(taskID) : nullptr;
  // A closed task stays closed when the event of its completion comes later: that happens if the task's character isn't
  // there.
  if (task && !(task->taskState == Task::TaskState::Closed && state == Task::TaskState::Complete))
    task->SetTaskState(state);
}

void Journal::SetAllTasksState(std::string_view locationID, std::string_view npcID, Task::TaskState state) {
  auto npc = GetNPC(locationID, npcID);
  if (!npc) return;
  for (auto& [id, task] : npc->tasks) task->SetTaskState(state);
}

std::shared_ptr<Journal::NPC> Journal::GetNPC(std::string_view locationID, std::string_view npcID) const {
  auto location = GetLocation(locationID);
  return location ? location->GetNPC(npcID) : nullptr;
}

void Journal::AfterRead() {
  RemoveNulls(locations);
}

}  // namespace rpg::game
