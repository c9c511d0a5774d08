#pragma once

#include "runtime/tree/variables.h"

namespace vald::behaviortree {

using SharedDouble = rt::tree::Shared<double>;  // "double" in tree files; for times on the game clock
using SharedStringList = rt::tree::Shared<std::vector<std::string>>;  // "texts" in tree files

namespace engine {

enum class BehaviourType { None, NavMeshAgent, Renderer, NavMeshObstacle, Collider };
RT_ENUM(BehaviourType, None, NavMeshAgent, Renderer, NavMeshObstacle, Collider)
using SharedBehaviourType = rt::tree::Shared<BehaviourType>;

namespace Common {
const rt::Type* GetBehaviourType(BehaviourType type);  // the class of such components, or null
}

}  // namespace engine
}  // namespace vald::behaviortree
