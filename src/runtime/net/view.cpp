#include "runtime/net/view.h"

#include "runtime/core/clock.h"
#include "runtime/net/transform_sync.h"
#include "runtime/net/view_table.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::net::View) {}

namespace rt::net {

void View::Attach(ViewTable& table, int id) {
  m_table = &table;
  m_id = id;
  m_sync = Get<TransformSync>();
  table.Add(*this);
}

void View::Detach() {
  if (m_table) m_table->Remove(*this);
  m_table = nullptr;
  m_id = 0;
}

int View::owner() const {
  return m_table ? m_table->OwnerOf(m_id) : 0;
}

bool View::isMine() const {
  return m_table && m_table->IsMine(m_id);
}

void View::RequestOwnership() {
  if (m_table) m_table->RequestOwnership(*this);
}

void View::OnUpdate() {
  if (!m_sync || !m_table || !m_table->connected()) return;
  if (isMine()) m_sync->Forget();
  else m_sync->Interpolate(Clock::current().delta());
}

void View::OnEnable() {
  if (m_table) m_table->ApplyLatestPose(*this);
}

void View::OnDisable() {
  if (!m_sync || enabled()) return;
  m_sync->Forget();
  if (m_table) m_table->Pause(*this);
}

}  // namespace rt::net
