// Shows templates of content side by side, for whoever writes them:
//   build/release/look [options] Figures/hero Figures/chest ...
//     --picture FILE    draws them into a PNG file, without a screen; otherwise they turn in a window
//     --ground PATH     the material that they stand on (Materials/grass)
//     --tilt DEGREES    how steeply the camera looks down (30)
//     --turn DEGREES    how they are turned; at 180 they face the camera (160)
//     --seconds TIME    how long effects have run before the picture is taken (1)
//     --night           no light but their own
//     --low-quality     as the simpler graphics of the options show them
//     --clip PATH       a strip: each template in the poses of this clip, from left to right
//     --poses COUNT     of a strip (8)
//   A figure is dressed by what follows its path, each piece with the name of the object that gets it:
//     Figures/hero,_HatPoint=Hats/hat_hood,_HeroRenderer=Materials/hero_2
// A location ("Locations/level_woods") is shown whole, from above:
//     --at ROW,COLUMN   as the hero's camera sees it when he stands on that cell of its plan, counted from 1. So is a
//                       room of a dungeon ("Dungeons/Archive/entrance")
// Templates of the interface are shown over that, opened and localised:
//     --size WxH        of the picture (1600x900)
//     --language CODE   (en)
//     --show NAME       makes the objects of this name active, and all above them
//   Controls named Hovered, Pressed, Selected and Typing are shown so, as on UI/sheet.
#include <chrono>
#include <fstream>
#include <map>
#include <sstream>

#include "data/localization.h"
#include "levels/level_base.h"
#include "levels/plans/land.h"
#include "runtime/anim/animator.h"
#include "runtime/anim/clip_player.h"
#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/dungeon/dungeon_room.h"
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
#include "shell/settings.h"
#include "stage/hero_camera.h"
#include "stage/terrain_areas.h"

