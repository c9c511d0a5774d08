// Shows templates of content side by side, for whoever writes them:
//   build/release/look [options] Figures/hero Figures/chest ...
//     --picture FILE    draws them into a PNG file, without a screen; otherwise they turn in a window
//     --ground PATH     the material that they stand on (Materials/grass)
//     --tilt DEGREES    how steeply the camera looks down (30)
//     --turn DEGREES    how they are turned; at 180 they face the camera (160)
//     --seconds TIME    how long effects have run before the picture is taken (1)
//     --night           no light but their own
//     --light-way       as they are drawn without a graphics card
// Templates of the interface are shown over that, opened and localised:
//     --size WxH        of the picture (1600x900)
//     --language CODE   (en)
//     --show NAME       makes the objects of this name active, and all above them
//   Controls named Hovered, Pressed, Selected and Typing are shown so, as on UI/sheet.
#include <chrono>
#include <fstream>
#include <map>

#include "data/localization.h"
#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "runtime/render/light.h"
#include "runtime/render/post_effects.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/font.h"
#include "runtime/ui/rect.h"
#include "ui/framework/widgets/layout_components.h"

namespace {

using namespace rt;

// Puts a copy to the right of `all`, and widens that by it.
SceneObject& AddToRow(const SceneObject& original, float turn, Bounds& all) {
  SceneObject& figure = *World::current().Copy(original, {}, Quat::Euler(0, turn, 0));
  Bounds own{kUp * 0.5f, {0.4f, 0.5f, 0.4f}};
  for (MeshRenderer* part : figure.GetAllInChildren<MeshRenderer>()) own.Add(part->bounds());
  Vec3 shift{all.max().x + 0.2f - own.min().x, 0, 0};
  figure.transform().SetPosition(shift);
  all.Add(Bounds{own.center + shift, own.extents});
  return figure;
}

void AddToScreen(const SceneObject& original, const std::string& shown) {
  World& world = World::current();
  SceneObject* screen = original.Get<Canvas>() ? nullptr : world.Copy(*Resources::Load<SceneObject>("UI/Kit/screen"));
  SceneObject& window = *world.Copy(original, screen ? &screen->transform() : nullptr);
  if (!window.Get<rpg::ui::AutoLocalization>()) rpg::Localization::LocalizeUI(&window);
  window.SetActive(true);
  if (SceneObject* veil = window.Find("Veil")) veil->SetActive(true);
  window.Visit([&](SceneObject& object) {
    const std::string& name = object.name();
    if (name == shown)
      for (SceneObject* above = &object; above; above = above->parent()) above->SetActive(true);
    Control* control = object.Get<Control>();
    if (!control) return false;
    if (name == "Hovered" || name == "Pressed") control->OnPointerEnter({});
    if (name == "Pressed") control->OnPointerDown({});
    if (name == "Selected") control->Select();
    if (auto* field = object.Get<TextField>(); field && name == "Typing") field->Type("Странник");
    return false;
  });
}

void AddGround(const std::string& material) {
  auto& ground = World::current().Create("ground").Add<MeshRenderer>();
  ground._Mesh = &Mesh::Of(Part::Shape::Plane);
  ground._Materials = {Resources::Load<Material>(material)};
  ground.transform().SetLocalScale({400, 1, 400});
}

void AddCamera(const Bounds& all, float tilt) {
  auto& camera = World::current().Create("camera").Add<Camera>();
  camera._FieldOfView = 30;
  camera._Background = {0.62f, 0.74f, 0.85f, 1};
  Quat look = Quat::Euler(tilt, 0, 0);
  Vec3 up = look * kUp;
  float half = std::max(all.extents.x / camera.aspect(), all.extents.y * up.y + all.extents.z * up.z);
  float distance = half / std::tan(camera._FieldOfView / 2 * kToRadians) * 1.12f;
  camera.transform().SetPlace(all.center - look * kForward * distance, look);
  auto& effects = camera.object().Add<PostEffects>();
  effects._Grading.emplace();
  effects._Bloom.emplace();
}

void TurnInWindow(const std::vector<Ref<SceneObject>>& figures) {
  World& world = World::current();
  for (auto last = std::chrono::steady_clock::now(); !world.quitting();) {
    auto now = std::chrono::steady_clock::now();
    world.Frame(std::chrono::duration<float>(now - std::exchange(last, now)).count());
    Quat step = Quat::Euler(0, Clock::current().delta() * 20, 0);
    for (auto& figure : figures)
      if (figure) figure->transform().SetRotation(step * figure->transform().rotation());
  }
}

}  // namespace

int main(int count, char** arguments) {
  std::map<std::string, std::string> options{
      {"--picture", ""},  {"--ground", "Materials/grass"}, {"--tilt", "30"},     {"--turn", "160"},
      {"--seconds", "1"}, {"--size", "1600x900"},          {"--language", "en"}, {"--show", ""}};
  auto number = [&](const char* option) { return std::strtof(options[option].c_str(), nullptr); };
  std::vector<std::string> paths;
  bool night = false, lightWay = false;
  for (int i = 1; i < count; ++i) {
    std::string word = arguments[i];
    if (word == "--night") night = true;
    else if (word == "--light-way") lightWay = true;
    else if (options.contains(word) && i + 1 < count) options[word] = arguments[++i];
    else paths.push_back(word);
  }
  if (paths.empty()) {
    LogError(
        "look [--picture FILE] [--ground PATH] [--tilt N] [--turn N] [--seconds N] [--night] [--light-way] [--size "
        "WxH] [--language "
        "CODE] [--show NAME] TEMPLATE...");
    return 1;
  }

  Peer peer;
  Peer::Scope scope(peer);
  const std::string& picture = options["--picture"];
  Display display{.title = "look",
                  .width = 1600,
                  .height = 900,
                  .frameCap = 60,
                  .lightWay = lightWay,
                  .offscreen = !picture.empty()};
  std::sscanf(options["--size"].c_str(), "%dx%d", &display.width, &display.height);
  Graphics::SetDisplay(display);
  const std::string& language = options["--language"];
  rpg::Localization::Init(language, {}, Resources::Load<Font>("Game/Fonts/" + language));
  std::vector<Ref<SceneObject>> figures;
  Bounds all;
  for (const std::string& path : paths) {
    auto* original = Resources::Load<SceneObject>(path);
    if (!original) {
      LogError("there is no template {}", path);
      return 1;
    }
    if (original->Get<Rect>()) AddToScreen(*original, options["--show"]);
    else figures.emplace_back(&AddToRow(*original, number("--turn"), all));
  }
  if (figures.empty()) all.extents = {6, 1, 6};
  AddGround(options["--ground"]);
  AddCamera(all, number("--tilt"));
  if (night) Graphics::globals().Set(Lighting::current().names.ambient, Color{0.07f, 0.09f, 0.2f, 1});

  constexpr float kStep = 0.02f;
  while (display.offscreen && Clock::current().unscaledTime < number("--seconds")) World::current().Frame(kStep);
  if (!Graphics::Open(display)) return 1;
  if (!display.offscreen) TurnInWindow(figures);
  else if (!(std::ofstream(picture, std::ios::binary) << Graphics::Screenshot(display.width)->ToPng() << std::flush)) {
    LogError("{} can't be written", picture);
    return 1;
  }
}
