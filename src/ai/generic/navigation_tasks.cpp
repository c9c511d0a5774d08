// Tasks that query a navigation agent or the navigation mesh.

#include "ai/generic/operated_object.h"
#include "runtime/nav/nav_agent.h"

using namespace rt::tree;

namespace vald::behaviortree::tasks::engine {

namespace navmeshagent {

// The common answer of the agent tasks when there is no agent: a warning at each update that meets
// this, and a failure.
static Status FailWithoutAgent() {
  rt::LogWarning("NavMeshAgent is null");
  return Status::Failure;
}

class HasPath : public Conditional {
  RT_CLASS(HasPath, Conditional)
 public:
  SharedObject _GameObject;

  void OnStart() override {
    rt::SceneObject& walker = ObjectOrOwn(_GameObject);
    // Looks for the agent only if the walker is another one than at the last start, which spares
    // the search when the task is started often.
    if (m_walker == &walker) return;
    m_walker = &walker;
    m_agent = walker.Get<rt::NavAgent>();
  }
  Status OnUpdate() override { return m_agent ? SuccessIf(m_agent->hasPath()) : FailWithoutAgent(); }

 private:
  // Kept as references and not as bare pointers, because both outlive a single run: a destroyed
  // agent then reads as null and leads to FailWithoutAgent.
  rt::Ref<rt::SceneObject> m_walker;
  rt::Ref<rt::NavAgent> m_agent;
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::navmeshagent::HasPath) {
  RT_EDITOR(_GameObject);
}

// Along the agent's path; without a path, straight to _DestinationPoint.
class GetRemainingDistance : public Calculation {
  RT_CLASS(GetRemainingDistance, Calculation)
 public:
  SharedObject _GameObject;
  SharedVector _DestinationPoint;
  SharedFloat _RemainingDistance;

  // The agent is looked up only here and kept for later updates, so _GameObject has to be set
  // before the task is loaded.
  void OnLoad() override { m_agent = ObjectOrOwn(_GameObject).Get<rt::NavAgent>(); }
  Status OnUpdate() override {
    if (!m_agent) return FailWithoutAgent();
    // Without a path, an agent at (0, 0, 0) with the destination (3, 0, 4) gives 5, whatever
    // stands between them.
    _RemainingDistance = m_agent->hasPath() ? m_agent->remainingDistance()
                                            : rt::Distance(*_DestinationPoint, m_agent->transform().position());
    return Status::Success;
  }

 private:
  rt::Ref<rt::NavAgent> m_agent;
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::navmeshagent::GetRemainingDistance) {
  RT_EDITOR(_GameObject, _DestinationPoint, _RemainingDistance);
}

}  // namespace navmeshagent

namespace navmesh {

class GetAreasAtPoint : public Action_OperatedObject {
  RT_CLASS(GetAreasAtPoint, Action_OperatedObject)
 public:
  SharedInt _StoreAreaMask;

  bool interrupts() const override { return false; }
  Status OnUpdate() override {
    rt::NavHit hit;
    // The test for the object must come first, since its position is used right after. If no
    // ground is found, _StoreAreaMask keeps its former value. All areas are allowed in the search,
    // so that the result tells which one is there instead of ruling some out.
    if (!operatedObject ||
        !rt::Navigation::FindGround(operatedObject->transform().position(), 0.1f, rt::kAllNavAreas, hit))
      return Status::Failure;
    _StoreAreaMask = int(hit.areaMask);
    return Status::Success;
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::navmesh::GetAreasAtPoint) {
  RT_EDITOR(_StoreAreaMask);
}

}  // namespace navmesh
}  // namespace vald::behaviortree::tasks::engine
