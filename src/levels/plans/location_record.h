#pragma once

#include <functional>
#include <string>

namespace rt {
class SceneObject;
}

namespace rpg::plans {

// Generates the text of "<id>.location" from the objects below `scene`, so that the two always agree. Calls `mistake`
// with the top-level object in which a mistake lies, or with `scene` itself.
std::string RecordOf(rt::SceneObject& scene,
                     const std::function<void(const rt::SceneObject& where, std::string_view what)>& mistake);

}  // namespace rpg::plans
