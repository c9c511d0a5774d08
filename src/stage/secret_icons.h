#pragma once

namespace rt {
class Transform;
}

namespace rpg::GameHelpers {

void CreateSecretIcons(int secretCount, int secretFound, rt::Transform* panel);  // in place of its children

}  // namespace rpg::GameHelpers
