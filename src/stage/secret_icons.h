#pragma once

namespace rt {
class Transform;
}

namespace rpg::GameHelpers {

void CreateSecretIcons(int secretCount, int secretFound, rt::Transform* panel);  // replaces the panel's children

}  // namespace rpg::GameHelpers
