#include "runtime/physics/joint.h"

#include "runtime/physics/body.h"
#include "runtime/physics/simulation.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::Joint) {
  RT_EDITOR(_ConnectedBody, _EnableCollision);
}
RT_DESCRIBE(rt::FixedJoint) {}
RT_DESCRIBE(rt::SpringJoint) {
  RT_EDITOR(_Spring, _Damper);
}

namespace rt {

void Joint::OnEnable() {
  physics::Simulation::current().joints.push_back(this);
}

void Joint::OnDisable() {
  std::erase(physics::Simulation::current().joints, this);
  m_anchor.reset();
  for (RigidBody* tied : {Get<RigidBody>(), _ConnectedBody.get()})
    if (physics::Body* body = physics::Body::Of(tied)) body->Wake();
}

}  // namespace rt
