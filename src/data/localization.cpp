#include "data/localization.h"

#include <unordered_map>

#include "foundation/log.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/font.h"

RT_DESCRIBE(rpg::Localization) {
  RT_EDITOR(_UIs, _Substitutions);
}

RT_DESCRIBE_NESTED(rpg::Localization, Texts) {
  type.stored("data", &Texts::data);
}

namespace rpg {

namespace {

using TextMap = std::unordered_map<std::string, std::string, rt::TextHash, std::equal_to<>>;
using TextTables = std::vector<rt::Ref<xlsdata::Table<xlsdata::TextRow>>>;

// The texts of one kind.
struct Dictionary {
  TextMap current, english;

  const std::string* Find(std::string_view id) const {
    for (const TextMap* map : {&current, &english})
      if (auto found = map->find(id); found != map->end()) return &found->second;
    return nullptr;
  }
  const std::string& Get(std::string_view id) const {
    static const std::string none;
    const std::string* text = Find(id);
    return text ? *text : none;
  }
};

struct Texts {
  std::string language{Localization::DEFAULT_LANGUAGE};
  Localization::LanguageMapping mapping;
  rt::Ref<rt::Font> font;
  Dictionary ui, substitutions, locationTexts;
};
rt::PerPeer<Texts> s_texts;

// Calls `find` with each code that may stand for the language, and then with English, until it finds something.
template <class Find>
auto DoForLanguage(std::string_view language, const Find& find) {
  std::string whole(language), brief(language.substr(0, 2));
  for (const std::string* code : {&whole, s_texts->mapping.Get(whole), s_texts->mapping.Get(brief), &brief})
    if (code)
      if (auto found = find(*code)) return found;
  return find(std::string(Localization::DEFAULT_LANGUAGE_SHORT));
}

TextMap ReadColumn(const TextTables& tables, std::string_view language) {
  const rt::Member* column =
      DoForLanguage(language, [](const std::string& code) { return xlsdata::TextRow::StaticType().FindMember(code); });
  TextMap texts;
  for (auto& table : tables) {
    if (!table) continue;
    for (const xlsdata::TextRow& row : table->data) {
      const auto& text = xlsdata::Cell<std::string>(row, *column);
      if (!row.text_id.empty() && !text.empty()) texts.try_emplace(row.text_id, text);
    }
  }
  return texts;
}

Dictionary ReadDictionary(const TextTables& tables) {
  return {ReadColumn(tables, s_texts->language), ReadColumn(tables, Localization::DEFAULT_LANGUAGE)};
}

// Adds blanks after punctuation marks: lines break at blanks, and Chinese has none of its own.
std::string AddSpaces(std::string text) {
  if (!s_texts->language.starts_with("zh")) return text;
  for (std::string_view mark : {"！", "？", "。", "，"})
    for (std::size_t at = text.find(mark); at != text.npos; at = text.find(mark, at + mark.size()))
      text.insert(at + mark.size(), " ");
  return text;
}

std::string LocalizedLabel(std::string_view text) {
  if (text.starts_with(Localization::NON_LOCALIZED_PREFIX)) return std::string(text.substr(1));
  const std::string* known = s_texts->ui.Find(text);
  return known ? *known : s_texts->substitutions.Get(text);
}

}  // namespace

void Localization::Init(std::string language, LanguageMapping langMapping, rt::Font* font) {
  bool wellFormed = language.size() == 2 || (language.size() == 5 && language[2] == '-');
  s_texts->language = wellFormed ? std::move(language) : std::string(DEFAULT_LANGUAGE);
  s_texts->mapping = std::move(langMapping);
  s_texts->font = font;
  vald::LOG::LogF("Localization language set={0}", s_texts->language);

  auto* source = rt::Resources::Load<Localization>("Core/Localization");
  if (!source) return;
  ClearLocationTexts();
  s_texts->substitutions = ReadDictionary(source->_Substitutions);
  s_texts->ui = ReadDictionary(source->_UIs);
  for (TextMap* map : {&s_texts->ui.current, &s_texts->ui.english})
    for (auto& [id, text] : *map) text = Substitute(text);
}

const std::string& Localization::currentLanguage() {
  return s_texts->language;
}

const std::string& Localization::GetUIText(std::string_view textID) {
  return s_texts->ui.Get(textID);
}

std::string Localization::GetUIText2(std::string_view textID) {
  const std::string* text = s_texts->ui.Find(textID);
  return text ? *text : std::string(textID);
}

const std::string& Localization::GetSubstitution(std::string_view substID) {
  return s_texts->substitutions.Get(substID);
}

bool Localization::GetSubstitution(std::string_view substID, std::string& subst) {
  subst = GetSubstitution(substID);
  return !subst.empty();
}

std::string Localization::Substitute(std::string_view text) {
  const TextMap& names = s_texts->substitutions.current;
  std::string result;
  while (true) {
    std::size_t open = text.find('['), close = text.find(']', open);
    if (close == text.npos) return AddSpaces(result.append(text));
    std::string_view name = text.substr(open + 1, close - open - 1);
    if (auto found = names.find(name); found != names.end()) {
      result.append(text.substr(0, open)).append(found->second);
    } else {
      if (!name.empty()) vald::LOG::ErrorF("Localization.Substitute: unable to find substitution for '{0}'", name);
      result.append(text.substr(0, close + 1));
    }
    text.remove_prefix(close + 1);
  }
}

std::string Localization::GetLocationText(std::string_view textID) {
  if (textID.empty()) return {};
  if (textID.starts_with(NON_LOCALIZED_PREFIX)) return std::string(textID.substr(1));
  if (const std::string* text = s_texts->locationTexts.Find(textID)) return *text;
  vald::LOG::Warning(fmt::format("Localization.GetLocationText: text '{0}' not found", textID));
  return {};
}

void Localization::LoadLocationTexts(const LoadTexts& loadTexts) {
  auto load = [&](std::string_view language, TextMap& map) {
    if (auto texts = DoForLanguage(language, loadTexts))
      for (auto& [id, text] : texts->data) map[id] = Substitute(text);
  };
  load(s_texts->language, s_texts->locationTexts.current);
  load(DEFAULT_LANGUAGE, s_texts->locationTexts.english);
}

void Localization::ClearLocationTexts() {
  s_texts->locationTexts = {};
}

void Localization::LocalizeUI(rt::SceneObject* object) {
  if (!object) return;
  for (rt::ITextComponent* label : object->GetAllInChildren<rt::ITextComponent>()) {
    if (label->text().empty()) continue;
    if (!label->isLiteral()) label->SetText(LocalizedLabel(label->text()));
    if (s_texts->font) label->SetFont(s_texts->font.get());
  }
}

}  // namespace rpg
