#pragma once

#include <deque>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace rpg::questsystem {

struct ScriptMistake : std::runtime_error {
  ScriptMistake(int line, const std::string& what) : runtime_error(what), line(line) {}
  int line;
};

// One line of a script, with the lines that are indented under it. Parsing removes words from its front; what doesn't
// fit throws ScriptMistake.
//
//   task "Find the hammer" as hammer_task: has item_quest_smithhammer
//   words ---------------- id ------------ text ---------------------
class ScriptLine {
 public:
  struct Word {
    std::string text;
    bool quoted = false;
    bool isMark() const;  // one of ( ) , ! = < > <= >=
  };

  int number = 0;
  std::string id;  // from "as ID"; else empty until the lines are numbered
  std::vector<ScriptLine> block;

  static std::vector<ScriptLine> Split(std::string_view script);

  const Word* next() const { return m_words.empty() ? nullptr : &m_words.front(); }
  bool Take(std::string_view word);          // only if it is the next word
  bool TakeAnywhere(std::string_view word);  // wherever it stands in the line
  void Expect(std::string_view word);
  std::string TakeNext();
  std::string TakeName(std::string_view what);  // any word but a mark; `what` names it in the error
  void ExpectColon();      // throws unless all words are consumed; what stands behind the colon becomes the next words
  std::string TakeText();  // the whole text behind the colon
  void ExpectEnd() const;

  [[noreturn]] void Fail(const std::string& what) const { throw ScriptMistake(number, what); }
  [[noreturn]] void FailExpecting(std::string_view what) const;

 private:
  void ReadWords(std::string_view text);

  std::deque<Word> m_words;
  bool m_hasColon = false;
  std::string m_textAfterColon;
};

}  // namespace rpg::questsystem
