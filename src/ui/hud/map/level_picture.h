#pragma once

namespace rt {
class Texture;
}

namespace rpg {
class Gameplay;
class LevelBase;
}  // namespace rpg

namespace rpg::ui {

// Renders the level from above. In a generated dungeon, only the visited rooms and what is in them.
void DrawLevel(Gameplay& gameplay, LevelBase& level, rt::Texture& texture);

}  // namespace rpg::ui
