#include "stage/helpers.h"

#include <chrono>

namespace rpg::Helpers {

float GetAngle(rt::Vec3 dir) {
  float angle = std::acos(std::clamp(dir.x, -1.0f, 1.0f));
  return dir.z > 0 ? angle : 2 * rt::kPi - angle;
}

std::string GenerateTimeID() {
  using namespace std::chrono;
  auto since = floor<seconds>(system_clock::now()) - sys_days(year(2017) / 1 / 1);
  return fmt::format("{:x}", std::uint32_t(since.count()));
}

}  // namespace rpg::Helpers
