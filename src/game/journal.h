#pragma once

#include "runtime/core/type.h"

namespace rpg::game {

// Conversations and tasks by location and character, each in chronological order. The journal has no null records. An
// empty id finds and creates nothing.
//
// Some conversations can be repeated for ever, but the size of a save is limited. So the journal has room for several
// times the whole story, and beyond that forgets conversations, repeated ones first.
class Journal : public rt::Record {
  RT_CLASS(Journal, rt::Record)
 public:
  template <class T>
  using ByID = rt::OrderedMap<std::string, std::shared_ptr<T>>;

  static constexpr int kMaxLines = 2000;    // limit when a conversation begins; each counts as its speeches plus one
  static constexpr int kMaxSpeeches = 200;  // limit for one conversation: later speeches aren't kept

  struct Speech {
    RT_STRUCT(Speech)
    bool hero = false;   // false: the character speaks
    std::string speech;  // the id of the speech's text
  };

  class Conversation : public rt::Record {
    RT_CLASS(Conversation, rt::Record)
   public:
    std::vector<Speech> speeches;
    std::string heroName;  // in online play only

    explicit Conversation(std::string_view heroName = {}) : heroName(heroName) {}
    std::vector<Speech> GetSpeeches() const { return speeches; }
    void AddSpeech(Speech speech);
  };

  class Task : public rt::Record {
    RT_CLASS(Task, rt::Record)
   public:
    enum class TaskState { Active, Complete, Closed };
    RT_NESTED_ENUM(TaskState, Active, Complete, Closed)

    int conversationIndex = 0;  // the conversation in which the task was given; -1: there was none
    TaskState taskState = TaskState::Active;
    std::string descriptionID;

    Task() = default;
    Task(int conversationIndex, std::string_view descriptionID)
        : conversationIndex(conversationIndex), descriptionID(descriptionID) {}
    void SetTaskState(TaskState state) { taskState = state; }
  };

  class NPC : public rt::Record {
    RT_CLASS(NPC, rt::Record)
   public:
    std::vector<std::shared_ptr<Conversation>> conversations;
    ByID<Task> tasks;

    int conversationCount() const { return int(conversations.size()); }
    std::vector<std::shared_ptr<Conversation>> GetConversations() const { return conversations; }
    std::shared_ptr<Conversation> CreateConversation(std::string_view heroName = {});
    int lineCount() const;
    void ForgetConversation();  // the oldest that begins like an earlier one, or else the oldest of all

    std::shared_ptr<Task> GetTask(std::string_view taskID) const;
    // Null if the task exists already, or the conversation doesn't.
    std::shared_ptr<Task> AddTask(std::string_view taskID, int conversationIndex, std::string_view descriptionID);

   private:
    void AfterRead();
  };

  class Location : public rt::Record {
    RT_CLASS(Location, rt::Record)
   public:
    ByID<NPC> npcs;

    std::shared_ptr<NPC> GetNPC(std::string_view npcID) const;
    std::shared_ptr<NPC> GetCreateNPC(std::string_view npcID);

   private:
    void AfterRead();
  };

  ByID<Location> locations;

  std::shared_ptr<Location> GetLocation(std::string_view locationID) const;
  std::shared_ptr<Location> GetCreateLocation(std::string_view locationID);

  // Makes room first, by forgetting conversations of the character with the most lines.
  std::shared_ptr<Conversation> StartConversation(std::string_view locationID, std::string_view npcID,
                                                  std::string_view heroName);

  // Unknown ids are ignored.
  void SetTaskState(std::string_view locationID, std::string_view npcID, std::string_view taskID,
                    Task::TaskState state);
  void SetAllTasksState(std::string_view locationID, std::string_view npcID, Task::TaskState state);

 private:
  std::shared_ptr<NPC> GetNPC(std::string_view locationID, std::string_view npcID) const;
  void ForgetLongestConversations();
  void AfterRead();
};

}  // namespace rpg::game
