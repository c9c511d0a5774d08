#include "net/net_server_view.h"

#include "game/events/byte_stream_buffer.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::NetServerView) {}

namespace rpg {

void NetServerView::OnCreate() {
  rt::World::current().KeepAlive(object());
}

void NetServerView::OnSerializeView(ByteStreamBuffer& stream, bool writing) {
  rt::Vec3 position = transform().position();
  rt::Quat rotation = transform().rotation();
  for (float* number : {&position.x, &position.y, &position.z, &rotation.x, &rotation.y, &rotation.z, &rotation.w}) {
    if (writing) stream.WriteFloat(*number);
    else *number = stream.ReadFloat();
  }
  if (writing) return;
  transform().SetPosition(position);
  transform().SetRotation(rotation.Normalized());
}

}  // namespace rpg
