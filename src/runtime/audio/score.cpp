#include "runtime/audio/score.h"

#include <fmt/format.h>

#include <charconv>
#include <map>
#include <span>
#include <sstream>
#include <stdexcept>

namespace rt {

namespace {

using Words = std::span<const std::string>;

template <class... Args>
[[noreturn]] void Fail(fmt::format_string<Args...> format, Args&&... args) {
  throw std::runtime_error(fmt::format(format, std::forward<Args>(args)...));
}

template <class Number>
Number NumberOf(std::string_view word, Number min, Number max) {
  Number number{};
  auto [end, error] = std::from_chars(word.data() + word.starts_with('+'), word.data() + word.size(), number);
  if (error != std::errc() || end != word.data() + word.size() || !(number >= min && number <= max))
    Fail("expected a number from {} to {}, not {:?}", min, max, word);
  return number;
}

// --- notes and chords. A key counts semitones; c4 is 60.

// Removes a letter like "f#" or "Bb" from the front of a word, and returns its semitones above C.
int TakeLetter(std::string_view& word, std::string_view letters) {
  std::size_t place = word.empty() || word[0] == ' ' ? letters.npos : letters.find(word[0]);
  if (place == letters.npos) Fail("{:?} begins with no note", word);
  word.remove_prefix(1);
  int accidental = word.starts_with('#') - word.starts_with('b');
  if (accidental) word.remove_prefix(1);
  return int(place) + accidental;
}

int KeyOf(std::string_view word) {
  int letter = TakeLetter(word, "c d ef g a b");
  return letter + 12 * (NumberOf(word, 0, 8) + 1);
}

int LowestKeyFrom(int floor, int letter) {
  return floor + ((letter - floor) % 12 + 12) % 12;
}

struct Chord {
  int root, bass;
  std::vector<int> intervals;  // the fifth is the third of them

  explicit Chord(std::string_view word) {
    static const std::map<std::string_view, std::vector<int>> kChordIntervals{
        {"", {0, 4, 7}},         {"m", {0, 3, 7}},    {"7", {0, 4, 7, 10}}, {"m7", {0, 3, 7, 10}},
        {"maj7", {0, 4, 7, 11}}, {"sus2", {0, 2, 7}}, {"sus4", {0, 5, 7}},  {"dim", {0, 3, 6}}};
    constexpr std::string_view kLetters = "C D EF G A B";
    root = bass = TakeLetter(word, kLetters);
    std::string_view kind = word.substr(0, word.find('/'));
    if (!kChordIntervals.contains(kind)) Fail("no chord is of the kind {:?}", kind);
    intervals = kChordIntervals.at(kind);
    if (kind == word) return;
    word.remove_prefix(kind.size() + 1);
    bass = TakeLetter(word, kLetters);
    if (!word.empty()) Fail("{:?} follows a chord's bass", word);
  }

  int NthKey(int number, int floor) const {
    std::vector<int> keys;
    for (int interval : intervals) keys.push_back(LowestKeyFrom(floor, root + interval));
    std::ranges::sort(keys);
    return keys[std::size_t(number - 1) % keys.size()] + 12 * ((number - 1) / int(keys.size()));
  }
};

// --- the text

class ScoreReader {
 public:
  Score score;

  void ReadLine(Words words) {
    const std::string& first = words[0];
    if (words.size() > 2 && words[1] == "=") m_phrases[first] = BarsOf(words.subspan(2));
    else if (first == "chords:") ReadChords(BarsOf(words.subspan(1)));
    else if (first.ends_with(':')) ReadNotes(first.substr(0, first.size() - 1), BarsOf(words.subspan(1)));
    else if (first == "voice" && (words.size() == 5 || words.size() == 6)) ReadVoice(words);
    else if (first == "part" && (words.size() == 2 || words.size() == 3)) BeginPart(words);
    else if (first == "rest" && words.size() == 2) score.length += NumberOf(words[1], 0.0f, 300.0f);
    else if (first == "room" && words.size() == 2) score.room = NumberOf(words[1], 0.0f, 1.0f);
    else if (m_part.bars > 0) Fail("expected a part, a phrase or a voice's line");
    else if (first == "tempo" && words.size() == 2) m_secondsPerBeat = 60 / NumberOf(words[1], 20.0f, 400.0f);
    else if (first == "beats" && words.size() == 2) m_beatsPerBar = NumberOf<std::size_t>(words[1], 1, 16);
    else Fail("{:?} with {} more words is no command of a score", first, words.size() - 1);
  }

