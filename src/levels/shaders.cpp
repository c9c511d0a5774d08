#include "levels/shaders.h"

#include "data/global_params.h"
#include "runtime/render/graphics.h"

namespace rpg {

using rt::Graphics;

void Shaders::Init() {
  Graphics::globals().SetKeyword("VALD_EDITOR_MODE", false);
  Graphics::globals().Set("_EditorAmbient", rt::Color{100, 100, 100, 1});
  SetShaderParams(false, false, false, false);
}

void Shaders::SetShaderParams(bool dungeon, bool interior, bool storyComplete, bool gloamfen) {
  const GlobalParams& all = GlobalParams::instance();
  const GlobalParams::Lights& outside =
      storyComplete && !interior && !gloamfen ? all._LightsStoryComplete : all._Lights;
  const GlobalParams::Lights& lights = dungeon ? all._LightsDungeon : outside;
  const GlobalParams::XRayMaterials& xray = all._XRayMaterials;
  const float reach = xray.maxDist - xray.minDist;

  rt::ShaderValues& globals = Graphics::globals();
  globals.SetKeyword("VALD_XRAY", !dungeon);
  globals.Set("_MaxLightsIntensity", lights.maxIntensity);
  SetAmbientColor(lights.ambient);
  globals.Set("_Outline", all._OutlineMaterials.width);
  globals.Set("_XRayColor", xray.color);
  globals.Set("_XRayParams", rt::Vec4{xray.minDist, reach, reach > 0 ? 1 / reach : 0, 0});
  globals.Set("_DungeonWallParams", rt::Vec4{1, 1, 1, 1});
  globals.Set("_SepiaColorMatrix", all._Map.sepiaColorMatrix);
}

void Shaders::SetAmbientColor(rt::Color color) {
  Graphics::globals().Set("_Ambient", color);
}

void Shaders::SetHeroPlaces(std::span<const rt::Vec4> places) {
  Graphics::globals().Set("_HeroPlaces", places);
}

int Shaders::highlightColor() {
  return rt::ShaderProperty("_HighlightColor").id();
}

}  // namespace rpg
