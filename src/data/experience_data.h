#pragma once

#include "runtime/core/type.h"

namespace rpg::game {

// The experience that quests and dialogues award, by id.
class ExperienceData : public rt::Record {
  RT_CLASS(ExperienceData, rt::Record)
 public:
  rt::OrderedMap<std::string, int> experience;

  int GetExperience(std::string_view id) const;  // 0 for an unknown id
};

}  // namespace rpg::game
