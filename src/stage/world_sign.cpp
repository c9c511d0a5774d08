#include "stage/world_sign.h"

#include "engine/object_helper.h"
#include "runtime/ui/rect.h"
#include "stage/gameplay_base.h"

namespace rpg {

void WorldSign::Attach(rt::SceneObject* sign, rt::Component& owner, rt::Transform* anchor, int order) {
  m_rect = sign ? sign->Get<rt::Rect>() : nullptr;
  if (!m_rect) return;
  m_anchor = anchor ? anchor : &owner.transform();
  sign->transform().SetPlace(m_anchor->position(), {});
  GameplayBase::PerformGameAction(
      &owner, [rect = m_rect, order](GameplayBase& gameplay) { gameplay.InitWorldUI(rect.get(), order); });
}

void WorldSign::Destroy() {
  vald::engine::ObjectHelper::Destroy(std::exchange(m_rect, nullptr));
}

void WorldSign::Show(bool show) const {
  if (show) Follow();
  if (m_rect) m_rect->object().SetActive(show);
}

void WorldSign::Follow() const {
  if (m_rect && m_anchor) m_rect->transform().SetPosition(m_anchor->position());
}

}  // namespace rpg
