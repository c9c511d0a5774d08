#pragma once

#include "world/interaction/hio_carried_item.h"

namespace rpg::ev {
struct M2A_Exploded;
struct M2M_Explode;
}  // namespace rpg::ev

namespace rpg::gameobject {

// A carried item that explodes. The master deals the damage; every peer shows the explosion once.
class HIO_Bomb : public HIO_CarriedItem {
  RT_CLASS(HIO_Bomb, HIO_CarriedItem)
 public:
  rt::Actions _ExplosionActions;
  rt::Ref<rt::SceneObject> _Fuse;  // active while the fuse burns

  void OnExplode(std::string_view dropperID);
  void OnUpdate() override;

 protected:
  void OnGameEvent(const game::IEvent& e) override;
  void OnNewState(State newState) override { EnableObstacle(newState == State::Laying); }

 private:
  void OnExplodeRequest(const ev::M2M_Explode& e);
  void OnExploded(const ev::M2A_Exploded& e);

  bool m_exploded = false;
};

// A powder keg. Its behaviour decides when it explodes.
class HIO_Explosion : public HIO_Bomb {
  RT_CLASS(HIO_Explosion, HIO_Bomb)
};

}  // namespace rpg::gameobject
