#pragma once

#include "engine/resource_helper.h"
#include "net/net_object_copy.h"

namespace rpg::gameobject {

// An effect that every peer sees and one peer runs. Only its creator calls the effect's Init, so only there does it
// hurt; the others get a copy of the template, which follows the creator's messages and ends when the original does.
//
//   if (auto* shot = NetObject::Create<Fireball>("Effects/fireball", position, rotation)) shot->Init(loid(), ...);
//
// Other peers accept only templates below "Effects/" with an AutoEffect or a NetObject on their root.
class NetObject : public rt::Component, public INetObjectCopy {
  RT_CLASS(NetObject, rt::Component)
 public:
  // T is any component of the template's root, or rt::SceneObject. A template without a NetObject gets a plain one.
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

  void SetParent(std::string_view loid);  // on every peer; it keeps its place in the world

  // On a copy. An override calls the one of its base, and passes over names and values that it doesn't know.
  void OnMessage(std::string_view message, const rt::Value& param) override;
  rt::SceneObject& sceneObject() const final { return object(); }
  void OnDestroy() override;

 protected:
  void SendNetMessage(std::string_view message, const rt::Value& param = {}) const;

 private:
  static NetObject& Of(rt::SceneObject& object);
  void Announce(std::string_view path, rt::Vec3 position, rt::Quat rotation);
  bool DoSetParent(std::string_view loid);  // false: nothing has that loid

  int m_netID = 0;  // stays 0 on a copy, and outside online play
};

// How a copy follows an effect that roams: towards the last "pos" that it has heard of.
class NetGlide {
 public:
  static constexpr char kMessage[] = "pos";

  void StayAt(rt::Vec3 position) { m_netDesiredPos = position; }
  void OnMessage(std::string_view message, const rt::Value& param);
  void Step(rt::Transform& transform, float share) const;  // of the way that is left

 private:
  rt::Vec3 m_netDesiredPos;
};

}  // namespace rpg::gameobject