 private:
  struct Voice {
    Instrument* instrument;
    float volume, place;
    int floor;
  };
  struct Bar {
    std::vector<std::string> steps;
    int shift = 0;  // semitones
  };
  using Bars = std::vector<Bar>;
  struct Step {
    std::string_view word;
    int shift;
    double from, to;  // bars into the part
  };
  struct Part {
    float start = 0, volume = 1;
    std::size_t bars = 0;
    std::map<double, Chord> chords;  // by their start, in bars
  };

  float Seconds(double bars) const { return float(bars * double(m_beatsPerBar) * m_secondsPerBeat); }

  void ReadVoice(Words words) {
    auto* instrument = Resources::Load<Instrument>("Music/Instruments/" + words[2]);
    if (!instrument) Fail("there is no instrument {:?}", words[2]);
    m_voices[words[1]] = {instrument, NumberOf(words[3], 0.0f, 4.0f), NumberOf(words[4], -1.0f, 1.0f),
                          KeyOf(words.size() == 6 ? words[5] : "c4")};
  }

  void BeginPart(Words words) {
    m_part = {};
    m_part.start = score.length;
    if (words.size() == 3) m_part.volume = NumberOf(words[2], 0.0f, 2.0f);
  }

  Bars BarsOf(Words words) const {
    Bars bars;
    for (;;) {
      Words bar(words.begin(), std::ranges::find(words, "|"));
      if (bar.empty()) Fail("a bar is empty");
      if (auto phrase = m_phrases.find(bar[0]); phrase != m_phrases.end() && bar.size() <= 2) {
        int shift = bar.size() == 2 ? NumberOf(bar[1], -48, 48) : 0;
        for (const Bar& quoted : phrase->second) bars.push_back({quoted.steps, quoted.shift + shift});
      } else if (bar.size() % m_beatsPerBar && m_beatsPerBar % bar.size()) {
        Fail("bar {} has {} steps for {} beats", bars.size() + 1, bar.size(), m_beatsPerBar);
      } else {
        bars.push_back({{bar.begin(), bar.end()}});
      }
      if (bar.size() == words.size()) return bars;
      words = words.subspan(bar.size() + 1);
    }
  }

  // The steps of all bars, which are repeated until the part is full. Each "-" prolongs the step before it; rests are
  // left out.
  std::vector<Step> StepsOf(const Bars& bars) const {
    if (m_part.bars == 0) Fail("a part's chords come first");
    if (m_part.bars % bars.size()) Fail("{} bars don't fill a part of {}", bars.size(), m_part.bars);
    std::vector<Step> steps;
    for (std::size_t b = 0; b < m_part.bars; ++b) {
      const Bar& bar = bars[b % bars.size()];
      auto at = [&](std::size_t step) { return double(b) + double(step) / double(bar.steps.size()); };
      for (std::size_t s = 0; s < bar.steps.size(); ++s) {
        if (bar.steps[s] != "-") steps.push_back({bar.steps[s], bar.shift, at(s), at(s + 1)});
        else if (steps.empty()) Fail("there is nothing to hold");
        else steps.back().to = at(s + 1);
      }
    }
    std::erase_if(steps, [](const Step& step) { return step.word == "."; });
    return steps;
  }

