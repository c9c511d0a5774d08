#include "quests/script/script_line.h"

namespace rpg::questsystem {

namespace {

constexpr std::string_view kMarks = "(),!=<>", kWordEnds = "(),!=<>:\" ";

std::string_view Trimmed(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r"), text.size()));
  return text.substr(0, text.find_last_not_of(" \t\r") + 1);
}

}  // namespace

bool ScriptLine::Word::isMark() const {
  return !quoted && kMarks.find(text[0]) != kMarks.npos;
}

std::vector<ScriptLine> ScriptLine::Split(std::string_view script) {
  struct Level {
    std::size_t indent;
    std::vector<ScriptLine>* lines;
  };
  std::vector<ScriptLine> top;
  std::vector<Level> levels{{0, &top}};
  for (int number = 1; !script.empty(); ++number) {
    std::string_view text = script.substr(0, script.find('\n'));
    script.remove_prefix(std::min(text.size() + 1, script.size()));
    if (Trimmed(text).empty() || Trimmed(text).starts_with('#')) continue;

    ScriptLine line;
    line.number = number;
    std::size_t indent = text.find_first_not_of(' ');
    if (text[indent] == '\t') line.Fail("expected blanks in front of the line, found a tab");
    if (indent > levels.back().indent && !top.empty()) levels.push_back({indent, &levels.back().lines->back().block});
    while (indent < levels.back().indent) levels.pop_back();
    if (indent != levels.back().indent) line.Fail("expected the line to begin under the start of an earlier one");

    line.ReadWords(Trimmed(text));
    auto& words = line.m_words;
    if (words.size() > 2 && words.end()[-2].text == "as" && !words.end()[-2].quoted) {
      line.id = words.back().text;
      words.resize(words.size() - 2);
    }
    levels.back().lines->push_back(std::move(line));
  }
  return top;
}

void ScriptLine::ReadWords(std::string_view text) {
  for (; !text.empty(); text = Trimmed(text)) {
    if (text[0] == ':') {
      m_hasColon = true;
      m_textAfterColon = Trimmed(text.substr(1));
      return;
    }
    bool quoted = text[0] == '"';
    std::size_t length = std::clamp<std::size_t>(text.find_first_of(kWordEnds), 1, text.size());
    if (text.starts_with("<=") || text.starts_with(">=")) length = 2;
    if (quoted) length = text.find('"', 1) + 1;
    if (length == 0) Fail("expected a closing quotation mark");
    m_words.push_back({std::string(quoted ? text.substr(1, length - 2) : text.substr(0, length)), quoted});
    text.remove_prefix(length);
  }
}

bool ScriptLine::Take(std::string_view word) {
  if (!next() || next()->quoted || next()->text != word) return false;
  m_words.pop_front();
  return true;
}

bool ScriptLine::TakeAnywhere(std::string_view word) {
  return std::erase_if(m_words, [&](const Word& w) { return !w.quoted && w.text == word; }) > 0;
}

void ScriptLine::Expect(std::string_view word) {
  if (!Take(word)) FailExpecting(fmt::format("\"{}\"", word));
}

std::string ScriptLine::TakeNext() {
  std::string text = std::move(m_words.front().text);
  m_words.pop_front();
  return text;
}

std::string ScriptLine::TakeName(std::string_view what) {
  if (!next() || next()->isMark()) FailExpecting(what);
  return TakeNext();
}

void ScriptLine::ExpectColon() {
  if (next() || !m_hasColon) FailExpecting("\":\"");
  m_hasColon = false;
  ReadWords(std::exchange(m_textAfterColon, {}));
}

std::string ScriptLine::TakeText() {
  if (next() || !m_hasColon) FailExpecting("\":\" and a text");
  m_hasColon = false;
  if (m_textAfterColon.empty()) FailExpecting("a text");
  return std::exchange(m_textAfterColon, {});
}

void ScriptLine::ExpectEnd() const {
  if (next() || m_hasColon) FailExpecting("the end of the line");
}

void ScriptLine::FailExpecting(std::string_view what) const {
  std::string found = next() ? fmt::format("\"{}\"", next()->text) : m_hasColon ? "\":\"" : "the end of the line";
  Fail(fmt::format("expected {}, found {}", what, found));
}

}  // namespace rpg::questsystem
