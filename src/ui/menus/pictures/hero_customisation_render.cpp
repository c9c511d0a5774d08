/*
 * Collects the marks of a look's layers into one list, back to front, and paints that list twice
 * into a new texture: first enlarged in ink, then in its own colours. A layer whose picture
 * doesn't load is left out.
 */
#include "ui/menus/pictures/hero_customisation_render.h"

#include "engine/resource_helper.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"

namespace rpg::ui {

std::unique_ptr<rt::Texture> HeroCustomisationRender::Render(const gameitem::Hero::Customisation& look, int textureSize,
                                                             int head, int headVariation) {
  std::vector<rt::Mark> marks;
  auto add = [&](std::string_view layer, long long number, std::string variation = {}) {
    auto path = fmt::format("UI/HeroCustom/HeroCustom_{}{}{}", layer, number, variation);
    if (const auto* picture = vald::engine::ResourceHelper::Load<rt::Texture>(path))
      marks.insert(marks.end(), picture->marks().begin(), picture->marks().end());
  };
  // The look counts from 0, the pictures from 1: body 0 loads HeroCustom_body1.
  add("body", look.body + 1LL);
  if (head >= 1) {
    add("head", head, fmt::format("_{}", headVariation));
  } else {
    add("face", look.mask + 1LL);
    add("hair", look.hair + 1LL);
    add("glasses", look.glasses + 1LL);
  }

  constexpr float kOutline = 0.014f;
  constexpr rt::Color kInk{0.16f, 0.1f, 0.07f, 1};
  auto picture = std::make_unique<rt::Texture>(textureSize, textureSize);
  picture->clamp = picture->mipmaps = true;
  // Every outline goes down before the first coloured mark, so one shape's ink doesn't cover
  // another's colours.
  for (rt::Mark outline : marks) {
    // The size grows by 0.028 each way, a triangle's by 0.056.
    outline.size =
        outline.size + rt::Vec2{2, 2} * (outline.shape == rt::Mark::Shape::Triangle ? 2 * kOutline : kOutline);
    outline.color = kInk;
    outline.below = {};
    outline.PaintOn(*picture);
  }
  for (const rt::Mark& mark : marks) mark.PaintOn(*picture);
  picture->Upload();
  return picture;
}

}  // namespace rpg::ui
