// Draws templates of content side by side into a picture, without a screen:
//   build/release/look picture.png Figures/hero Figures/chest ...
#include <fstream>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

int main(int count, char** arguments) {
  if (count < 3) return rt::LogError("look picture.png template..."), 1;
  rt::Peer peer;
  rt::Peer::Scope scope(peer);
  if (!rt::Graphics::Open({.width = 1280, .height = 640, .offscreen = true})) return 1;
  rt::Graphics::globals().Set("_Outline", 1.0f);
  rt::World& world = rt::World::current();

  // In a row on the ground, each as wide as it is.
  rt::Bounds all{{}, {0, 0.5f, 0}};
  float edge = 0;
  for (int i = 2; i < count; ++i) {
    auto* original = rt::Resources::Load<rt::SceneObject>(arguments[i]);
    if (!original) return rt::LogError("there is no template {}", arguments[i]), 1;
    rt::SceneObject& figure = *world.Copy(*original, {}, {});
    std::optional<rt::Bounds> bounds;
    for (rt::Renderer* part : figure.GetAllInChildren<rt::Renderer>()) {
      if (bounds) bounds->Add(part->bounds());
      else bounds = part->bounds();
    }
    if (!bounds) continue;
    figure.transform().SetPosition({edge - bounds->min().x, 0, -bounds->center.z});
    edge += bounds->size().x + 0.4f;
    all.Add(rt::Vec3{edge - 0.4f, bounds->max().y, bounds->extents.z});
    all.Add(rt::Vec3{0, 0, -bounds->extents.z});
  }
  auto& ground = world.Create("ground").Add<rt::MeshRenderer>();
  ground._Mesh = &rt::Mesh::Of(rt::Part::Shape::Plane);
  ground._Color = {0.50f, 0.56f, 0.38f, 1};
  ground.transform().SetLocalScale({200, 1, 200});

  auto& camera = world.Create("camera").Add<rt::Camera>();
  camera._FieldOfView = 30;
  camera._Background = {0.62f, 0.72f, 0.8f, 1};
  float distance = std::max(all.extents.x / 2, all.extents.y) / std::tan(15 * rt::kToRadians) * 1.15f + all.extents.z;
  rt::Quat turn = rt::Quat::Euler(22, 0, 0);
  camera.transform().SetPlace(all.center - turn * rt::kForward * distance, turn);
  world.Frame(0.02f);
  std::ofstream(arguments[1], std::ios::binary) << rt::Graphics::Screenshot(1280)->ToPng();
}
