#pragma once

#include "runtime/ui/widget.h"

namespace rt {

class Camera;
class Skin;

// Shows the elements below it; switched off, it shows none of them. A canvas inside another only sets the order, and
// frees what it holds from the clipping of scroll views around it.
class Canvas : public Widget {
  RT_CLASS(Canvas, Widget)
 public:
  enum class Kind {
    Screen,  // as large as the screen; a unit is one of the world, so positions there compare as on the screen
             // (it shows the same however its object lies in the world: UI/Kit/map lies flat)
    Signs,   // shows each child upright at its point of the world, as large as on a screen canvas
    World,   // a plane in the scene, in front of all that the camera has drawn
  };
  RT_NESTED_ENUM(Kind, Screen, Signs, World)

  Kind _Kind = Kind::Screen;
  int _Order = 0;       // greater ones lie on top; counts from that of the canvas around it
  Ref<Camera> _Camera;  // through which signs and planes are seen; none: the first that draws to the screen
  Ref<Skin> _Ring;      // around the selection

  static float pixelsPerUnit();
  static Vec2 screenSize();  // in units

  // Between the positions of its elements and pixels. With these, a camera's WorldToScreen leads into the interface.
  Vec2 WorldToScreen(Vec3 world) const;
  Vec3 ScreenToWorld(Vec2 pixel) const;  // on its plane
  // All elements of it at a pixel that take the pointer, the topmost first; also disabled and covered ones.
  std::vector<SceneObject*> HitsAt(Vec2 pixel) const;

  // From the space of an element to pixels, with w for the perspective; none while there is no camera to see it.
  std::optional<Matrix4> ScreenMatrix() const;
  Matrix4 ChildMatrix(const Matrix4& own, const Transform& child) const;

  void OnEnable() override;
  void OnDisable() override;

 private:
  Camera* camera() const;
  mutable Ref<Camera> m_found;
};

}  // namespace rt
