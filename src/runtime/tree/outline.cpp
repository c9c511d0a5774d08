/*
 * Reads the text of a tree file into lines of words, nested by indentation, and merges them with
 * the file that it is "like". The base is read first, by recursion; the lines of this file then
 * add variables and tasks to its outline, or replace what its parts contain. Errors in the text
 * throw through Fail, so the caller gets a whole outline or none.
 */
#include "runtime/tree/outline.h"

#include <set>

#include "runtime/core/text.h"
#include "runtime/scene/resources.h"

namespace rt::tree {

void Fail(const Place& place, std::string_view what) {
  throw std::runtime_error(
      fmt::format("line {}{}{}: {}", place.line, place.file.empty() ? "" : " of ", place.file, what));
}

namespace {

// --- from text to lines

std::string_view TakeUpTo(std::string_view& text, std::string_view ends) {
  std::string_view taken = text.substr(0, text.find_first_of(ends));
  text.remove_prefix(taken.size());
  return taken;
}

bool Skip(std::string_view& text, char mark) {
  if (!text.starts_with(mark)) return false;
  text.remove_prefix(1);
  return true;
}

std::vector<Word> ReadWords(std::string_view& text, const Place& place, bool inList);

Word ReadWord(std::string_view& text, const Place& place) {
  Word word{place};
  // A key begins with _ and reaches = before any space: "_Speed=3" has the key _Speed, "_Speed =3"
  // has none. `text` must not be empty.
  if (std::size_t end = text.find_first_of("= "); text[0] == '_' && end != text.npos && text[end] == '=') {
    word.key = TakeUpTo(text, "=");
    Skip(text, '=');
  }
  if (Skip(text, '[')) {
    word.list = ReadWords(text, place, true);
  } else if ((word.quoted = Skip(text, '"'))) {
    word.text = TakeUpTo(text, "\"");
    if (!Skip(text, '"')) Fail(place, "a text is not closed");
  } else {
    word.text = TakeUpTo(text, " \t,]");
    // Inside a list, ReadWords has already taken commas and ], so an empty word without a key
    // means that one of them stands outside a list.
    if (word.text.empty()) Fail(place, word.key.empty() ? "no list is open here" : word.key + " needs a value");
  }
  return word;
}

std::vector<Word> ReadWords(std::string_view& text, const Place& place, bool inList) {
  std::vector<Word> words;
  // A # starts a comment only between words: "a#b" stays one word.
  while (!text.empty() && text[0] != '#') {
    if (inList && Skip(text, ']')) return words;
    if (Skip(text, ' ') || Skip(text, '\t') || (inList && Skip(text, ','))) continue;
    words.push_back(ReadWord(text, place));
  }
  if (inList) Fail(place, "a list is not closed");
  return words;
}

std::vector<Line> ReadLines(std::string_view text, const std::string& file) {
  struct Level {
    std::size_t indent;
    std::vector<Line>* lines;
  };
  std::vector<Line> margin;
  // Each deeper level points into the last line of the level above it. The pointer stays valid
  // because deeper levels are popped before that level's vector grows.
  std::vector<Level> open{{0, &margin}};
  text = WithoutByteOrderMark(text);
  for (Place place{file, 1}; !text.empty(); ++place.line) {
    std::string_view row = TakeUpTo(text, "\r\n");
    Skip(text, '\r');
    Skip(text, '\n');
    std::size_t indent = row.find_first_not_of(' ');
    bool tab = indent != row.npos && row[indent] == '\t';
    std::vector<Word> words = ReadWords(row, place, false);
    // Rows that are blank or hold only a comment count as lines, but their indentation, even by
    // tabs, doesn't matter.
    if (words.empty()) continue;
    if (tab) Fail(place, "indent with spaces");

    if (indent > open.back().indent && !margin.empty()) {
      Line& above = open.back().lines->back();
      // A deeper row that starts with a key continues the line above and opens no level.
      if (!words[0].key.empty()) {
        above.words.insert(above.words.end(), words.begin(), words.end());
        continue;
      }
      open.push_back({indent, &above.nestedLines});
    }
    while (indent < open.back().indent) open.pop_back();
    // With levels 0 and 4 open, a row at 2 has closed level 4 and doesn't fit level 0.
    if (indent != open.back().indent) Fail(place, "no line above is indented like this one");
    open.back().lines->push_back({std::move(words)});
  }
  return margin;
}

// --- parts

Line* FindPart(std::vector<Line>& lines, std::string_view name) {
  for (Line& line : lines) {
    if (line.words[0].Is(name)) return &line;
    if (Line* found = FindPart(line.nestedLines, name)) return found;
  }
  return nullptr;
}

std::vector<Line> WithInherited(std::vector<Line> lines, const std::vector<Line>& inherited) {
  std::vector<Line> result;
  for (Line& line : lines) {
    // Only such a line brings in the base's content; without one, the new lines replace it
    // entirely.
    if (line.words[0].Is("inherited") && line.words.size() == 1 && line.nestedLines.empty()) {
      result.insert(result.end(), inherited.begin(), inherited.end());
      continue;
    }
    line.nestedLines = WithInherited(std::move(line.nestedLines), inherited);
    result.push_back(std::move(line));
  }
  return result;
}

void CheckParts(const std::vector<Line>& lines, std::set<std::string>& seen) {
  for (const Line& line : lines) {
    const Word& name = line.words[0];
    if (line.isPart() && line.words.size() > 1) Fail(name.place, "the lines of a part stand below its name");
    // `seen` is shared by all levels, so a part's name is unique in the whole outline, not just
    // among its neighbours.
    if (line.isPart() && !seen.insert(name.text).second) Fail(name.place, "there are two parts " + name.text);
    CheckParts(line.nestedLines, seen);
  }
}

// `files`: the chain of "like" that has led here, with this file as the last.
Outline ReadOutline(std::string_view text, std::vector<std::string> files);

Outline ReadBase(const Line& like, std::vector<std::string> files) {
  const Place& place = like.words[0].place;
  if (like.words.size() != 2 || !like.nestedLines.empty()) Fail(place, "expected: like PATH");
  std::string file = like.words[1].text + ".tree", bytes;
  // Two files that are like each other would otherwise recurse without end.
  if (std::ranges::count(files, file)) Fail(place, file + " is like itself");
  if (!Resources::Read(file, bytes)) Fail(place, "there is no " + file);
  files.push_back(file);
  return ReadOutline(bytes, std::move(files));
}

Outline ReadOutline(std::string_view text, std::vector<std::string> files) {
  std::vector<Line> lines = ReadLines(text, files.back());
  std::set<std::string> ownParts, allParts;
  CheckParts(lines, ownParts);

  Outline outline;
  for (Line& line : lines) {
    const Word& first = line.words[0];
    if (first.Is("like")) {
      if (&line != &lines[0]) Fail(first.place, "\"like\" comes first");
      outline = ReadBase(line, files);
    } else if (line.isPart()) {
      // At the margin, a part adds nothing new: it names one that the base or a task further up
      // already contains, and replaces the lines below it.
      Line* part = FindPart(outline.tasks, first.text);
      if (!part) Fail(first.place, "there is no part " + first.text);
      part->nestedLines = WithInherited(std::move(line.nestedLines), part->nestedLines);
    } else {
      (first.Is("var") || first.isVariable() ? outline.variables : outline.tasks).push_back(std::move(line));
    }
  }
  // Lines put into a replaced part can bring in a name that the base uses elsewhere, which shows
  // only after merging. The earlier check finds a part that this file replaces twice, which no
  // longer shows here.
  CheckParts(outline.tasks, allParts);
  return outline;
}

}  // namespace

Outline Outline::Read(std::string_view text) {
  return ReadOutline(text, {""});
}

}  // namespace rt::tree
