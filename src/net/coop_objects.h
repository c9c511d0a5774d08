#pragma once

#include <unordered_map>

#include "runtime/core/object.h"

namespace rpg {

class INetObjectCopy;
class Gate;
struct CoopPlayer;
struct NetEvent;

// This peer's copies of the effects that others have made, by their net id: the maker's co-op index in the low two
// bits, and its count of them in this location above. Only the maker speaks of an effect; the master may also end it.
class CoopObjects {
 public:
  int GenerateGameObjectID(int coopID) { return coopID | (++m_lastGameObjectID << 2); }

  // These throw for what the sender may not say.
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
