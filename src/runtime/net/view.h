#pragma once

#include "runtime/scene/component.h"

namespace rt::net {

class TransformSync;
class ViewTable;

// Makes its object one thing on all peers of a room: it has the same id everywhere, and one owner, at first the master.
// With a TransformSync beside it the others follow the owner. Disabled, it neither tells nor follows; enabled again, it
// goes where the owner is heard to be.
class View : public Component {
  RT_CLASS(View, Component)
 public:
  enum class Transfer {
    Fixed,    // only the master hands it on
    Request,  // the master is asked, and only by `meantFor`
  };
  Transfer transfer = Transfer::Fixed;
  int meantFor = 0;  // an actor id

  void Attach(ViewTable& table, int id);  // after the TransformSync has been added
  void Detach();                          // on the master its id is free again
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
