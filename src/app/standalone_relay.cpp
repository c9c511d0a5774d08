#include "app/standalone_relay.h"

#include <csignal>
#include <cstdio>

#include "runtime/core/log.h"
#include "runtime/net/sockets.h"
#include "shell/build_settings.h"

namespace rpg {

bool RunStandaloneRelay(std::optional<int> port) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);  // flushes after each line, for those who follow the log in a file
  sigset_t ends;
  sigemptyset(&ends);
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&ends, signal);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);  // before the relay's thread starts, so that it inherits the mask

  std::optional<rt::net::Address> address = rt::net::Address::Parse(BuildSettings::Get("ownRelay"));
  if (!address) {
    rt::LogError("relay: ownRelay of the settings is no address");
    return false;
  }
  if (port) address->port = std::uint16_t(*port);
  auto relay = rt::net::Sockets().StartRelay(*address, {BuildSettings::Get("relayApplicationID")});
  if (!relay) {
    rt::LogError("relay: can't listen on {}:{}; does another one run there?", address->host, address->port);
    return false;
  }
  rt::LogInfo("relay: listens on {}:{} (UDP)", address->host, relay->port());
  int signal = 0;
  sigwait(&ends, &signal);
  relay.reset();
  rt::LogInfo("relay: has ended");
  return true;
}

}  // namespace rpg
