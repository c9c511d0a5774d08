#pragma once

#include "runtime/core/object.h"

namespace rt {
class Component;
class Rect;
class SceneObject;
class Transform;
}  // namespace rt

namespace rpg {

// A sign over something in a level: a mark, a label, a bar. It is a member of its owner. Without a sign, as when the
// template is missing, it does nothing.
//
//   m_mark.Attach(ObjectCreator::CreateNewQuestSign(), *this, _MarkPoint.get(), 1);
//
// The one sign that a GameItemObject shows and hides by itself is attached with its AttachUI.
class WorldSign {
 public:
  // Puts the sign at the anchor, or at the owner if there is none; and onto the world's canvas, once the level runs.
  // Greater orders lie on top.
  void Attach(rt::SceneObject* sign, rt::Component& owner, rt::Transform* anchor, int order = 0);
  void Destroy();  // the owner must call it when it is destroyed, since the canvas lives on

  explicit operator bool() const { return rect() != nullptr; }
  rt::Rect* rect() const { return m_rect.get(); }

  void Show(bool show) const;
  void Follow() const;  // call it after the anchor has moved

 private:
  rt::Ref<rt::Rect> m_rect;
  rt::Ref<rt::Transform> m_anchor;
};

}  // namespace rpg
