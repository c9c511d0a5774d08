#include "data/experience_data.h"

RT_DESCRIBE(rpg::game::ExperienceData) {
  type.stored("experience", &ExperienceData::experience);
}

namespace rpg::game {

int ExperienceData::GetExperience(std::string_view id) const {
  const int* amount = experience.Get(id);
  return amount ? *amount : 0;
}

}  // namespace rpg::game
