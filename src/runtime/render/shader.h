#pragma once

#include "runtime/render/gpu_slot.h"
#include "runtime/render/shader_values.h"
#include "runtime/scene/resources.h"

namespace rt {

// How surfaces are drawn. Content adds its own in "Shaders/" to those of the runtime:
//   Lit       solid, in light and shadow, outlined
//   Unlit     solid, in its own colours
//   Blended   transparent: sprites, smoke
//   Glow      brightens what is behind it: sparks, magic
//   Image     transparent, and in front of all that was drawn before: the interface
// A shader doesn't change once it has been drawn with.
class Shader : public Asset {
  RT_CLASS(Shader, Asset)
 public:
  enum class Blend {
    None,  // covers what is behind it, unless the alpha of its colour or its `opacity` is below 1
    Alpha,
    Add,
  };
  RT_NESTED_ENUM(Blend, None, Alpha, Add)

  std::string name;
  Blend blend = Blend::None;
  bool lit = true;
  bool shadow = true, outline = true;  // for solid ones
  bool depth = true;                   // whether nearer things hide it
  bool twoSided = false;
  // Draws the parts that are hidden behind other objects, as a silhouette. Objects that have a `hidden` or a `covered`
  // shader themselves don't count as being in front.
  Ref<Shader> hidden;
  Ref<Shader> covered;  // the same, but objects with only a `hidden` shader count as being in front, too

  // GLSL lines. `vertex` may move `position`, in the world, and read `local`, `place` (local to world) and `time`.
  // `surface` may change `color` and `glow` or discard, and read `uv`, `world`, `normal`, `eye`, `time` and `image`.
  std::vector<std::string> vertex, surface;
  // Uniforms that the lines read, declared as in GLSL: "vec4 _Wind". Unset ones are 0, matrices the identity and
  // textures white. Things are batched as long as these are equal.
  std::vector<std::string> parameters;
  std::vector<std::string> perObject;  // at most two names of vectors that may differ among things drawn together
  std::vector<std::string> keywords;   // at most 16; defined for the lines while they are on
  std::string opacity;                 // the name of a number that the alpha is multiplied by

  struct Properties {
    std::vector<ShaderProperty> parameters, perObject;
    ShaderProperty opacity{0};
  };
  const Properties& properties() const;
  static std::string_view ParameterNameIn(std::string_view parameter);  // "_Lamps" in "vec4 _Lamps[4]"

  static Shader* Find(std::string_view name);  // null when there is no such shader

 private:
  friend class Drawer;
  mutable std::optional<Properties> m_properties;
  GpuSlot m_gpu;
};

}  // namespace rt
