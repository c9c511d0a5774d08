/*
 * Turns the running canvases into one flat list, from the bottom to the top, and does the
 * projection between planes and pixels. CollectShownElements lays out each outermost canvas and
 * queues it by order; AddShown then walks its rectangles, handing matrix, clip, alpha and look
 * down to the children. Nested canvases go back into the queue instead of being walked in place.
 * The state is kept per peer, and the list in it is overwritten by the next collection.
 */
#include "runtime/ui/interface.h"

#include "runtime/render/graphics.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/drawing/interface_drawer.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"

namespace rt {
namespace {

using ShownElement = Interface::ShownElement;

struct InterfaceState {
  std::vector<Canvas*> canvases;  // running ones, in the order in which they came
  std::vector<ShownElement> shown;
  std::vector<ShownElement> queuedCanvases;  // canvases still to be listed, lowest order first
  Area screen;

  InterfaceState() { Graphics::SetOverlay(&DrawInterface); }
};
PerPeer<InterfaceState> s_interface;

// Behind canvases of equal order, so those keep the order in which they were queued: a new 5 goes
// after the 5 in 0, 5, 8.
void QueueCanvas(InterfaceState& state, const ShownElement& canvas) {
  state.queuedCanvases.insert(std::ranges::upper_bound(state.queuedCanvases, canvas.order, {}, &ShownElement::order),
                              canvas);
}

// Takes the element by value, since it changes that copy before handing it down. A parent is
// pushed before its children, so they lie above it.
void AddShown(InterfaceState& state, ShownElement own) {
  constexpr float kPressOffset = 3, kOverhang = 32;  // units
  const Rect::Parts& parts = own.rect->parts();
  if (parts.group) {
    // Nested groups multiply: 0.5 inside 0.5 shows at 0.25.
    own.alpha *= parts.group->shownAlpha();
    own.takesPointer &= parts.group->_TakesPointer;
  }
  if (parts.control) {
    own.look = parts.control->look();
    // Moves the element down along its own y axis, and its children with it, as they start from
    // this matrix. At 2 pixels per unit, a depth of 1 gives 6 pixels.
    for (std::size_t row : {0, 1}) own.matrix.m[12 + row] -= own.matrix.m[4 + row] * own.look.pressDepth * kPressOffset;
  }
  // Pushed before the clip narrows: a scroll view's area cuts what is inside it, not the view
  // itself.
  state.shown.push_back(own);
  if (parts.scroll && own.canvas->_Kind != Canvas::Kind::World)
    own.clip = own.clip.Intersection(AreaOnScreen(own.matrix, own.rect->sizeAtLastLayout()));

  // Culls rows that are out of sight, with all that they hold. Freely placed elements aren't culled: they may hold
  // things far outside themselves.
  bool culls = own.clip != state.screen && (parts.stack || parts.grid);
  for (Rect* child : parts.children) {
    ShownElement below = own;
    below.rect = child;
    below.matrix = own.canvas->ChildMatrix(own.matrix, child->transform());
    // A nested canvas escapes the clip and look around it but keeps the inherited alpha and
    // pointer setting. Its order adds to the outer one. While it is disabled, its whole branch is
    // left out.
    if (const Canvas* nested = child->parts().canvas) {
      below.order += nested->_Order;
      below.clip = state.screen;
      below.look = {};
      if (nested->enabled()) QueueCanvas(state, below);
    } else if (!culls || !AreaOnScreen(below.matrix, child->sizeAtLastLayout() + Vec2{kOverhang, kOverhang})
                              .Intersection(own.clip)
                              .empty()) {
      AddShown(state, below);
    }
  }
}

}  // namespace

void Interface::Add(Canvas& canvas) {
  s_interface->canvases.push_back(&canvas);
}

void Interface::Remove(Canvas& canvas) {
  std::erase(s_interface->canvases, &canvas);
}

const std::vector<ShownElement>& Interface::CollectShownElements() {
  InterfaceState& state = *s_interface;
  state.shown.clear();
  state.screen = {{}, {float(Graphics::display().width), float(Graphics::display().height)}};
  for (std::size_t i = 0; i < state.canvases.size(); ++i) {
    Canvas& canvas = *state.canvases[i];
    Rect& rect = canvas.rect();
    // Nested canvases are reached through the outermost one; queuing them here too would list them
    // twice.
    if (rect.canvas() != &canvas) continue;
    rect.LayOut();
    if (auto matrix = canvas.ScreenMatrix())
      QueueCanvas(state,
                  {.rect = &rect, .canvas = &canvas, .matrix = *matrix, .clip = state.screen, .order = canvas._Order});
  }
  // A nested canvas comes after the one around it, whatever its order.
  while (!state.queuedCanvases.empty()) {
    // Copied, because the erase ends the front element and AddShown may insert into the queue.
    ShownElement next = state.queuedCanvases.front();
    state.queuedCanvases.erase(state.queuedCanvases.begin());
    AddShown(state, next);
  }
  return state.shown;
}

bool Interface::ShownElement::IsHit(Vec2 pixel) const {
  const Image* image = rect->parts().image;
  // An image decides alone: if it lets the pointer through, a control on the same object isn't hit
  // either.
  bool solid = image ? image->_TakesPointer : rect->parts().control || rect->parts().scroll;
  if (!solid || !takesPointer || !clip.Contains(pixel)) return false;
  std::optional<Vec2> point = PointOnPlane(matrix, pixel);
  return point && Area::Around({}, rect->sizeAtLastLayout()).Contains(*point);
}

Vec2 PixelOf(const Matrix4& matrix, Vec2 point) {
  const auto& m = matrix.m;
  float w = m[3] * point.x + m[7] * point.y + m[15];
  return {(m[0] * point.x + m[4] * point.y + m[12]) / w, (m[1] * point.x + m[5] * point.y + m[13]) / w};
}

Area AreaOnScreen(const Matrix4& matrix, Vec2 size) {
  const auto& m = matrix.m;
  // The left side less the right is the smallest w of the four corners. With m[15] = 5, m[3] =
  // 0.02, m[7] = 0 and a width of 600, that is 5 - 6, so a corner lies behind the camera.
  if (m[15] <= (std::abs(m[3]) * size.x + std::abs(m[7]) * size.y) / 2) return {};
  Area area{{INFINITY, INFINITY}, {-INFINITY, -INFINITY}};
  for (Vec2 way : {Vec2{-0.5f, -0.5f}, {-0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, -0.5f}}) {
    Vec2 p = PixelOf(matrix, {way.x * size.x, way.y * size.y});
    area = {{std::min(area.min.x, p.x), std::min(area.min.y, p.y)},
            {std::max(area.max.x, p.x), std::max(area.max.y, p.y)}};
  }
  return area;
}

std::optional<Vec2> PointOnPlane(const Matrix4& matrix, Vec2 pixel) {
  // Inverts PixelOf: multiplied by w, that is two linear equations for the point.
  const auto& m = matrix.m;
  Vec3 first{m[0] - pixel.x * m[3], m[4] - pixel.x * m[7], m[12] - pixel.x * m[15]};
  Vec3 second{m[1] - pixel.y * m[3], m[5] - pixel.y * m[7], m[13] - pixel.y * m[15]};
  // The cross product of two lines is their intersection, scaled by z. With the identity matrix
  // and pixel (3, 4), the lines (1, 0, -3) and (0, 1, -4) give (3, 4, 1).
  Vec3 both = Cross(first, second);
  // Parallel lines: the plane is seen edge-on or is scaled to nothing.
  if (both.z == 0) return {};
  Vec2 point{both.x / both.z, both.y / both.z};
  // The equations also hold for points behind the camera, where w isn't positive.
  if (m[3] * point.x + m[7] * point.y + m[15] <= 0) return {};
  return point;
}

}  // namespace rt
