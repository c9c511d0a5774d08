#pragma once

#include "runtime/core/type.h"

namespace rt {

class Texture;

// One stroke of a painted picture. Places and sizes are shares of its sides, from the lower left corner.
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
  float turn = 0;  // degrees, against the clock
  Color color{1, 1, 1, 1};
  std::optional<Color> below;  // the colour at its lower end, when that is another
  float round = 0;             // boxes: of the corners; rings: how thick; 0 to 1
  float soft = 0;              // how far it fades out, as a share of the picture
  int patches = 8;             // grain: from one side of the picture to the other
  std::vector<Vec2> points;    // polygon: its corners, as shares of its own size from its lower left corner

  // A pattern that goes on across the borders: so many columns and rows of it, every second row shifted by half.
  int columns = 1, rows = 1;
  float scatter = 0;  // how far each one strays in place, size and turn, 0 to 1
  float vary = 0;     // and in brightness

  void PaintOn(Texture& texture) const;
};

}  // namespace rt
