#pragma once

#include <functional>
#include <string>

namespace rt {
class SceneObject;
}

namespace rpg::plans {

// The text of "<id>.location", read off the objects below `scene`, so that the two can't disagree. A mistake is told
// with the scene's object in which it lies, or with `scene` itself.
std::string RecordOf(rt::SceneObject& scene,
                     const std::function<void(const rt::SceneObject& where, std::string_view what)>& mistake);

}  // namespace rpg::plans
