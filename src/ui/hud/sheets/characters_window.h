#pragma once

#include "ui/hud/hud_window.h"

namespace rt {
class Text;
}

namespace rpg::game {
class Journal;
}

namespace rpg::ui {

class CharactersChar;

// The characters whom the heroes have met, each once: by location, then in the order of the first talk there. A
// character is listed only if the localization has a description, "<id>_desc". The template of the window is
// UI/Hud/Characters, that of a portrait "UI/Icons/npc_<name>_full".
class CharactersWindow : public HudWindow {
  RT_CLASS(CharactersWindow, HudWindow)
 public:
  rt::Ref<rt::Transform> _CharactersPanel, _CharacterImage;
  rt::Ref<rt::Text> _CharacterName, _CharacterDescription;
  rt::Ref<CharactersChar> _CharPrefab;
  rt::Ref<rt::SceneObject> _NoEntries;

  static std::optional<std::string> GetDescription(const std::string& npcID);

  void Init(std::shared_ptr<const game::Journal> journal) { m_journal = std::move(journal); }
  void DisplayCharacter(const std::string& npcID);

 private:
  void OnOpenWindow() override;
  std::vector<std::string> GetCharacters() const;
  void ClearCharacter();

  std::shared_ptr<const game::Journal> m_journal;
  rt::Ref<rt::Component> m_currentIcon;
};

}  // namespace rpg::ui
