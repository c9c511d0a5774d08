#pragma once

#include "quests/node.h"
#include "quests/script/script_line.h"

namespace rpg::questsystem {

// A keyword of the script, and the kind of node that it becomes.
struct ScriptWord {
  enum Place { Flow = 1, Talk = 2, Anywhere = Flow | Talk, Ask = 4, Quest = 8, Condition = 16, Gift = 32 };

  std::string_view word;
  Place place;
  const rt::Type& (*type)();
  // The syntax behind the word: a list of these parts, which fill the node's members
  //   member   member?   a word or a number; with "?" it may be left out
  //   :member            the text behind the colon
  //   =                  the sign "="
  //   member=value       no text: the member gets this value
  //   flag>member        the optional word "flag", which inverts the member
  std::string_view syntax;

  // reads the line's next word; throws unless it may stand at this place
  static const ScriptWord& Take(ScriptLine& line, Place place);
  static const ScriptWord& Get(std::string_view word, Place place);

  // Makes the node, and fills it from the rest of the line.
  std::shared_ptr<Node> Read(ScriptLine& line) const;
};

}  // namespace rpg::questsystem