namespace {

using namespace rt;

// `outfit` is a list of NAME=PATH. False, with a line in the log, when a piece or its place is missing.
bool Dress(SceneObject& figure, const std::string& outfit) {
  std::istringstream list(outfit);
  for (std::string name, path; std::getline(list, name, '=') && std::getline(list, path, ',');) {
    SceneObject* place = nullptr;
    figure.Visit([&](SceneObject& object) { return object.name() == name && (place = &object); });
    auto* piece = Resources::Load<SceneObject>(path);
    auto* material = Resources::Load<Material>(path);
    if (place && piece) {
      World::current().Copy(*piece, &place->transform());
    } else if (place && material && place->Get<Renderer>()) {
      place->Get<Renderer>()->SetSharedMaterial(material);
    } else {
      LogError("{} can't be put on {}", path, name);
      return false;
    }
  }
  return true;
}

// Moves a figure to the right of `all`, and widens that by it.
void AddToRow(SceneObject& figure, Bounds& all) {
  Bounds own{kUp * 0.5f, {0.4f, 0.5f, 0.4f}};
  for (MeshRenderer* part : figure.GetAllInChildren<MeshRenderer>()) own.Add(part->bounds());
  Vec3 shift{all.max().x + 0.2f - own.min().x, 0, 0};
  figure.transform().SetPosition(shift);
  all.Add(Bounds{own.center + shift, own.extents});
}

// Holds a figure in one of `count` poses that are spread evenly over a clip. A loop's end is its start again.
void HoldPose(SceneObject& figure, AnimationClip& clip, int index, int count) {
  if (auto* animator = figure.Get<Animator>()) animator->SetEnabled(false);
  auto& player = figure.Add<ClipPlayer>();
  player._Clip = &clip;
  player.Sample(clip.length * float(index) / float(std::max(1, clip.loop ? count : count - 1)));
}

void AddToScreen(const SceneObject& original, const std::string& shown) {
  World& world = World::current();
  SceneObject* screen = original.Get<Canvas>() ? nullptr : world.Copy(*Resources::Load<SceneObject>("UI/Kit/screen"));
  SceneObject& window = *world.Copy(original, screen ? &screen->transform() : nullptr);
  rpg::Localization::LocalizeUI(&window);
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

Camera& AddCamera() {
  auto& camera = World::current().Create("camera").Add<Camera>();
  camera._Background = {0.62f, 0.74f, 0.85f, 1};
  auto& effects = camera.object().Add<PostEffects>();
  effects._Grading = rt::PostEffects::Grading();
  effects._Bloom = rt::PostEffects::Bloom();
  return camera;
}

void ShowWhole(const Bounds& all, float tilt) {
  Camera& camera = AddCamera();
  camera._FieldOfView = camera.aspect() > 3 ? 24 / camera.aspect() : 30;  // a strip is seen from afar, all of it alike
  Quat look = Quat::Euler(tilt, 0, 0);
  Vec3 up = look * kUp;
  float half = std::max(all.extents.x / camera.aspect(), all.extents.y * up.y + all.extents.z * up.z);
  float distance = half / std::tan(camera._FieldOfView / 2 * kToRadians) * 1.12f;
  camera.transform().SetPlace(all.center - look * kForward * distance, look);
}

void ShowAsHero(Vec3 place) {
  World& world = World::current();
  App::settings().graphics.effects = App::settings().graphics.colorGrading = true;  // as a new game has them
  world.Copy(*Resources::Load<SceneObject>("Figures/wanderer"), place, Quat::Euler(0, 150, 0));
  world.Copy(*Resources::Load<SceneObject>("Core/HeroCamera"))->Get<rpg::HeroCamera>()->Reset(place);
}

bool ShowLocation(const SceneObject& original, const std::string& at) {
  SceneObject& location = *World::current().Copy(original);
  auto* level = location.GetInChildren<rpg::LevelBase>();
  auto* map = location.GetInChildren<rpg::TerrainAreas>();
  auto* room = location.Get<DungeonRoom>();
  if (!map && !room) {
    LogError("{} has no plan", original.name());
    return false;
  }
  if (level && level->_OverrideAmbientLight)
    Graphics::globals().Set(Lighting::current().names.ambient, level->_AmbientLightColor);

  const Bounds all = map ? map->terrainBounds : Bounds{(room->_Min + room->_Max) / 2, (room->_Max - room->_Min) / 2};
  int row = 0, column = 0;
  std::sscanf(at.c_str(), "%d,%d", &row, &column);
  Vec3 place = rpg::plans::Cell{column - 1, -row}.center() + kForward * all.max().z;
  bool inside = all.Contains(place);
  if (at.empty()) ShowWhole(all, 89.9f);
  else if (inside) ShowAsHero(place);
  else LogError("the plan has no cell {}", at);
  return at.empty() || inside;
}

void TurnInWindow(const std::vector<Ref<SceneObject>>& figures) {
  World& world = World::current();
  for (auto last = std::chrono::steady_clock::now(); !world.isQuitting();) {
    auto now = std::chrono::steady_clock::now();
    world.Frame(std::chrono::duration<float>(now - std::exchange(last, now)).count());
    Quat step = Quat::Euler(0, Clock::current().delta() * 20, 0);
    for (auto& figure : figures)
      if (figure) figure->transform().SetRotation(step * figure->transform().rotation());
  }
}

}  // namespace

int main(int count, char** arguments) {
  std::map<std::string, std::string> options{{"--picture", ""},    {"--ground", "Materials/grass"},
                                             {"--tilt", "30"},     {"--turn", "160"},
                                             {"--seconds", "1"},   {"--size", "1600x900"},
                                             {"--language", "en"}, {"--show", ""},
                                             {"--at", ""},         {"--clip", ""},
                                             {"--poses", "8"}};
  auto number = [&](const char* option) { return std::strtof(options[option].c_str(), nullptr); };
  std::vector<std::string> paths;
  bool night = false, lowQuality = false;
  for (int i = 1; i < count; ++i) {
    std::string word = arguments[i];
    if (word == "--night") night = true;
    else if (word == "--low-quality") lowQuality = true;
    else if (options.contains(word) && i + 1 < count) options[word] = arguments[++i];
    else paths.push_back(word);
  }
  if (paths.empty()) {
    LogError(
        "look [--picture FILE] [--ground PATH] [--tilt N] [--turn N] [--seconds N] [--night] [--low-quality] "
        "[--clip PATH] [--poses N] [--size WxH] [--language CODE] [--show NAME] [--at ROW,COLUMN] TEMPLATE... | "
        "LOCATION");
    return 1;
  }

  Peer peer;
  Peer::Scope scope(peer);
  const std::string& picture = options["--picture"];
  Display display{.title = "look",
                  .width = 1600,
                  .height = 900,
                  .maxFrameRate = 60,
                  .lowQuality = lowQuality,
                  .offscreen = !picture.empty()};
  std::sscanf(options["--size"].c_str(), "%dx%d", &display.width, &display.height);
  Graphics::SetDisplay(display);
  const std::string& language = options["--language"];
  rpg::Localization::Init(language, {}, Resources::Load<Font>("Game/Fonts/" + language));
  std::vector<Ref<SceneObject>> figures;
  Bounds all;
  const std::string& clipPath = options["--clip"];
  auto* clip = clipPath.empty() ? nullptr : Resources::Load<AnimationClip>(clipPath);
  if (!clip && !clipPath.empty()) {
    LogError("there is no clip {}", clipPath);
    return 1;
  }
  const int poses = clip ? int(number("--poses")) : 1;
  const std::string& at = options["--at"];
  auto* scene = Resources::Load<SceneAsset>(paths[0]);
  auto* room = scene || at.empty() ? nullptr : Resources::Load<SceneObject>(paths[0]);
  auto* location = scene ? &scene->root() : room && room->Get<DungeonRoom>() ? room : nullptr;
  if (location && !ShowLocation(*location, at)) return 1;
  if (location) paths.clear();
  for (const std::string& word : paths) {
    std::string path = word.substr(0, word.find(',')), outfit = word.substr(std::min(word.size(), path.size() + 1));
    auto* original = Resources::Load<SceneObject>(path);
    if (!original) {
      LogError("there is no template {}", path);
      return 1;
    }
    if (original->Get<Rect>()) {
      AddToScreen(*original, options["--show"]);
      continue;
    }
    for (int pose = 0; pose < poses; ++pose) {
      SceneObject& figure = *World::current().Copy(*original, {}, Quat::Euler(0, number("--turn"), 0));
      if (!Dress(figure, outfit)) return 1;
      if (clip) HoldPose(figure, *clip, pose, poses);
      AddToRow(figure, all);
      figures.emplace_back(&figure);
    }
  }
  if (figures.empty()) all.extents = {6, 1, 6};
  if (!location) {
    AddGround(options["--ground"]);
    ShowWhole(all, number("--tilt"));
  }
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
