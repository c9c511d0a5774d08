#pragma once

#include <string>
#include <vector>

namespace rt {
class SceneObject;
}

namespace kit {

// What is wrong with the visible elements on and below an object, as they are now: one that overflows its parent or the
// screen, a cut label, a control that no moves lead to. For windows that code has filled, too.
std::vector<std::string> LayoutFaults(rt::SceneObject& root);

// The same for a template: with each of its modal groups and tabs opened in turn, at 4:3, 16:9 and 21:9, in the
// language of the moment. Also unknown text ids, and objects named like "_Text" that fill nothing.
std::vector<std::string> WindowFaults(const std::string& path);

}  // namespace kit
