#pragma once

#include <unordered_map>

#include "runtime/core/object.h"

namespace rpg {

class INetObjectCopy;
class Gate;
struct CoopPlayer;
struct NetEvent;

// This peer's copies of the effects that other players have created, by net id. The lowest two bits of an id are its
// creator's co-op index, the others count that player's effects in this location. Only the creator may send events
// about an effect; the master may also destroy it.
class CoopObjects {
 public:
  int GenerateGameObjectID(int coopID) { return coopID | (++m_lastGameObjectID << 2); }

  // These throw if the sender has no right to send the event.
  void OnCreateGameObject(const NetEvent& e, const CoopPlayer& sender, Gate& gate);
  void OnGameObjectMessage(const NetEvent& e, const CoopPlayer& sender, Gate& gate);
  void OnDestroyGameObject(const NetEvent& e, const CoopPlayer& sender, Gate&);

  void DestroyNetGameObject(int id);
  void DestroyAllOf(int coopID);
  void Forget(int id) { m_id2NetObject.erase(id); }
  void Clear() { *this = {}; }

 private:
  std::unordered_map<int, rt::Ref<INetObjectCopy>> m_id2NetObject;
  int m_lastGameObjectID = 0;
};

}  // namespace rpg
