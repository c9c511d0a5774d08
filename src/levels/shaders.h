#pragma once

namespace rpg {

// What all of the game's shaders share. To be written: only what the start-up calls is here.
class Shaders {
 public:
  static void Init() {}
};

}  // namespace rpg
