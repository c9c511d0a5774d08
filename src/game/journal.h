#pragma once

#include "runtime/core/type.h"

namespace rpg::game {

// What was said and which tasks were given, by location and character, each in the order in which it came. It holds no
// record that is none. An empty id finds and makes nothing.
//
// Some talks can be had again and again, and a saved game has a greatest size. So there is room for the whole story
// several times over, and beyond that repeated talks are forgotten.
class Journal : public rt::Record {
  RT_CLASS(Journal, rt::Record)
 public:
  template <class T>
  using ByID = rt::OrderedMap<std::string, std::shared_ptr<T>>;

  static constexpr int kMostLines = 2000;    // before a talk; a conversation counts as one more than its speeches
  static constexpr int kMostSpeeches = 200;  // of one conversation: later ones aren't kept

  struct Speech {
    RT_STRUCT(Speech)
    bool hero = false;   // else the character speaks
    std::string speech;  // the id of its text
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

    int conversationIndex = 0;  // in which it was given; -1: there had been none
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
    // None for a task that is there already, and for a conversation that isn't yet.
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

  // Makes room first, at the cost of who has said most.
  std::shared_ptr<Conversation> StartConversation(std::string_view locationID, std::string_view npcID,
                                                  std::string_view heroName);

  // What isn't there is not made.
  void SetTaskState(std::string_view locationID, std::string_view npcID, std::string_view taskID,
                    Task::TaskState state);
  void SetAllTasksState(std::string_view locationID, std::string_view npcID, Task::TaskState state);

 private:
  std::shared_ptr<NPC> GetNPC(std::string_view locationID, std::string_view npcID) const;
  void MakeRoom();
  void AfterRead();
};

}  // namespace rpg::game
