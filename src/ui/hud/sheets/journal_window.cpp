#include "ui/hud/sheets/journal_window.h"

#include <ranges>

#include "data/localization.h"
#include "engine/showing.h"
#include "game/game.h"
#include "runtime/ui/scroll_view.h"
#include "shell/app.h"
#include "shell/location_texts.h"

RT_DESCRIBE(rpg::ui::JournalWindow) {
  RT_EDITOR(_QuestsPanel, _DialogPanel, _ScrollRectQuest, _ScrollRectDialog, _LocationPrefab, _DialogPrefab,
            _TaskPrefab, _SpeechPrefabHero, _SpeechPrefabNPC, _NoEntries, _NobodyChosen);
}

namespace rpg::ui {

using game::Journal;

float JournalWindow::GetTaskProgress(std::string_view taskID, Journal::Task::TaskState taskState) {
  // A task that is completed far from where it was given.
  constexpr std::string_view kSwamplandsTask = "Ndi6vDmqrEGH9gPgychm";
  if (taskID == kSwamplandsTask && App::game()->gameVariables()->GetGlobalQuestVariable_Bool("swamplands_complete"))
    return 1;
  return taskState == Journal::Task::TaskState::Active ? 0 : 1;
}

void JournalWindow::Init(std::shared_ptr<const Journal> journal) {
  m_journal = std::move(journal);
  m_list.emplace(_ScrollRectQuest, _QuestsPanel, _LocationPrefab, _TaskPrefab);
  m_dialogsPool.emplace("JournalDialogs", 32, _DialogPrefab);
  m_heroSpeechesPool.emplace("JournalHeroSpeeches", 32, _SpeechPrefabHero);
  m_npcSpeechesPool.emplace("JournalNpcSpeeches", 32, _SpeechPrefabNPC);
  GameHelpers::LoadJournalLocalization(*m_journal);
}

void JournalWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  m_list->UpdateTexts();
  if (!UI::input()) return;
  UI::UpdateScroll_Vertical(_ScrollRectDialog, dt);
  m_list->Scroll(dt);
  m_dialogAutoscroll.Update(dt);
}

void JournalWindow::OnOpenWindow() {
  Clear();
  Rebuild();
}

void JournalWindow::Clear() {
  m_dialogsPool->RecycleAll();
  m_list->Clear();
  ClearSpeaches();
  Show(_NobodyChosen, false);
}

void JournalWindow::ClearSpeaches() {
  m_currentSpeeches.clear();
  m_currentNPC = nullptr;
  m_heroSpeechesPool->RecycleAll();
  m_npcSpeechesPool->RecycleAll();
  JournalList::ResetScroll(m_dialogAutoscroll, _ScrollRectDialog);
}

void JournalWindow::Rebuild() {
  ControlChain chain;
  for (const auto& [locationID, location] : m_journal->locations | std::views::reverse) {
    if (location->npcs.empty()) continue;
    m_list->AddLocation(locationID);
    for (const auto& [npcID, npc] : location->npcs) AddCharacter(npcID, npc, chain);
  }
  Show(_NoEntries, !chain.first);
  Show(_NobodyChosen, chain.first && !m_currentNPC);
}

void JournalWindow::AddCharacter(const std::string& npcID, const std::shared_ptr<Journal::NPC>& npc,
                                 ControlChain& chain) {
  auto showTalk = [&](int conversation) { return [=, this](rt::Component&) { FillDialog(npcID, npc, conversation); }; };

  JournalDialog& character = m_dialogsPool->AppendTo(*_QuestsPanel);
  m_list->FillWhenVisible(character, [&character, npcID](bool visible) {
    character.SetCaption(visible ? Localization::GetNPCName(npcID) : "");
  });
  character.onSelect = {};
  character.onSelect.Add(this, showTalk(kScrollToTop));
  chain.Append(*character._Button);

  for (const auto& [taskID, task] : npc->tasks) {
    JournalTask& row = m_list->AddTask(taskID, *task);
    row.onSelect.Add(this, showTalk(task->conversationIndex));
    chain.Append(*row._Button);
  }
}

void JournalWindow::FillDialog(const std::string& npcID, const std::shared_ptr<Journal::NPC>& npc,
                               int scrollToConversation) {
  if (npc != m_currentNPC) {
    ClearSpeaches();
    m_currentNPC = npc;
    Show(_NobodyChosen, false);
    for (const auto& conversation : npc->conversations) AddSpeeches(npcID, *conversation);
  }
  if (scrollToConversation < 0 || scrollToConversation >= std::ssize(m_currentSpeeches))
    return JournalList::ResetScroll(m_dialogAutoscroll, _ScrollRectDialog);
  m_dialogAutoscroll.ScrollTo(m_currentSpeeches[scrollToConversation]);
}

void JournalWindow::AddSpeeches(const std::string& npcID, const Journal::Conversation& conversation) {
  const std::string heroName = conversation.heroName.empty() ? Localization::heroName() : conversation.heroName;
  for (const Journal::Speech& speech : conversation.speeches) {
    JournalSpeech& row = (speech.hero ? m_heroSpeechesPool : m_npcSpeechesPool)->AppendTo(*_DialogPanel);
    row.SetCaption(speech.hero ? heroName : Localization::GetNPCName(npcID));
    row.SetText(Localization::GetLocationText(speech.speech));
    if (&speech == &conversation.speeches.front()) m_currentSpeeches.emplace_back(&row);
  }
}

}  // namespace rpg::ui
