#include "ai/generic/variables.h"

#include "runtime/nav/nav_agent.h"
#include "runtime/nav/nav_obstacle.h"
#include "runtime/physics/collider.h"
#include "runtime/render/renderer.h"

namespace vald::behaviortree::engine {

static const rt::tree::RegisteredKind<SharedDouble> s_double("double");
static const rt::tree::RegisteredKind<SharedStringList> s_texts("texts");
static const rt::tree::RegisteredKind<SharedBehaviourType> s_behaviourType("BehaviourType");

const rt::Type* Common::GetBehaviourType(BehaviourType type) {
  static const rt::Type* const BEHAVIOUR_TYPES[] = {nullptr, &rt::TypeOf<rt::NavAgent>(), &rt::TypeOf<rt::Renderer>(),
                                                    &rt::TypeOf<rt::NavObstacle>(), &rt::TypeOf<rt::Collider>()};
  return std::size_t(type) < std::size(BEHAVIOUR_TYPES) ? BEHAVIOUR_TYPES[std::size_t(type)] : nullptr;
}

}  // namespace vald::behaviortree::engine
