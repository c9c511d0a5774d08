#pragma once

#include "runtime/nav/nav_agent.h"

namespace rt {
class AudioSource;
class RigidBody;
}  // namespace rt

namespace rpg {

// Plays the scene "courtyard", in which all parts of the runtime can be seen at work together: a crate falls, the
// hero finds his way to it and knocks it away. Sits on the hero, beside his agent and his animator.
class Courtyard : public rt::Component {
  RT_CLASS(Courtyard, rt::Component)
 public:
  rt::Ref<rt::RigidBody> _Crate;
  std::vector<rt::Vec3> _Spots;  // where it lands, in turn
  std::vector<rt::Ref<rt::NavAgent>> _Strollers;
  std::vector<rt::Vec3> _Haunts;  // where they go
  rt::Ref<rt::SceneObject> _Sparks;
  rt::Ref<rt::AudioSource> _Blow;

  int blows() const { return m_blows; }
  const rt::NavMesh& ground() const { return m_ground; }

  void OnStart() override;
  void Animation_Damage();

 private:
  rt::Routine Play();
  void Bake();
  void Stroll();

  rt::NavMesh m_ground;
  int m_blows = 0;
};

}  // namespace rpg
