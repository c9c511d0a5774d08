#pragma once

#include <span>

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {
class Collider;
class Material;
}  // namespace rt

namespace rpg {

// Fades the scenery that hides a hero: what has a collider and a renderer on one object of the layer MapRender, and a
// material with the keyword VALD_HEROTRANSPARENT_ON.
class HeroTransparentObjectsManager {
 public:
  struct Segment {
    rt::Vec3 p1, p2;
  };

  HeroTransparentObjectsManager() { m_objects.reserve(32); }
  // call it in every frame, with the lines from each hero to the camera
  void Update(std::span<const Segment> segments);

 private:
  struct Obj {
    enum class State { FadeIn, Transparent, FadeOut };  // FadeIn: the object is getting transparent

    rt::Ref<rt::Material> mat;
    double heroBehindTime = 0;
    State state = State::FadeIn;
    float fadeTime = 0;

    void SetAlpha(float alpha) const;
    bool Advance();  // false once the object is solid again
  };

  void Touch(const rt::Collider& collider);
  Obj& GetObj(rt::Material& material);

  std::array<rt::Collider*, 32> m_colliders{};
  std::vector<Obj> m_objects;
};

}  // namespace rpg