  void ReadChords(const Bars& bars) {
    if (m_part.bars > 0) Fail("the part has its chords already");
    m_part.bars = bars.size();
    score.length += Seconds(double(bars.size()));
    for (const Step& step : StepsOf(bars)) {
      Chord& chord = m_part.chords.emplace(step.from, Chord(step.word)).first->second;
      chord.root += step.shift;
      chord.bass += step.shift;
    }
    if (!m_part.chords.contains(0)) Fail("a part begins with a chord");
  }

  static int KeyInChord(const Chord& chord, std::string_view word, int floor) {
    int bass = LowestKeyFrom(floor, chord.bass);
    if (word == "x" || word == "o") return floor;
    if (word == "R") return bass;
    if (word == "O") return bass + 12;
    if (word == "F") return LowestKeyFrom(bass + 1, chord.root + chord.intervals[2]);
    if (word.size() == 1 && word[0] >= '1' && word[0] <= '9') return chord.NthKey(word[0] - '0', floor);
    return KeyOf(word);
  }

  // Accents, as a musician would play: the first beat of a bar is loudest, then the other beats, and no two notes are
  // quite equal.
  float AccentOf(const Step& step) const {
    double beat = step.from * double(m_beatsPerBar);
    float beatAccent = step.from == std::floor(step.from)         ? 1
                       : std::abs(beat - std::round(beat)) < 0.01 ? 0.88f
                                                                  : 0.76f;
    return beatAccent * (1 + 0.07f * std::sin(float(score.notes.size()) * 2.4f));
  }

  // Adds one note; or several, if the chord changes it while it is held.
  void AddNotes(const Voice& voice, const Step& step, std::string_view word) {
    float volume = voice.volume * m_part.volume * AccentOf(step) * (word == "o" ? 0.5f : 1);
    auto chord = std::prev(m_part.chords.upper_bound(step.from)), end = m_part.chords.lower_bound(step.to);
    for (double from = step.from, to; chord != end; from = to) {
      int key = KeyInChord(chord->second, word, voice.floor);
      while (chord != end && KeyInChord(chord->second, word, voice.floor) == key) ++chord;
      to = chord == end ? step.to : chord->first;
      float pitch = 440 * std::exp2(float(key + step.shift - 69) / 12);
      if (pitch * voice.instrument->highestRatio() >= Score::kSampleRate / 2)
        Fail("{} is too high for its instrument", word);
      score.notes.push_back(
          {voice.instrument, m_part.start + Seconds(from), Seconds(to - from), pitch, volume, voice.place});
    }
  }

  void ReadNotes(const std::string& name, const Bars& bars) {
    if (!m_voices.contains(name)) Fail("there is no voice {:?}", name);
    for (const Step& step : StepsOf(bars)) {
      for (std::size_t from = 0, to = 0; to != step.word.npos; from = to + 1) {
        to = step.word.find('+', from);
        AddNotes(m_voices.at(name), step, step.word.substr(from, to - from));
      }
    }
  }

  float m_secondsPerBeat = 0.5f;  // seconds
  std::size_t m_beatsPerBar = 4;
  std::map<std::string, Voice> m_voices;
  std::map<std::string, Bars> m_phrases;
  Part m_part;
};

}  // namespace

Score Score::Read(std::string_view text) {
  ScoreReader reader;
  std::istringstream lines{std::string(text)};
  int number = 1;
  for (std::string line; std::getline(lines, line); ++number) {
    std::istringstream stream(line);
    std::vector<std::string> words;
    for (std::string word; stream >> word && word[0] != '#';) words.push_back(word);
    try {
      if (!words.empty()) reader.ReadLine(words);
    } catch (const std::runtime_error& mistake) {
      Fail("line {}: {}", number, mistake.what());
    }
  }
  if (reader.score.notes.empty()) Fail("the score has no notes");
  std::ranges::stable_sort(reader.score.notes, {}, &Note::start);
  return std::move(reader.score);
}

}  // namespace rt
