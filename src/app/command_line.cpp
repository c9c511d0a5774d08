#include "app/command_line.h"

#include <charconv>

#include "game/game.h"
#include "game/hero/hero.h"
#include "game/hero/new_heroes.h"
#include "input/game_input.h"
#include "runtime/core/log.h"
#include "runtime/net/transport.h"
#include "shell/app.h"
#include "shell/game_starts.h"

namespace rpg {

const char* const CommandLine::kUsage = R"(./play [options]
  --server HOST[:PORT]
                    the lobby's LAN mode finds the games of that machine, not of this one
  --relay [PORT]    runs no game, but a relay for the games of others, until Ctrl+C
  --headless        no screen and no sound; frames of 1/60 s, as fast as they come
  --frames N        ends after so many frames
  --picture FILE    runs headless, and writes the last frame into a PNG file; needs --frames
  --seed N          the same chance as in every other run with this number
  --platform NAME   desktop or android: whose settings and controls the game takes
  --data FOLDER     for saves, settings and the log; without it, a headless or seeded run keeps none
  --start KIND      single, couch or survival: begins a game without the menus
  --slot N          with this slot, counted from 0, in place of the first free one
  --location ID     in this location
  --trace-events    logs who gets which event, and in which frame and step
  --trace-presses   logs what each press and click did, by which rule, or why it was ignored
  --trace-trees X   logs which tasks run in the trees of all objects with X in their name; '*' for all)";

constexpr std::string_view kStartModes[] = {"single", "couch", "survival"};

static bool ReadCount(std::string_view text, std::optional<int>& count) {
  auto [end, error] = std::from_chars(text.begin(), text.end(), count.emplace());
  return error == std::errc() && end == text.end() && *count >= 0;
}

std::optional<CommandLine> CommandLine::Parse(std::span<const char* const> words) {
  CommandLine line;
  for (std::size_t i = 0; i < words.size(); ++i) {
    std::string_view word = words[i];
    auto value = [&] { return ++i < words.size() ? words[i] : ""; };
    bool understood = true;
    if (word == "--help") line.help = true;
    else if (word == "--headless") line.headless = true;
    else if (word == "--trace-events") line.traceEvents = true;
    else if (word == "--trace-presses") line.tracePresses = true;
    else if (word == "--trace-trees") understood = !line.traceTrees.assign(value()).empty();
    else if (word == "--frames") understood = ReadCount(value(), line.frames);
    else if (word == "--seed") understood = ReadCount(value(), line.seed);
    else if (word == "--picture") understood = !line.picture.assign(value()).empty();
    else if (word == "--platform") understood = !line.platform.assign(value()).empty();
    else if (word == "--data") understood = !line.data.assign(value()).empty();
    else if (word == "--start") understood = std::ranges::count(kStartModes, line.start = value()) > 0;
    else if (word == "--slot") understood = ReadCount(value(), line.slot);
    else if (word == "--location") understood = !line.location.assign(value()).empty();
    else if (word == "--server") understood = rt::net::Address::Parse(line.server.assign(value())).has_value();
    else if (word == "--relay") {
      line.relay = true;
      if (i + 1 < words.size() && words[i + 1][0] != '-')
        understood = ReadCount(value(), line.relayPort) && line.relayPort <= 65535;
    } else understood = false;
    if (understood) continue;
    rt::LogError("{} is not understood; --help says what is", word);
    return {};
  }
  if (line.start.empty() && (line.slot || !line.location.empty())) line.start = "single";
  if (line.picture.empty()) return line;
  line.headless = true;
  if (line.frames) return line;
  rt::LogError("--picture needs --frames");
  return {};
}

void CommandLine::StartGame() const {
  int index = slot.value_or(-1);
  if (start == "single") {
    App::StartSingle(index, {}, {}, location);
    const auto hero = App::game()->firstHero();
    const bool pastTheDitch = !location.empty() && location != game::GameLevels::tutorialLocationID;
    if (pastTheDitch) App::game()->gameVariables()->OpenLevel(location);  // so that the world map offers it again
    // gives him what a new hero finds in the tutorial, which this start skips
    if (pastTheDitch && !hero->weapon()) GameHelpers::GiveStartItemsToHero(*hero, false);
  }
  if (start == "survival") App::StartSurvival(location.empty() ? "level_survival_graveyard" : location);
  if (start != "couch") return;
  // The slot's hero plays with the keyboard. The hero of the next slot, or a new one, plays with the gamepad.
  App::CouchPlayer first{index, GameInput::counchPlayerKNMInput()};
  App::CouchPlayer second{slot ? index + 1 : -1, GameInput::counchPlayerInputs().front()};
  App::StartCouch(index, {first, second}, {}, location);
}

}  // namespace rpg
