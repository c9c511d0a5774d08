#include "input/controller_params.h"

#include "runtime/render/texture.h"

RT_DESCRIBE(rpg::ControllerParams) {
  RT_EDITOR(_Params);
}

RT_DESCRIBE_NESTED(rpg::ControllerParams, ControlParam) {
  RT_EDITOR(_Name, _ID, _Icon);
}

namespace rpg {

rt::Sprite* ControllerParams::GetIcon(int id) const {
  auto found = std::ranges::find(_Params, id, &ControlParam::_ID);
  return found != _Params.end() ? found->_Icon.get() : nullptr;
}

}  // namespace rpg
