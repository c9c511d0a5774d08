#pragma once

#include "data/tables.h"
#include "runtime/scene/component.h"

namespace rt {
class Font;
}

namespace rpg {

// Every text that the player sees, by its id: in the chosen language, or else in English. Interface and location texts
// may embed substitutions, the names of things: "Well met, [hero]!". References to texts are valid until the next Init.
class Localization : public rt::Component {
  RT_CLASS(Localization, rt::Component)
 public:
  static constexpr std::string_view DEFAULT_LANGUAGE = "en-US";
  static constexpr std::string_view DEFAULT_LANGUAGE_SHORT = "en";
  static constexpr std::string_view NON_LOCALIZED_PREFIX = "@";  // the rest of the text is shown as it is

  // The texts of a location in one language.
  class Texts : public rt::Record {
    RT_CLASS(Texts, rt::Record)
   public:
    rt::OrderedMap<std::string, std::string> data;
  };
  using LanguageMapping = rt::OrderedMap<std::string, std::string>;  // from a language to the column that has its texts
  using LoadTexts = std::function<std::shared_ptr<Texts>(const std::string& language)>;

  // On the template "Core/Localization". The first row of an id counts.
  std::vector<rt::Ref<xlsdata::UI>> _UIs;
  std::vector<rt::Ref<xlsdata::Substitutions>> _Substitutions;

  // A language is written "de" or "de-DE"; anything else means English. Forgets the location texts.
  static void Init(std::string language, LanguageMapping langMapping, rt::Font* font);
  static const std::string& currentLanguage();
  static std::string currentLanguageShort() { return currentLanguage().substr(0, 2); }

  static const std::string& GetUIText(std::string_view textID);  // empty when there is none
  static std::string GetUIText2(std::string_view textID);        // the id itself when there is none
  static std::string GetControlName(std::string_view id) { return GetUIText2(id); }

  static const std::string& GetSubstitution(std::string_view substID);  // empty when there is none
  static bool GetSubstitution(std::string_view substID, std::string& subst);
  static const std::string& GetNPCName(std::string_view id) { return GetSubstitution(id); }
  static std::string heroName() { return Substitute("[hero]"); }
  static std::string Substitute(std::string_view text);

  static std::string GetLocationText(std::string_view textID);
  static void LoadLocationTexts(const LoadTexts& loadTexts);  // adds to those of earlier locations
  static void ClearLocationTexts();

  // Replaces the id that each text component on and below the object shows by its text, and sets the font.
  static void LocalizeUI(rt::SceneObject* object);
};

}  // namespace rpg
