#pragma once

#include "levels/level_base.h"

namespace rpg {

// A location that is built by hand. To be written: it has nothing to build yet.
class Level : public LevelBase {
  RT_CLASS(Level, LevelBase)
 public:
  bool ready() const override { return true; }
};

}  // namespace rpg
