#include "shell/app.h"

#include <algorithm>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "shell/app_data.h"

namespace App {

static rt::PerPeer<Data> s_data;

Data& data() {
  return *s_data;
}

rpg::game::Game* game() {
  return s_data->game.get();
}

rpg::Coop* coop() {
  return s_data->coop.get();
}

rpg::Social* social() {
  return data().social.get();
}

const rpg::GameVersion& gameVersion() {
  return s_data->gameVersion;
}

const rpg::Aliases& aliases() {
  return s_data->aliases;
}

bool isSingle() {
  return s_data->isSingle;
}

bool isCouch() {
  return s_data->isCouch;
}

bool isCoop() {
  return s_data->coop != nullptr;
}

bool isMultiplayer() {
  return isCoop() || isCouch();
}

bool isInMainMenu() {
  return state() == State::MainMenu;
}

bool isTouchMode() {
  return s_data->isTouchMode;
}

bool lockHeroControl() {
  return s_data->lockHeroControl;
}

rpg::OnUIType onUI() {
  return s_data->onUI;
}

State state() {
  return s_data->stateMachine.state();
}

void Notify(std::string textID) {
  if (std::ranges::count(s_data->notices, textID) == 0) s_data->notices.push_back(std::move(textID));
}

void Log(std::string_view text) {
  rt::LogSink::Write(rt::Severity::Info, text);
}

void Warning(std::string_view text) {
  rt::LogSink::Write(rt::Severity::Warning, text);
}

void Error(std::string_view text) {
  rt::LogSink::Write(rt::Severity::Error, text);
}

}  // namespace App
