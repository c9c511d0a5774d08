#pragma once

namespace rt {
class Texture;
}

namespace rpg {
class Gameplay;
class LevelBase;
}  // namespace rpg

namespace rpg::ui {

// The level from above. Of a generated dungeon only the rooms that have been visited, and what stands in them.
void DrawLevel(Gameplay& gameplay, LevelBase& level, rt::Texture& texture);

}  // namespace rpg::ui
