#include "runtime/ui/skin.h"

namespace rt {

RT_DESCRIBE_NESTED(rt::Skin, Box) {
  RT_EDITOR(inset, radius, color, soft, cut);
}

RT_DESCRIBE(rt::Skin) {
  RT_EDITOR(boxes);
  type.afterRead(&Skin::Prepare);
}

void Skin::Prepare() {
  for (const auto& [inset, radius, color, soft, cut] : boxes)
    for (float number :
         {inset.x, inset.y, inset.z, inset.w, radius, color.r, color.g, color.b, color.a, soft, float(cut)})
      m_hash = m_hash * 1000003 + std::hash<float>()(number);
}

}  // namespace rt
