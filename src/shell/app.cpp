#include "shell/app.h"

#include <algorithm>

#include "net/net_server.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "shell/app_data.h"

namespace App {

static rt::PerPeer<Data> s;

Data& data() {
  return *s;
}

rpg::game::Game* game() {
  return s->game.get();
}

rpg::Coop* coop() {
  return s->coop.get();
}

rpg::Social* social() {
  return data().social.get();
}

rpg::NetServer& server() {
  return *s->server;
}

const rpg::GameVersion& gameVersion() {
  return s->gameVersion;
}

const rpg::Aliases& aliases() {
  return s->aliases;
}

bool isMaster() {
  return !s->server || s->server->isMaster();
}

bool isSingle() {
  return s->isSingle;
}

bool isCouch() {
  return s->isCouch;
}

bool isCoop() {
  return s->coop != nullptr;
}

bool isMultiplayer() {
  return isCoop() || isCouch();
}

bool isInMainMenu() {
  return state() == State::MainMenu;
}

bool isTouchMode() {
  return s->isTouchMode;
}

bool lockHeroControl() {
  return s->lockHeroControl;
}

rpg::OnUIType onUI() {
  return s->onUI;
}

State state() {
  return s->stateMachine.state();
}

void Notify(std::string textID) {
  if (std::ranges::count(s->notices, textID) == 0) s->notices.push_back(std::move(textID));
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
