#pragma once

#include "engine/resource_helper.h"
#include "net/net_object_copy.h"

namespace rpg::gameobject {

// An effect that one peer runs and every peer sees. Only the creator calls the effect's Init, so only the creator's
// copy does damage. The other peers get a copy of the template, which follows the creator's messages and is destroyed
// with the original.
//
//   if (auto* shot = NetObject::Create<Fireball>("Effects/fireball", position, rotation)) shot->Init(loid(), ...);
//
// Other peers accept only templates below "Effects/" with an AutoEffect or a NetObject on their root.
class NetObject : public rt::Component, public INetObjectCopy {
  RT_CLASS(NetObject, rt::Component)
 public:
  // T is any component of the template's root, or rt::SceneObject. A template without a NetObject gets one added.
  template <class T>
  static T* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
    T* created = vald::engine::ResourceHelper::Create<T>(path, position, rotation);
    if (!created) return nullptr;
    if constexpr (std::is_same_v<T, rt::SceneObject>) Of(*created).Announce(path, position, rotation);
    else Of(created->object()).Announce(path, position, rotation);
    return created;
  }
  static NetObject* CreateFromNet(std::string_view path, rt::Vec3 position, rt::Quat rotation);

  static bool isCoop();

  void SetParent(std::string_view loid);  // on every peer; the effect keeps its position in the world

  // Called on a copy. An override calls its base's OnMessage, and ignores names and values that it doesn't know.
  void OnMessage(std::string_view message, const rt::Value& param) override;
  rt::SceneObject& sceneObject() const final { return object(); }
  void OnDestroy() override;

 protected:
  void SendNetMessage(std::string_view message, const rt::Value& param = {}) const;

 private:
  static NetObject& Of(rt::SceneObject& object);
  void Announce(std::string_view path, rt::Vec3 position, rt::Quat rotation);
  bool DoSetParent(std::string_view loid);  // false: no object has this loid

  int m_netID = 0;  // 0 on a copy, and outside online play
};

// Moves the copy of a roaming effect towards the last position that the creator has sent.
class NetPositionSmoother {
 public:
  static constexpr char kMessage[] = "pos";

  void StayAt(rt::Vec3 position) { m_netDesiredPos = position; }
  void OnMessage(std::string_view message, const rt::Value& param);
  void Step(rt::Transform& transform, float share) const;  // `share`: the fraction of the remaining distance, 0 to 1

 private:
  rt::Vec3 m_netDesiredPos;
};

}  // namespace rpg::gameobject
