#include "input/controller_params.h"

#include "runtime/render/texture.h"

RT_DESCRIBE(rpg::ControllerParams) {
  type.editor("_Params", &ControllerParams::_Params);
}

RT_DESCRIBE_NESTED(rpg::ControllerParams, ControlParam) {
  type.editor("_Name", &ControlParam::_Name).editor("_ID", &ControlParam::_ID).editor("_Icon", &ControlParam::_Icon);
}

namespace rpg {

rt::Sprite* ControllerParams::GetIcon(int id) const {
  auto found = std::ranges::find(_Params, id, &ControlParam::_ID);
  return found != _Params.end() ? found->_Icon.get() : nullptr;
}

}  // namespace rpg
