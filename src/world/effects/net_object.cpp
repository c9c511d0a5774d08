/*
 * Carries an effect from the peer that creates it to the others. Announce obtains a network id,
 * under which the later messages and the destruction are sent; a copy keeps the id 0 and so sends
 * nothing back. On the receiving side CreateFromNet checks the template and builds the copy, and
 * OnMessage applies what the creator sends.
 */
#include "world/effects/net_object.h"

#include "data/geometry.h"
#include "engine/effects/auto_effect.h"
#include "foundation/log.h"
#include "net/coop.h"
#include "shell/app.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::gameobject::NetObject) {}

rpg::INetObjectCopy* rpg::INetObjectCopy::Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
  return gameobject::NetObject::CreateFromNet(path, position, rotation);
}

namespace rpg::gameobject {

// The path comes from another peer, so this runs before anything is created from it. A path with a
// dot is refused before it is loaded.
static bool IsEffectTemplate(std::string_view path) {
  if (!path.starts_with("Effects/") || path.find('.') != path.npos) return false;
  const auto* root = rt::Resources::Load<rt::SceneObject>(path);
  return root && (root->Get<AutoEffect>() || root->Get<NetObject>());
}

NetObject* NetObject::CreateFromNet(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
  if (!IsEffectTemplate(path)) {
    vald::LOG::ErrorF("NetObject.CreateFromNet: {0} is no effect", path);
    return nullptr;
  }
  rt::SceneObject* copy = vald::engine::ResourceHelper::Create(path, position, rotation);
  return copy ? &Of(*copy) : nullptr;
}

NetObject& NetObject::Of(rt::SceneObject& object) {
  auto* own = object.Get<NetObject>();
  return own ? *own : object.Add<NetObject>();
}

bool NetObject::isCoop() {
  return App::isCoop() && App::coop();
}

void NetObject::Announce(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
  if (isCoop()) m_netID = App::coop()->SendCreateGameObject(path, position, rotation);
}

void NetObject::SendNetMessage(std::string_view message, const rt::Value& param) const {
  if (m_netID != 0 && isCoop()) App::coop()->SendGameObjectMessage(m_netID, message, param);
}

void NetObject::OnDestroy() {
  if (m_netID != 0 && isCoop()) App::coop()->SendDestroyGameObject(m_netID);
}

// The order matters: the local place is read after the change of parent and sent after it, because
// it is relative to the new parent. If this peer doesn't find the parent, only the name goes out.
void NetObject::SetParent(std::string_view loid) {
  bool found = DoSetParent(loid);
  SendNetMessage("setParent", loid);
  if (!found) return;
  SendNetMessage("setLocalT",
                 std::make_shared<game::Transformation>(transform().localPosition(), transform().localRotation()));
}

bool NetObject::DoSetParent(std::string_view loid) {
  GameItemObject* parent = GameItemObject::GetByLOID(loid);
  if (parent) transform().SetParent(&parent->transform());
  return parent != nullptr;
}

void NetObject::OnMessage(std::string_view message, const rt::Value& param) {
  if (message == "setParent") DoSetParent(param.text());
  if (auto place = message == "setLocalT" ? param.Shared<game::Transformation>() : nullptr) {
    transform().SetLocalPosition(place->position.asVector());
    transform().SetLocalRotation(place->rotation.asQuaternion());
  }
}

void NetPositionSmoother::OnMessage(std::string_view message, const rt::Value& param) {
  // Both the name and the type must match; otherwise the last desired position stays.
  if (auto* position = param.GetIf<rt::Vec3>(); position && message == kMessage) m_netDesiredPos = *position;
}

void NetPositionSmoother::Step(rt::Transform& transform, float share) const {
  // With a share of 0.25, a copy at x = 0 that should be at 8 moves to 2, then to 3.5: fast at
  // first, then ever slower.
  transform.SetPosition(rt::Lerp(transform.position(), m_netDesiredPos, share));
}

}  // namespace rpg::gameobject
