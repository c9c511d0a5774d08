#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// A background of a few rounded boxes over each other, painted at the screen's resolution and stretched in nine parts.
//   {"boxes": [{"radius": 16, "color": "$outline"}, {"inset": 3, "radius": 13, "color": "$wood"}]}
class Skin : public Asset {
  RT_CLASS(Skin, Asset)
 public:
  struct Box {
    RT_STRUCT(Box)
    Vec4 inset;  // left, bottom, right, top; below 0 it sticks out
    float radius = 0;
    Color color{1, 1, 1, 1};
    float soft = 0;    // how far the box's edge fades
    bool cut = false;  // cuts a hole into the boxes before it
  };
  std::vector<Box> boxes;

  std::size_t hash() const { return m_hash; }  // equal skins share their entry in the atlas

 private:
  void Prepare();
  std::size_t m_hash = 0;
};

}  // namespace rt
