#pragma once

#include <span>

class btManifoldPoint;

namespace rt::physics {

class Body;
struct Proxy;

// A contact point of a dynamic body, just before the solver sees it.
struct BodyContact {
  Body* body;
  const Proxy *own, *other;
  btManifoldPoint* point;
  bool first;  // `own` is the first of its pair
};

// Changes the contacts of one body to suit the game where real mechanics wouldn't: nothing is pushed through scenery,
// and bodies with `_Walks` stand on slopes, slide along walls and climb low steps. Takes all touches of that body at
// once.
void AdjustContacts(std::span<const BodyContact> contacts);

}  // namespace rt::physics
