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

// Which objects of a location have a network view, and under which id; and the states of their animators. The master
// gives out the ids and names them by loid. A joiner's object gets its view when both it and its id are there.
class CoopViews : public rt::Object, public std::enable_shared_from_this<CoopViews> {
 public:
  CoopViews(Coop& coop, NetServer& server);
  void Destroy();
  void InitEvents();  // a joiner's
  void Clear();
  void Update();  // announces the new ids, and reports what has moved

  void InitGameItemObject(ICoopObject& gio);
  void DeinitGameItemObject(ICoopObject& gio);
  bool AddNetView_Transform(std::string_view id, rt::SceneObject& go);
  void TransferOwnership(std::string_view loid, int playerID);
  void Activate(std::string_view loid);

  void SendAllViewIDs(int playerID);      // the master
  void TellAnimatorStates(int playerID);  // of what is this peer's to tell, to who joins
  void WriteBackPositions();              // a joiner: into its model of the location
  void OnAnimatorState(const NetEvent& e);

 private:
  using ViewIDs = rt::OrderedMap<std::string, int>;  // by loid
  struct Mirror {
    rt::Ref<rt::Animator> animator;
    int playerID = 0;  // who alone tells its states: a hero's player, else the master
  };
  struct ToldState {
    rt::NameHash hash = 0;
    int senderID = 0;
  };

  ICoopObject* Find(std::string_view loid) const;
  int ViewIDFor(std::string_view id);  // 0: none yet
  void Configure(ICoopObject& gio);
  void SendSetNetViewIDs(const ViewIDs& ids, int playerID);
  void OnLocalServerEvent(const game::IEvent& ge);
  void OnCoopNewAnimatorState(rt::Animator& animator, rt::NameHash stateHash);
  void TellState(int viewID, rt::NameHash stateHash, int playerID);
  void ApplyState(int viewID, ToldState state);

  Coop& m_coop;
  rt::net::ViewTable m_table;
  rt::OrderedMap<std::string, rt::Ref<ICoopObject>> m_objects;  // all that are bound
  ViewIDs m_viewIDs;
  ViewIDs m_newViewIDs;  // the master's, not yet announced
  std::vector<rt::Ref<ICoopObject>> m_transformUpdateObjects;

  std::unordered_map<int, Mirror> m_id2Animator;
  std::unordered_map<rt::Ref<rt::Animator>, int> m_animator2ID;
  std::unordered_map<int, ToldState> m_id2State;  // for views that have yet to come
};

}  // namespace rpg
