// Compiles Locations/<id>.script into the files that the game reads: the graphs <id>.quest and <id>.<subquest>.quest,
// the number of secrets in <id>.info, and the texts of all graphs in <id>.text.<language>. A script with a mistake
// gives none of them.

#include "data/localization.h"
#include "foundation/record_json.h"
#include "game/events/things.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/script/script.h"
#include "runtime/core/files.h"
#include "runtime/scene/resources.h"

namespace rpg::questsystem {

namespace {

using rt::Resources;
using TextsByLanguage = rt::OrderedMap<std::string, Localization::Texts>;

// The id of the line that a row translates; empty if there is none. A new line in the script shifts the ids below it,
// so if the row's English text doesn't fit its id, the row belongs to the one line with that text.
std::string LineOf(const xlsdata::TextRow& row, const Script& script) {
  const std::string* english = script.texts.Get(row.text_id);
  if (english && (row.en.empty() || row.en == *english)) return row.text_id;
  auto isIt = [&](auto& line) { return line.second == row.en; };
  return std::ranges::count_if(script.texts, isIt) == 1 ? std::ranges::find_if(script.texts, isIt)->first : "";
}

// Logs and skips the rows that don't fit the script: their lines are shown in English.
void AddTranslations(const Resources::Source& source, const Script& script, TextsByLanguage& texts) {
  auto* table = Resources::Load<xlsdata::Table<xlsdata::TextRow>>(source.path);
  if (!table) return;
  for (const xlsdata::TextRow& row : table->data) {
    std::string lineID = LineOf(row, script);
    if (lineID.empty()) {
      const std::string* english = script.texts.Get(row.text_id);
      rt::LogError("{}/{}.texts.csv: row {}: {}", Resources::root(), source.path, row.text_id,
                   english ? fmt::format("expected the script's text, \"{}\"", *english)
                           : "expected the id of a line that has a text");
      continue;
    }
    for (const rt::Member& column : xlsdata::TextRow::StaticType().members) {
      const auto& text = xlsdata::Cell<std::string>(row, column);
      if (column.name != "text_id" && !text.empty())
        texts[column.name].data[Script::TextID(rt::BaseName(source.path), lineID)] = text;
    }
  }
}

Resources::GeneratedFiles GenerateFilesFromScript(const Resources::Source& source) {
  std::string_view locationID = rt::BaseName(source.path);
  Script script = Script::Translate(locationID, source.text);
  for (const ScriptMistake& mistake : script.mistakes)
    rt::LogError("{}:{}: {}", source.place, mistake.line, mistake.what());
  if (!script.mistakes.empty()) return {};

  Resources::GeneratedFiles files;
  int secretCount = 0;
  for (auto& [subquestID, graph] : script.graphs) {
    files[(subquestID.empty() ? "" : "." + subquestID) + ".quest.json"] = vald::ToJSON(*graph);
    graph->ForeachNode<SecretFoundNode>([&](Node&) { ++secretCount; });
  }
  files[".info.json"] = fmt::format(R"({{"secretCount":{}}})", secretCount);

  TextsByLanguage texts;
  for (auto& [lineID, text] : script.texts)
    texts[Localization::DEFAULT_LANGUAGE_SHORT].data[Script::TextID(locationID, lineID)] = text;
  AddTranslations(source, script, texts);
  for (auto& [language, record] : texts) files[".text." + language + ".json"] = vald::ToJSON(record);
  return files;
}

const Resources::RegisteredGenerator s_scripts(".script", &GenerateFilesFromScript);

}  // namespace

}  // namespace rpg::questsystem
