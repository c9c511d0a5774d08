#pragma once

#include "runtime/tree/variables.h"

namespace vald::behaviortree {

using SharedDouble = rt::tree::Shared<double>;                        // double: times on the game clock
using SharedStringList = rt::tree::Shared<std::vector<std::string>>;  // texts

namespace engine {

enum class BehaviourType { None, NavMeshAgent, Renderer, NavMeshObstacle, Collider };
RT_ENUM(BehaviourType, None, NavMeshAgent, Renderer, NavMeshObstacle, Collider)
using SharedBehaviourType = rt::tree::Shared<BehaviourType>;

namespace Common {
const rt::Type* GetBehaviourType(BehaviourType type);  // the class of such components, or null
}

}  // namespace engine
}  // namespace vald::behaviortree
