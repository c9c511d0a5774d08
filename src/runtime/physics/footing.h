#pragma once

#include <span>

class btManifoldPoint;

namespace rt::physics {

class Body;
struct Proxy;

// A point at which a moving body meets something, just before the solver sees it.
struct Touch {
  Body* body;
  const Proxy *own, *other;
  btManifoldPoint* point;
  bool first;  // `own` is the first of its pair
};

// What a game wants from contacts and mechanics don't give: nothing is pressed through scenery, and walkers walk. For
// all touches of one body.
void SetFooting(std::span<const Touch> touches);

}  // namespace rt::physics
