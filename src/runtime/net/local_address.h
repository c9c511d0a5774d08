#pragma once

#include <string>

namespace rt::net {

// This machine's IPv4 address in the local network; empty when it has none.
std::string LocalAddress();

}  // namespace rt::net
