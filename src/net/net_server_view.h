#pragma once

#include "runtime/scene/component.h"

namespace rpg {

class ByteStreamBuffer;

// For a network view to observe: the object's pose goes over as it is, without smoothing.
class NetServerView : public rt::Component {
  RT_CLASS(NetServerView, rt::Component)
 public:
  void OnCreate() override;
  void OnSerializeView(ByteStreamBuffer& stream, bool writing);
};

}  // namespace rpg
