#pragma once

#include <unordered_map>

#include "runtime/anim/name_hash.h"
#include "runtime/net/view_table.h"

namespace rt {
class Animator;
}

namespace rpg {

class Coop;
class ICoopObject;
class NetServer;
struct NetEvent;
namespace game {
class IEvent;
}

// Adds network views to a location's objects, and replicates the states of their animators. The master assigns the view
// ids, and sends them by loid. A guest's object gets its view once both the object and its id are there.
class CoopViews : public rt::Object, public std::enable_shared_from_this<CoopViews> {
 public:
  CoopViews(Coop& coop, NetServer& server);
  void Destroy();
  void InitEvents();  // on a guest
  void Clear();
  void Update();  // sends new view ids, and the poses of what has moved

  ICoopObject* Find(std::string_view loid) const;  // null if no such object is in the scene
  void InitGameItemObject(ICoopObject& gio);
  void DeinitGameItemObject(ICoopObject& gio);
  bool AddNetView_Transform(std::string_view id, rt::SceneObject& go);
  void TransferOwnership(std::string_view loid, int playerID);
  // On the master, for a hero whose player has gone. His figure may outlast that: while a level loads, it stays until
  // the end. A player who reconnects brings the same loid, and the others must not take the old id for the new
  // figure's.
  void ForgetID(std::string_view loid);
  void Activate(std::string_view loid);

  void SendAllViewIDs(int playerID);      // on the master
  void SendAnimatorStates(int playerID);  // sends a joiner the states of this peer's own animators
  void WriteBackPositions();              // on a guest: copies the objects' positions into the model
  void OnAnimatorState(const NetEvent& e);

 private:
  using ViewIDs = rt::OrderedMap<std::string, int>;  // by loid
  struct Mirror {
    rt::Ref<rt::Animator> animator;
    int playerID = 0;  // the only player who may send its states: a hero's own, else the master
  };
  struct ReceivedState {
    rt::NameHash hash = 0;
    int senderID = 0;
  };

  int ViewIDFor(std::string_view id);  // 0: none yet
  void SetUpView(ICoopObject& gio);
  void SendSetNetViewIDs(const ViewIDs& ids, int playerID);
  void OnLocalServerEvent(const game::IEvent& ge);
  void OnCoopNewAnimatorState(rt::Animator& animator, rt::NameHash stateHash);
  void SendState(int viewID, rt::NameHash stateHash, int playerID);
  void ApplyState(int viewID, ReceivedState state);

  Coop& m_coop;
  rt::net::ViewTable m_table;
  rt::OrderedMap<std::string, rt::Ref<ICoopObject>> m_objects;  // all that have a location object
  ViewIDs m_viewIDs;
  ViewIDs m_newViewIDs;  // on the master: not sent yet
  std::vector<rt::Ref<ICoopObject>> m_transformUpdateObjects;

  std::unordered_map<int, Mirror> m_id2Animator;
  std::unordered_map<rt::Ref<rt::Animator>, int> m_animator2ID;
  std::unordered_map<int, ReceivedState> m_id2State;  // received for views that don't exist here yet
};

}  // namespace rpg
