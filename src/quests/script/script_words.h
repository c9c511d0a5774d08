#pragma once

#include "quests/node.h"
#include "quests/script/script_line.h"

namespace rpg::questsystem {

// A word of the script, and the node that it becomes.
struct ScriptWord {
  enum Place { Flow = 1, Talk = 2, Anywhere = Flow | Talk, Ask = 4, Quest = 8, Condition = 16, Gift = 32 };

  std::string_view word;
  Place place;
  const rt::Type& (*type)();
  // What follows the word, by the members of the node:
  //   member   member?   a word or a number; with "?" it may be left out
  //   :member            the text behind the colon
  //   =                  itself
  //   member=value       nothing: the member has this value
  //   flag>member        the word "flag", or nothing: it turns the member round
  std::string_view form;

  static const ScriptWord& Take(ScriptLine& line, Place place);  // the line's next word
  static const ScriptWord& Get(std::string_view word, Place place);

  // Takes the rest of its form off the line.
  std::shared_ptr<Node> Read(ScriptLine& line) const;
};

}  // namespace rpg::questsystem
