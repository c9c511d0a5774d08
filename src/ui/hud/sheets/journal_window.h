#pragma once

#include "ui/hud/hud_window.h"
#include "ui/hud/sheets/journal_list.h"

namespace rpg::ui {

// The characters whom the heroes have met at each location, with the tasks that they gave, newest location first.
// Beside the list, all dialogues with the selected character. The template UI/Hud/Journal.
class JournalWindow : public HudWindow {
  RT_CLASS(JournalWindow, HudWindow)
 public:
  rt::Ref<rt::Transform> _QuestsPanel, _DialogPanel;
  rt::Ref<rt::ScrollView> _ScrollRectQuest, _ScrollRectDialog;
  rt::Ref<JournalLocation> _LocationPrefab;
  rt::Ref<JournalDialog> _DialogPrefab;
  rt::Ref<JournalTask> _TaskPrefab;
  rt::Ref<JournalSpeech> _SpeechPrefabHero, _SpeechPrefabNPC;
  rt::Ref<rt::SceneObject> _NoEntries, _NobodyChosen;

  static float GetTaskProgress(std::string_view taskID, game::Journal::Task::TaskState taskState);  // 0 or 1

  void Init(std::shared_ptr<const game::Journal> journal);
  void ManualUpdate(float dt) override;

 private:
  static constexpr int kScrollToTop = -1;  // used instead of a conversation's index: scrolls to the top

  void OnOpenWindow() override;
  void AfterOpenWindow() override { m_list->UpdateTexts(); }
  void OnCloseWindow() override { Clear(); }

  void Clear();
  void ClearSpeaches();
  void Rebuild();
  void AddCharacter(const std::string& npcID, const std::shared_ptr<game::Journal::NPC>& npc, ControlChain& chain);
  void FillDialog(const std::string& npcID, const std::shared_ptr<game::Journal::NPC>& npc, int scrollToConversation);
  void AddSpeeches(const std::string& npcID, const game::Journal::Conversation& conversation);

  std::shared_ptr<const game::Journal> m_journal;
  std::optional<JournalList> m_list;
  std::optional<RowPool<JournalDialog>> m_dialogsPool;
  std::optional<RowPool<JournalSpeech>> m_heroSpeechesPool, m_npcSpeechesPool;

  std::shared_ptr<game::Journal::NPC> m_currentNPC;       // a character at one location
  std::vector<rt::Ref<JournalSpeech>> m_currentSpeeches;  // the first speech of each conversation that isn't empty
  AutoScroll m_dialogAutoscroll;
};

}  // namespace rpg::ui
