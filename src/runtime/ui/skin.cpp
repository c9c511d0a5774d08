#include "runtime/ui/skin.h"

namespace rt {

RT_DESCRIBE_NESTED(rt::Skin, Box) {
  type.editor("inset", &Box::inset)
      .editor("radius", &Box::radius)
      .editor("color", &Box::color)
      .editor("soft", &Box::soft)
      .editor("cut", &Box::cut);
}

RT_DESCRIBE(rt::Skin) {
  type.editor("boxes", &Skin::boxes).afterRead(&Skin::Prepare);
}

void Skin::Prepare() {
  for (const auto& [inset, radius, color, soft, cut] : boxes)
    for (float number :
         {inset.x, inset.y, inset.z, inset.w, radius, color.r, color.g, color.b, color.a, soft, float(cut)})
      m_hash = m_hash * 1000003 + std::hash<float>()(number);
}

}  // namespace rt
