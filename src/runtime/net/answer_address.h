#pragma once

#include <enet/enet.h>

namespace rt::net {

// Makes a relay's socket answer each client from the address that he has sent to. Otherwise the system chooses: as soon
// as a host on Wi-Fi plugs in a cable, it answers from the cable's address, and the routers of friends elsewhere refuse
// that. If the address is gone, the system chooses after all.
void AnswerFromAskedAddress(ENetSocket socket);

}  // namespace rt::net
