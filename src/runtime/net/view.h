#pragma once

#include "runtime/scene/component.h"

namespace rt::net {

class TransformSync;
class ViewTable;

// Network view: makes its object the same one on all peers of a room, with one id everywhere and one owner (authority),
// at first the master. With a TransformSync beside it, the owner's pose is replicated to the others. While disabled, it
// neither sends nor applies poses; enabled again, it moves to the owner's latest one.
class View : public Component {
  RT_CLASS(View, Component)
 public:
  enum class Transfer {
    Fixed,    // only the master can transfer the ownership
    Request,  // the player `meantFor` can ask the master for it
  };
  Transfer transfer = Transfer::Fixed;
  int meantFor = 0;  // an actor id, for Transfer::Request

  void Attach(ViewTable& table, int id);  // call it after adding the TransformSync
  void Detach();                          // on the master, also frees the id
  int id() const { return m_id; }         // 0 unless attached
  int owner() const;
  bool isMine() const;
  void RequestOwnership();

  void OnUpdate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { Detach(); }

 private:
  friend class ViewTable;
  Ref<ViewTable> m_table;
  Ref<TransformSync> m_sync;
  int m_id = 0;
};

}  // namespace rt::net
