/*
 * Sizes and places a tree of rectangles in two passes, one per axis. In each, Measure collects
 * content lengths from the leaves up, then AssignLength hands out final lengths from the top down;
 * the height pass ends by placing the children. A rectangle's m_version tells whether its branch
 * must be measured again, and m_isLaidOut whether its children are final. The width pass has to
 * come first, since the height of a text depends on the width it was given.
 */
#include "runtime/ui/layout.h"

#include <ranges>

#include "runtime/scene/scene_object.h"
#include "runtime/ui/arrangers.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"

namespace rt {
namespace {

float& AlongAxis(Vec2& v, int axis) {
  return axis ? v.y : v.x;
}
float AlongAxis(const Vec2& v, int axis) {
  return axis ? v.y : v.x;
}
Length LengthOf(const Rect& rect, int axis) {
  return axis ? rect._Height : rect._Width;
}
// Both sides together. x is the left, y the bottom, z the right and w the top.
float Padding(Vec4 pad, int axis) {
  return axis ? pad.y + pad.w : pad.x + pad.z;
}
// Relies on the stack's directions being numbered like the axes, 0 for the width and 1 for the
// height.
bool RunsAlong(const Stack& stack, int axis) {
  return int(stack._Direction) == axis;
}
// Tells only that the child has no place of its own. Callers must check whether there is a stack
// or grid to arrange it.
bool IsArranged(const Rect* child) {
  return child->_Place == Spot::Free;
}

// `length` within the rectangle's own limits, or its fixed size.
float Bounded(const Rect& rect, int axis, float length) {
  // Values from 0 up are the length itself and ignore the limits; the modes are negative.
  if (int own = int(LengthOf(rect, axis)); own >= 0) return float(own);
  if (LengthOf(rect, axis) == Length::Screen) return AlongAxis(Canvas::screenSize(), axis);
  if (AlongAxis(rect._Max, axis) > 0) length = std::min(length, AlongAxis(rect._Max, axis));
  // Applied last, so the minimum wins: 150 with a maximum of 100 and a minimum of 120 becomes 120.
  return std::max(length, AlongAxis(rect._Min, axis));
}

// Keeps z, and leaves the transform untouched when nothing moves.
void MoveTo(Rect& rect, Vec2 to) {
  Vec3 at = rect.transform().localPosition();
  if (at.x != to.x || at.y != to.y) rect.transform().SetLocalPosition({to.x, to.y, at.z});
}

// An object without a rectangle gets one when there are interface elements below it.
Rect* RectOf(SceneObject& object) {
  if (Rect* own = object.Get<Rect>()) return own;
  return object.GetInChildren<Widget>() ? &object.Add<Rect>() : nullptr;
}

// Fills a slot with the first component of its type. A false result lets the caller try the next
// slot.
template <class T>
bool Take(Component& component, const Type& type, T*& part) {
  if (part || !type.Is(T::StaticType())) return false;
  part = static_cast<T*>(&component);
  return true;
}

}  // namespace

void Layout::Run(Rect& any) {
  // Starts at the root, or at a hidden branch: its parent skips it in its own layout, but gives it its room.
  Rect* top = &any;
  // With a canvas, the climb ends at the canvas's object, and objects on the way can get a
  // rectangle. Without one, it ends at the first parent that has none.
  Canvas* canvas = any.canvas();
  auto above = [&](Rect& rect) -> Rect* {
    SceneObject* parent = rect.object().parent();
    if (!canvas) return parent ? parent->Get<Rect>() : nullptr;
    return &rect.object() == &canvas->object() ? nullptr : RectOf(*parent);
  };
  Rect* parent = above(*top);
  while (parent && top->object().activeSelf() && !top->object().isDestroyed()) parent = above(*(top = parent));

  std::optional<Vec2> room;
  // This lays out the tree above first, so a hidden branch gets its room from current sizes. The
  // recursion ends because it starts higher up each time.
  if (parent) room = parent->size();
  bool isScreen = !parent && canvas && canvas->_Kind != Canvas::Kind::World;
  if (isScreen) room = Canvas::screenSize();
  // Lengths of Length::Screen can occur at any depth, so a new screen size marks the rectangles
  // below as well.
  if (isScreen && top->m_size != *room)
    for (Rect* rect : top->object().GetAllInChildren<Rect>()) rect->MarkLayout();
  if (parent && parent->m_parts.stack && IsArranged(top))
    room = *room - Vec2{Padding(parent->m_parts.stack->_Pad, kWidth), Padding(parent->m_parts.stack->_Pad, kHeight)};

  for (Axis axis : {kWidth, kHeight}) {
    Measure(*top, axis);
    // Without any room, as at the root of a world canvas, the content decides.
    float length = AlongAxis(top->m_contentSize, axis);
    if (room)
      length = isScreen ? AlongAxis(*room, axis) : LengthIn(*top, axis, AlongAxis(*room, axis), !IsArranged(top));
    AssignLength(*top, axis, length);
  }
  if (!parent || IsArranged(top)) return;
  // Half the room that is left, less the margin. In a room of 200, a size of 100 with a margin of
  // 10 gives 40: the right edge is then at 90, 10 from the parent's.
  Vec2 direction = DirectionTo(top->_Place), free = (*room - top->m_size) * 0.5f - top->_Margin;
  MoveTo(*top, {direction.x * free.x, direction.y * free.y});
}

void Layout::FindParts(Rect& rect) {
  Rect::Parts& parts = rect.m_parts;
  // Resets the slots but keeps the children's vector, whose memory is used again below.
  parts = {.children = std::move(parts.children)};
  for (const auto& owned : rect.object().components()) {
    Component& one = *owned;
    const Type& type = one.type();
    // The canvas is taken before the check for enabled ones: a disabled nested canvas must still
    // be known as one, so that its branch isn't shown as part of the outer canvas.
    if (&one == &rect || !one.alive() || Take(one, type, parts.canvas) || !one.enabled()) continue;
    Take(one, type, parts.image) || Take(one, type, parts.text) || Take(one, type, parts.stack) ||
        Take(one, type, parts.control) || Take(one, type, parts.group) || Take(one, type, parts.grid) ||
        Take(one, type, parts.scroll);
  }
  parts.children.clear();
  const Transform& place = rect.transform();
  parts.children.reserve(place.childCount());
  for (std::size_t i = 0; i < place.childCount(); ++i) {
    SceneObject& object = place.child(i).object();
    if (Rect* child = object.activeSelf() && !object.isDestroyed() ? RectOf(object) : nullptr)
      parts.children.push_back(child);
  }
}

void Layout::Measure(Rect& rect, Axis axis) {
  if (axis == kWidth) {
    // Nothing below has changed since the last measuring. m_isLaidOut stays as it is, which lets
    // the height pass skip the branch too.
    if (rect.m_version == rect.transform().treeVersion()) return;
    FindParts(rect);
    rect.m_isLaidOut = false;
  } else if (rect.m_isLaidOut) {
    // Still laid out after the width pass, so neither the content nor the width has changed.
    return;
  }
  for (Rect* child : rect.m_parts.children) Measure(*child, axis);
  AlongAxis(rect.m_contentSize, axis) = Bounded(rect, axis, ContentLength(rect, axis));
  // Read anew after the children were measured, since FindParts can add rectangles on the way.
  if (axis == kWidth) rect.m_version = rect.transform().treeVersion();
}

float Layout::ContentLength(Rect& rect, Axis axis) {
  const Rect::Parts& parts = rect.m_parts;
  // A text outweighs grid, stack and children. Its height needs m_size.x, which the width pass has
  // assigned by now.
  if (parts.text) return axis == kWidth ? parts.text->PreferredWidth() : parts.text->FitInto(rect.m_size.x);
  if (const Grid* grid = parts.grid) {
    int columns = std::max(grid->_Columns, 1), count = int(std::ranges::count_if(parts.children, IsArranged));
    // Rounds up: 7 children in 3 columns need 3 rows. The width counts all columns, even if there
    // are fewer children.
    int cells = axis == kWidth ? columns : (count + columns - 1) / columns;
    return float(cells) * AlongAxis(grid->_Cell, axis) + float(std::max(cells - 1, 0)) * grid->_Gap +
           Padding(grid->_Pad, axis);
  }
  const Stack* stack = parts.stack;
  float largest = 0, sum = 0, share = 0;
  int count = 0, filling = 0;
  for (const Rect* child : parts.children) {
    // A child as large as the screen would blow up its parents, and a placed child takes no room
    // in a stack.
    if ((stack && !IsArranged(child)) || LengthOf(*child, axis) == Length::Screen) continue;
    float wanted = AlongAxis(child->m_contentSize, axis);
    largest = std::max(largest, wanted + (stack ? 0 : 2 * AlongAxis(child->_Margin, axis)));
    ++count;
    if (LengthOf(*child, axis) != Length::Fill) sum += wanted;
    else share = std::max(share, wanted), ++filling;
  }
  if (!stack) return largest;
  // Filling children get equal shares, so each counts as much as the largest of them. A fixed 40
  // and two that want 30 and 50, with a gap of 10, need 40 + 2 * 50 + 2 * 10 = 160.
  float along = sum + share * float(filling) + stack->_Gap * float(std::max(count - 1, 0));
  return (RunsAlong(*stack, axis) ? along : largest) + Padding(stack->_Pad, axis);
}

// The length of a child that has the room to itself. With `bounded`, a child that fits its content gets no larger than
// the room, unless it is a canvas, which floats over everything else.
float Layout::LengthIn(const Rect& child, Axis axis, float room, bool bounded) {
  room = std::max(room - 2 * AlongAxis(child._Margin, axis), 0.0f);
  if (LengthOf(child, axis) == Length::Fill) return Bounded(child, axis, room);
  float wanted = AlongAxis(child.m_contentSize, axis);
  return bounded && !child.m_parts.canvas ? Bounded(child, axis, std::min(wanted, room)) : wanted;
}

void Layout::AssignLength(Rect& rect, Axis axis, float length) {
  // The same length on a finished rectangle changes nothing below it, so the branch is skipped.
  if (rect.m_isLaidOut && AlongAxis(rect.m_size, axis) == length) return;
  AlongAxis(rect.m_size, axis) = length;
  // After a new width, this makes the height pass measure the rectangle again, so that texts wrap
  // anew.
  rect.m_isLaidOut = false;
  const auto& parts = rect.m_parts;
  bool along = parts.stack && RunsAlong(*parts.stack, axis);
  // Settles the arranged children along the stack's direction; the loop below then leaves them
  // out.
  if (along) DistributeLength(rect, axis, length - Padding(parts.stack->_Pad, axis));
  for (Rect* child : parts.children) {
    // Where the view scrolls, the content gets its full length and may be larger than the view; on
    // the other axis it is held to the view.
    if (parts.scroll && parts.scroll->_Content == child) {
      bool scrolls = axis == kWidth ? parts.scroll->_Horizontal : parts.scroll->_Vertical;
      AssignLength(*child, axis,
                   scrolls ? AlongAxis(child->m_contentSize, axis) : LengthIn(*child, axis, length, true));
    } else if (!IsArranged(child) || (!parts.stack && !parts.grid)) {
      AssignLength(*child, axis, LengthIn(*child, axis, length, !IsArranged(child)));
    } else if (parts.grid) {
      AssignLength(*child, axis, AlongAxis(parts.grid->_Cell, axis));
    } else if (!along) {
      AssignLength(*child, axis, LengthIn(*child, axis, length - Padding(parts.stack->_Pad, axis), true));
    }
  }
  // Positions need both lengths, so they wait for the height pass.
  if (axis == kWidth) return;
  PlaceChildren(rect);
  rect.m_isLaidOut = true;
  // After PlaceChildren, so that the scroll offset has the last word on where the content lies.
  if (parts.scroll) parts.scroll->OnLaidOut();
  if (parts.control) parts.control->OnLaidOut();
}

// Distributes the length of a stack. Children with Length::Fill share what the others leave. In a row that is too
// narrow, those with Length::Fit shrink, large ones more than small ones.
void Layout::DistributeLength(Rect& rect, Axis axis, float room) {
  auto arranged = rect.m_parts.children | std::views::filter(IsArranged);
  // One gap too many at the start, since the loop takes one off for every child.
  float gap = rect.m_parts.stack->_Gap, left = room + gap, yielding = 0;
  int filling = 0;
  for (const Rect* child : arranged) {
    Length length = LengthOf(*child, axis);
    float wanted = AlongAxis(child->m_contentSize, axis);
    left -= gap + (length == Length::Fill ? 0 : wanted);
    if (length == Length::Fit) yielding += wanted - AlongAxis(child->_Min, axis);
    filling += length == Length::Fill;
  }
  // The part of its spare length that each Fit child gives up. Children of 90 and 30 without
  // minimums in a room of 100 lack 20 of 120, so each loses a sixth: 75 and 25 remain. Columns
  // don't shrink; they overflow.
  float lost = axis == kWidth && left < 0 && yielding > 0 ? std::min(-left / yielding, 1.0f) : 0;
  for (Rect* child : arranged) {
    float wanted = AlongAxis(child->m_contentSize, axis);
    float length = wanted;
    if (LengthOf(*child, axis) == Length::Fit) length -= (wanted - AlongAxis(child->_Min, axis)) * lost;
    // Divides what is left among those still to come, so what a limited child can't use goes to
    // later ones: with 300 for three and a maximum of 60 on the first, the others get 120 each.
    if (LengthOf(*child, axis) == Length::Fill) left -= length = Bounded(*child, axis, left / float(filling--));
    AssignLength(*child, axis, Bounded(*child, axis, length));
  }
}

// Free children without a stack or grid stay where they are.
void Layout::PlaceChildren(Rect& rect) {
  const Grid* grid = rect.m_parts.grid;
  Vec2 half = rect.m_size * 0.5f;
  // Counts arranged children alone, so a placed one leaves no hole in the grid.
  int cell = 0;
  for (Rect* child : rect.m_parts.children) {
    if (!IsArranged(child)) {
      Vec2 direction = DirectionTo(child->_Place), free = half - child->m_size * 0.5f - child->_Margin;
      MoveTo(*child, {direction.x * free.x, direction.y * free.y});
    } else if (grid) {
      auto [row, column] = std::div(cell++, std::max(grid->_Columns, 1));
      MoveTo(*child, {grid->_Pad.x - half.x + float(column) * (grid->_Cell.x + grid->_Gap) + grid->_Cell.x / 2,
                      half.y - grid->_Pad.w - float(row) * (grid->_Cell.y + grid->_Gap) - grid->_Cell.y / 2});
    }
  }
  if (rect.m_parts.stack && !grid) PlaceStack(rect);
}

void Layout::PlaceStack(Rect& rect) {
  const Stack& stack = *rect.m_parts.stack;
  auto arranged = rect.m_parts.children | std::views::filter(IsArranged);
  Vec2 half = rect.m_size * 0.5f, direction = DirectionTo(stack._Align);
  Area inner{Vec2{stack._Pad.x, stack._Pad.y} - half, half - Vec2{stack._Pad.z, stack._Pad.w}};
  int along = int(stack._Direction), across = 1 - along;
  // The middle, along one axis, of something this long when it is aligned within the padding.
  auto aligned = [&](int axis, float length) {
    return AlongAxis(inner.middle(), axis) + AlongAxis(direction, axis) * (AlongAxis(inner.size(), axis) - length) / 2;
  };
  // Starts at minus one gap because each child adds one. Columns run downwards, while y points up.
  float total = -stack._Gap, onwards = along == kWidth ? 1 : -1;
  for (const Rect* child : arranged) total += AlongAxis(child->m_size, along) + stack._Gap;
  // The edge where the first child begins. In a centered row, children of 40 and 60 with a gap of
  // 10 make 110: it begins at -55, and their middles are at -35 and 25.
  float next = aligned(along, total) - onwards * total / 2;
  for (Rect* child : arranged) {
    Vec2 at;
    AlongAxis(at, along) = next + onwards * AlongAxis(child->m_size, along) / 2;
    AlongAxis(at, across) = aligned(across, AlongAxis(child->m_size, across));
    MoveTo(*child, at);
    next += onwards * (AlongAxis(child->m_size, along) + stack._Gap);
  }
}

}  // namespace rt
