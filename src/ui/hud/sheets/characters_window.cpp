#include "ui/hud/sheets/characters_window.h"

#include "data/localization.h"
#include "engine/object_helper.h"
#include "engine/showing.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "shell/services/aliases.h"
#include "ui/framework/game_helpers.h"
#include "ui/hud/sheets/journal_list.h"

RT_DESCRIBE(rpg::ui::CharactersWindow) {
  RT_EDITOR(_CharactersPanel, _CharacterImage, _CharacterName, _CharacterDescription, _CharPrefab, _NoEntries);
}

namespace rpg::ui {

std::optional<std::string> CharactersWindow::GetDescription(const std::string& npcID) {
  std::string description;
  if (!Localization::GetSubstitution(npcID + "_desc", description)) return {};
  return description;
}

std::vector<std::string> CharactersWindow::GetCharacters() const {
  std::vector<std::string> ids;
  for (const auto& [locationID, location] : m_journal->locations)
    for (const auto& [alias, npc] : location->npcs)
      if (std::string id = App::aliases().GetID(alias); !std::ranges::count(ids, id) && GetDescription(id))
        ids.push_back(std::move(id));
  return ids;
}

void CharactersWindow::OnOpenWindow() {
  for (rt::Transform* row : _CharactersPanel->children()) rt::Destroy(&row->object());

  const std::vector<std::string> ids = GetCharacters();
  ControlChain chain;
  for (const std::string& id : ids) {
    CharactersChar& row = *MakeRow(_CharPrefab, _CharactersPanel.get());
    row.object().SetName(id);
    row.SetName(Localization::GetNPCName(id));
    row.onSelect.Add(this, [this, id] { DisplayCharacter(id); });
    chain.Append(*row._Button);
  }
  Show(_NoEntries, ids.empty());
  if (ids.empty()) ClearCharacter();
  else DisplayCharacter(ids.front());
}

void CharactersWindow::DisplayCharacter(const std::string& npcID) {
  ClearCharacter();
  _CharacterName->SetText(Localization::GetNPCName(npcID));
  _CharacterDescription->SetText(GetDescription(npcID).value_or(""));
  std::string portrait = npcID.starts_with("npc_") ? npcID : "npc_" + npcID;
  m_currentIcon = GameHelpers::LoadUIIcon("UI/Icons/" + portrait + "_full", _CharacterImage.get());
}

void CharactersWindow::ClearCharacter() {
  vald::engine::ObjectHelper::DestroyImmediate(m_currentIcon);
  _CharacterName->SetText({});
  _CharacterDescription->SetText({});
}

}  // namespace rpg::ui
