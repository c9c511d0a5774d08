#pragma once

#include "runtime/ui/widget.h"

namespace rt {

class Camera;
class Skin;

// Shows the elements below it; while disabled, it shows none of them. A canvas inside another only sets the drawing
// order, and keeps its elements from being clipped by the scroll views around it.
class Canvas : public Widget {
  RT_CLASS(Canvas, Widget)
 public:
  enum class Kind {
    // As large as the screen. A unit is one of the world, so positions of transforms compare as on the screen. It shows
    // the same however its object lies in the world: UI/Kit/map lies flat.
    Screen,
    Signs,  // shows each child upright at its point of the world, as large as on a screen canvas
    World,  // a plane in the scene, in front of all that the camera has drawn
  };
  RT_NESTED_ENUM(Kind, Screen, Signs, World)

  Kind _Kind = Kind::Screen;
  int _Order = 0;       // greater ones lie on top; relative to the canvas around it
  Ref<Camera> _Camera;  // through which signs and planes are seen; null: the first that draws to the screen
  Ref<Skin> _Ring;      // around the selection

  static float pixelsPerUnit();
  static Vec2 screenSize();  // in units

  // Convert between pixels and the world positions of its elements. For an element above something in the scene, pass
  // that thing's pixel, from the camera's WorldToScreen, to ScreenToWorld.
  Vec2 WorldToScreen(Vec3 world) const;
  Vec3 ScreenToWorld(Vec2 pixel) const;  // the position on the canvas's plane
  // All elements of the canvas at a pixel that take the pointer, the topmost first; also disabled and covered ones.
  std::vector<SceneObject*> ElementsAt(Vec2 pixel) const;

  // The matrix from the canvas's own space to pixels, with w for the perspective; none while no camera sees the canvas.
  std::optional<Matrix4> ScreenMatrix() const;
  Matrix4 ChildMatrix(const Matrix4& own, const Transform& child) const;

  void OnEnable() override;
  void OnDisable() override;

 private:
  Camera* camera() const;
  mutable Ref<Camera> m_foundCamera;
};

}  // namespace rt
