#pragma once

#include <string>

namespace rt::net {

// By which others in the local network reach this machine; none when it has no such address.
std::string OwnAddress();

}  // namespace rt::net
