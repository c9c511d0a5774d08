#pragma once

#include "characters/hero/parts/hero_part.h"
#include "runtime/physics/rigid_body.h"

namespace rpg::ev {
struct M2A_DroppedFromHand;
struct M2A_TakenToHand;
struct M2M_Explode;
struct M2P_Freed;
struct M2P_InHand;
}  // namespace rpg::ev

namespace rpg::gameobject {

class InHandItem;

// The one thing that a hero carries: an object of the location, or the model of a trap that it is going to place. On
// every peer the hero picks it up when the master says so, but lets go of it at once.
class HeroHands : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();
  void Update();

  bool isCarrying() const { return m_carried || m_model; }
  // Throws or places what the hero carries; a trap that has no room goes back into the backpack.
  void DropCarriedItem();
  // Like DropCarriedItem, but never places a trap: the game model returns it when the hero leaves or resurrects.
  void GiveBackHeldItem();

  void Taken();  // the hero itself is picked up by another one

  void OnTakenToHand(const ev::M2A_TakenToHand& e);
  void OnDroppedFromHand(const ev::M2A_DroppedFromHand& e);
  void OnExplode(const ev::M2M_Explode& e);
  void OnInHand(const ev::M2P_InHand&) { Taken(); }
  void OnFreed(const ev::M2P_Freed&) { m_hero.Idle(); }

 private:
  struct TakenParams {
    rt::Freeze constraints{};
  };

  bool Take(const std::string& id);
  bool TakeObject(GameItemObject& gio);
  bool TakeModel(const std::string& itemID);
  void Hold(rt::Transform& thing, rt::Vec3 shift, std::string id);
  bool Place(const InHandItem& model);
  void Throw(GameItemObject& gio);
  void Release();  // empties the hands, and tells the master
  void Empty();

  void Taken_Enter(TakenParams& p);
  void Taken_Leave(TakenParams& p);
  void SetBodyPassive(bool passive);

  rt::Ref<GameItemObject> m_carried;
  rt::Ref<InHandItem> m_model;
  std::string m_heldID;  // the id that the master uses: a loid, or a trap's item id
};

}  // namespace rpg::gameobject
