#pragma once

#include "runtime/tree/plan.h"

namespace rt::tree {

struct Word {
  Place place;
  std::string key;  // what stands before "="
  std::string text;
  bool quoted = false;
  std::optional<std::vector<Word>> list;

  bool isPlain() const { return key.empty() && !quoted && !list; }
  bool Is(std::string_view word) const { return isPlain() && text == word; }
  bool isVariable() const { return !quoted && text.starts_with('$'); }
};

struct Line {
  std::vector<Word> words;  // at least one
  std::vector<Line> nestedLines;

  bool isPart() const { return words[0].isPlain() && words[0].text.ends_with(':'); }
};

// The lines of a tree file, merged over those of the files that it names with "like". Their words are not yet resolved
// to tasks and variables.
struct Outline {
  std::vector<Line> variables;  // declarations and changes, the base's first
  std::vector<Line> tasks;      // the ones without indentation

  static Outline Read(std::string_view text);
};

[[noreturn]] void Fail(const Place& place, std::string_view what);

}  // namespace rt::tree
