#pragma once

#include "engine/resource_helper.h"

// Where the templates lie. The caller says which component of the copy it wants; none, with an error line, when the
// template is missing or has no such component on its root.
namespace rpg::ObjectCreator {

template <class T>
T* Create(std::string_view path, const rt::Transform* at = nullptr, bool silent = false) {
  const T* original = vald::engine::ResourceHelper::Load<T>(path, silent);
  if (!original) return nullptr;
  rt::World& world = rt::World::current();
  return at ? world.Copy(*original, at->position(), at->rotation()) : world.Copy(*original);
}

#define TEMPLATE(name, path) \
  template <class T>         \
  T* name() {                \
    return Create<T>(path);  \
  }
TEMPLATE(CreateGameplay, "Core/Game")
TEMPLATE(CreateHUD, "UI/HUD")
TEMPLATE(CreateWorldCanvas, "UI/WorldCanvas")
TEMPLATE(CreateMap, "UI/Map")
TEMPLATE(CreateXboxChooseUserScreen, "UI/XboxChooseUserScreen")
TEMPLATE(CreateXboxSignInScreen, "UI/XboxSignInScreen")
TEMPLATE(CreateNoticeBoard, "UI/NoticeBoard")
#undef TEMPLATE

template <class T>
T* CreateLoading(std::string_view kind) {
  return Create<T>(std::string("UI/Loading").append(kind));
}

}  // namespace rpg::ObjectCreator
