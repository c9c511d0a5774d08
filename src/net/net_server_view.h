#pragma once

#include "runtime/scene/component.h"

namespace rpg {

class ByteStreamBuffer;

// Reads and writes an object's pose for the other peers, without interpolation. The game itself uses
// rt::net::TransformSync.
class NetServerView : public rt::Component {
  RT_CLASS(NetServerView, rt::Component)
 public:
  void OnCreate() override;
  void OnSerializeView(ByteStreamBuffer& stream, bool writing);
};

}  // namespace rpg
