#include "stage/secret_icons.h"

#include "stage/object_creator.h"

namespace rpg::GameHelpers {

void CreateSecretIcons(int secretCount, int secretFound, rt::Transform* panel) {
  constexpr int kMaxIcons = 64;  // a limit, since the number found comes from a save
  if (!panel) return;
  for (rt::Transform* child : panel->children()) rt::Destroy(&child->object());
  for (int i = 0; i < std::min(std::max(secretCount, secretFound), kMaxIcons); ++i)
    if (auto* icon = i < secretFound ? ObjectCreator::CreateSecretFoundIcon() : ObjectCreator::CreateSecretIcon())
      icon->transform().SetParent(panel, false);
}

}  // namespace rpg::GameHelpers
