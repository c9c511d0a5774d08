#include "runtime/input/input_mapping.h"

#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/scene/world.h"

namespace rt {

static PerPeer<InputMapping> s_mapping;

InputMapping& InputMapping::current() {
  return *s_mapping;
}

void InputMapping::Start(InputConfig config) {
  if (std::exchange(m_started, true)) return;
  m_config = std::move(config);
  for (const MapRecord& record : m_config.maps)
    CatchAndLog("a default controller map",
                [&] { m_defaultMaps.push_back(ControllerMap::FromRecord(record, m_config)); });

  Devices& devices = Devices::current();
  for (const PlayerConfig& wanted : m_config.players) {
    InputPlayer& player =
        m_players.emplace_back(int(m_players.size()), wanted.name, m_config.actions.size(), m_defaultMaps);
    player.layoutRules = wanted.layoutRules;
    if (wanted.keyboard) player.Add(devices.keyboard);
    if (wanted.mouse) player.Add(devices.mouse);
  }
  devices.gamepads.onDisconnecting.Add(this, [this](Controller& pad) {
    for (InputPlayer& player : m_players) player.Remove(pad);
  });
  World::current().RegisterStep(World::Stage::Devices, [this] { Advance(); });
}

InputPlayer* InputMapping::FindPlayer(std::string_view name) {
  auto found = std::ranges::find(m_players, name, &InputPlayer::name);
  return found != m_players.end() ? &*found : nullptr;
}

void InputMapping::Advance() {
  const float seconds = Clock::current().unscaledDelta;
  mapper.Advance(seconds);
  for (InputPlayer& player : m_players) player.Advance(seconds);
  if (uiModule && uiModule->isRunning()) uiModule->FeedFocus();
}

}  // namespace rt
