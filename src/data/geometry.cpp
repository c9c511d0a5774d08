#include "data/geometry.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::game::Position) {
  type.field("x", &Position::x).field("y", &Position::y).field("z", &Position::z);
}

RT_DESCRIBE(rpg::game::Rotation) {
  type.stored("x", &Rotation::x).stored("y", &Rotation::y).stored("z", &Rotation::z).stored("w", &Rotation::w, 1);
}

RT_DESCRIBE(rpg::game::Transformation) {
  type.stored("p", &Transformation::position).stored("r", &Transformation::rotation);
}

namespace rpg::game {

Rotation Rotation::FromEuler(float eulerX, float eulerY, float eulerZ) {
  auto half = [](double angle) { return std::pair(float(std::sin(angle / 2)), float(std::cos(angle / 2))); };
  auto [sx, cx] = half(eulerX);
  auto [sy, cy] = half(eulerY);
  auto [sz, cz] = half(eulerZ);
  return {sy * sz * cx + cy * cz * sx, cy * sz * sx + sy * cz * cx, cy * sz * cx - sy * cz * sx,
          cy * cz * cx - sy * sz * sx};
}

Transformation::Transformation(const rt::Transform& transform)
    : Transformation(transform.position(), transform.rotation()) {}

bool Transformation::IsSamePosition(const Transformation& other, float delta) const {
  return IsSamePositionXZ(other, delta) && IsSamePositionY(other, delta);
}

bool Transformation::IsSamePositionXZ(const Transformation& other, float delta) const {
  return std::abs(other.position.x - position.x) <= delta && std::abs(other.position.z - position.z) <= delta;
}

bool Transformation::IsSamePositionY(const Transformation& other, float delta) const {
  return std::abs(other.position.y - position.y) <= delta;
}

}  // namespace rpg::game
