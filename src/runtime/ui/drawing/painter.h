#pragma once

#include "runtime/ui/drawing/atlas.h"
#include "runtime/ui/interface.h"

namespace rt {

class Material;

// Turns what the canvases show into triangles, in the order of the tree. Needs no graphics card.
class Painter {
 public:
  struct Vertex {
    Vec3 place;  // homogeneous: pixels times w, and w
    Vec2 uv;
    std::array<std::uint8_t, 4> color;
    float light, grey;
  };
  // The state of a draw call: only a different one starts a new call.
  struct Brush {
    enum class Source { Atlas, Texture, Flat };  // flat: large areas, which are cheaper without a texture
    Source source = Source::Atlas;
    const Texture* texture = nullptr;
    const Material* material = nullptr;
    Area clip;
    bool operator==(const Brush&) const = default;
  };
  struct Batch {
    Brush brush;
    std::size_t first, count;  // the range of its vertices
  };

  void Paint();  // repaints everything
  const std::vector<Vertex>& vertices() const { return m_vertices; }
  const std::vector<Batch>& batches() const { return m_batches; }
  Atlas& atlas() { return m_atlas; }

 private:
  void PaintAll(const std::vector<Interface::ShownElement>& all);
  void Begin(const Interface::ShownElement& shown);
  void PaintImage(const Image& image, Area area);
  void PaintPicture(const Image& image, Texture& texture, Area area);
  void PaintSkin(const Skin& skin, Area area, Color color);
  void PaintText(const Text& text, Area area);
  void PaintRing(const Interface::ShownElement& selected);
  void Flat(Area area, Color color);
  void Quad(Area area, Area uv, Color color, Brush::Source source = Brush::Source::Atlas);
  void Polygon(std::span<const Vec2> points, Area area, Area uv, Color color);

  Atlas m_atlas{1};
  float m_pixelsPerUnit = 0;
  std::vector<Vertex> m_vertices;
  std::vector<Batch> m_batches;

  // State of the element that is being painted
  const Interface::ShownElement* m_shown = nullptr;
  Brush m_brush;
  float m_scale = 1;             // pixels in the atlas for one unit of the element
  bool m_snapsToPixels = false;  // pixels in the atlas are pixels of the screen, so edges are rounded to whole ones
  float m_roundFillShare = 1;    // the share that a round fill shows

  // The focus ring glides from the last selected element to the new one, unless the last one is no longer visible.
  Ref<Rect> m_ringedElement;
  Area m_ring, m_ringFrom;
  double m_ringSince = 0;
  int m_ringFrame = -2;
};

}  // namespace rt
