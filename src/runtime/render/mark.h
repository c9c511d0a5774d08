#pragma once

#include "runtime/core/type.h"

namespace rt {

class Texture;

// One shape painted on a texture. Positions and sizes are shares of the texture's width and height, from its lower left
// corner.
struct Mark {
  RT_STRUCT(Mark)
  enum class Shape {
    Box,
    Disc,
    Ring,
    Triangle,
    Star,
    Heart,
    Drop,
    Grain,  // a box of cloudy patches, as of stone or grass
    Polygon,
  };
  RT_NESTED_ENUM(Shape, Box, Disc, Ring, Triangle, Star, Heart, Drop, Grain, Polygon)

  Shape shape = Shape::Box;
  Vec2 at{0.5f, 0.5f}, size{1, 1};
  float turn = 0;  // degrees, counter-clockwise
  Color color{1, 1, 1, 1};
  std::optional<Color> below;  // for a gradient: the colour at its lower end
  float round = 0;             // boxes: radius of the corners; rings: thickness; 0 to 1
  float soft = 0;              // width of its soft edge, as a share of the picture's height
  int patches = 8;             // grain: number of patches across the picture
  std::vector<Vec2> points;    // polygon: its corners, as shares of its own size from its lower left corner

  // Repeats the shape in so many columns and rows, every second row shifted by half a column. The pattern is tileable:
  // it wraps around at the borders.
  int columns = 1, rows = 1;
  float scatter = 0;  // how much the copies vary at random in position, size and angle, 0 to 1
  float vary = 0;     // ... and in brightness

  void PaintOn(Texture& texture) const;
};

}  // namespace rt
