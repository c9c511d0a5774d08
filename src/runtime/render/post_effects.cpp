/*
 * Describes the fields of the grading and bloom settings to the runtime's type system, then the
 * two optional groups that hold them; no rendering happens here.
 */
#include "runtime/render/post_effects.h"

namespace rt {

RT_DESCRIBE_NESTED(rt::PostEffects, Grading) {
  type.field("enabled", &Grading::enabled)
      .field("saturation", &Grading::saturation)
      .field("contrast", &Grading::contrast)
      .field("vignette", &Grading::vignette)
      .field("tint", &Grading::tint);
}

RT_DESCRIBE_NESTED(rt::PostEffects, Bloom) {
  type.field("enabled", &Bloom::enabled).field("threshold", &Bloom::threshold).field("intensity", &Bloom::intensity);
}

RT_DESCRIBE(rt::PostEffects) {
  RT_EDITOR(_Grading, _Bloom);
}

}  // namespace rt
