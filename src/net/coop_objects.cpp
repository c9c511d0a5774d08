#include "net/coop_objects.h"

#include "game/events/byte_stream_buffer.h"
#include "game/hero/hero.h"
#include "net/coop_player.h"
#include "net/gate.h"
#include "net/net_event.h"
#include "net/net_object_copy.h"
#include "runtime/scene/world.h"

namespace rpg {

namespace {

constexpr int kMaxMasterEffects = 500,
              kMaxGuestEffects = 40;  // effects that the master, or a guest, can have at a time

int MakerCoopID(int id) {
  return id & 3;
}

int RequireOwnID(int id, const CoopPlayer& sender) {
  if (MakerCoopID(id) != sender.coopID) throw std::runtime_error("the effect is not the sender's");
  return id;
}

// False for an effect that lies on its side: a circle on the ground could then hide what is behind it.
bool IsUpright(rt::Quat rotation) {
  return (rotation * rt::kUp).y > 0.9f;
}

// Anti-cheat: whether an effect may get this message. It can be attached only to its creator's own hero, and held only
// close to him.
bool IsAllowed(std::string_view message, const rt::Value& param, const CoopPlayer& sender, const Gate& gate) {
  constexpr float kMaxHandDistance = 1;  // metres
  if (message == "setParent") return param.text() == sender.hero->instanceID();
  if (auto* place = param.GetIf<rt::Vec3>()) return gate.MayShowEffect(sender, *place);
  const auto inHand = param.Shared<game::Transformation>();
  return !inHand || (inHand->position.asVector().Length() < kMaxHandDistance &&
                     IsUpright(inHand->rotation.asQuaternion().Normalized()));
}

}  // namespace

void CoopObjects::OnCreateGameObject(const NetEvent& e, const CoopPlayer& sender, Gate& gate) {
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  std::string path = in.ReadString();
  int id = RequireOwnID(in.ReadInt(), sender);
  rt::Vec3 position = in.ReadPosition().asVector();
  rt::Quat rotation = in.ReadRotation().asQuaternion().Normalized();
  if (sender.coopID != 0 && sender.inPreviousScene) return;
  if (!gate.MayCreateEffect(sender, path, position) || (sender.coopID != 0 && !IsUpright(rotation))) {
    // No error: the guest's hero may have been near that place before this peer had loaded.
    if (gate.hasJustLoaded()) return;
    throw std::runtime_error("a guest can't create this effect, or not at that place");
  }

  // Ends an older effect with the same id: once its id belonged to another, nobody could end it.
  DestroyNetGameObject(id);
  std::erase_if(m_id2NetObject, [](auto& entry) { return !entry.second; });
  auto isSenders = [&](auto& entry) { return MakerCoopID(entry.first) == sender.coopID; };
  if (std::ranges::count_if(m_id2NetObject, isSenders) >= (sender.coopID == 0 ? kMaxMasterEffects : kMaxGuestEffects))
    throw std::runtime_error("too many effects");
  if (INetObjectCopy* copy = INetObjectCopy::Create(path, position, rotation)) m_id2NetObject[id] = copy;
}

void CoopObjects::OnGameObjectMessage(const NetEvent& e, const CoopPlayer& sender, Gate& gate) {
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  auto found = m_id2NetObject.find(RequireOwnID(in.ReadInt(), sender));
  if (found == m_id2NetObject.end() || !found->second) return;
  const std::string message = in.ReadString();
  const rt::Value param = in.ReadObject();
  if (IsAllowed(message, param, sender, gate)) found->second->OnMessage(message, param);
}

void CoopObjects::OnDestroyGameObject(const NetEvent& e, const CoopPlayer& sender, Gate&) {
  DestroyNetGameObject(sender.coopID == 0 ? e.Get<int>() : RequireOwnID(e.Get<int>(), sender));
}

void CoopObjects::DestroyNetGameObject(int id) {
  auto entry = m_id2NetObject.extract(id);
  if (entry && entry.mapped()) rt::Destroy(&entry.mapped()->sceneObject());
}

void CoopObjects::DestroyAllOf(int coopID) {
  for (auto& [id, copy] : std::unordered_map(m_id2NetObject))
    if (MakerCoopID(id) == coopID) DestroyNetGameObject(id);
}

}  // namespace rpg
