#pragma once

#include "runtime/scene/resources.h"

namespace rt {
class Sprite;
}

namespace rpg {

// The button icons of one model of gamepad: the asset "ControllerMaps/<name>".
class ControllerParams : public rt::Asset {
  RT_CLASS(ControllerParams, rt::Asset)
 public:
  static constexpr int kNavigationID = 1000, kScrollID = 1001;

  struct ControlParam {
    RT_STRUCT(ControlParam)
    std::string _Name;  // only for people who read the file
    int _ID = 0;        // a pad's element (runtime/input/element_names.h), or one of the two above
    rt::Ref<rt::Sprite> _Icon;
  };
  std::vector<ControlParam> _Params;

  rt::Sprite* GetIcon(int id) const;
};

}  // namespace rpg
