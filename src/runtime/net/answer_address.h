#pragma once

#include <enet/enet.h>

namespace rt::net {

// Makes a relay's socket answer each client from the address that he has sent to. Otherwise the system chooses: as soon
// as a host on Wi-Fi plugs in a cable, it answers from the cable's address, and the routers of friends elsewhere refuse
// that. When nothing comes from a client, the system chooses after all: the asked address may be out of service.
void AnswerFromAskedAddress(ENetSocket socket);

}  // namespace rt::net
