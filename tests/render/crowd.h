#pragma once

#include "runtime/render/camera.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

namespace studio {

// 1,000 lit things of 20 materials, each material with a texture of its own, and a camera that sees them all.
inline std::vector<rt::MeshRenderer*> MakeCrowd(rt::Camera& camera) {
  using Shape = rt::Part::Shape;
  camera._Orthographic = false;
  camera.transform().SetPlace({0, 30, -11}, rt::Quat::Euler(70, 0, 0));
  std::vector<rt::Material*> materials;
  for (int i = 0; i < 20; ++i) {
    auto texture = std::make_unique<rt::Texture>(4, 4);
    auto material = std::make_unique<rt::Material>();
    texture->Fill({float(i) / 20, 0.5f, 0.5f, 1});
    material->SetMainTexture(texture.get());
    materials.push_back(material.get());
    rt::Resources::TakeOwnership(std::move(texture));
    rt::Resources::TakeOwnership(std::move(material));
  }
  std::vector<rt::MeshRenderer*> crowd;
  for (std::size_t i = 0; i < 1000; ++i) {
    auto& thing = rt::World::current().Create("thing").Add<rt::MeshRenderer>();
    thing.transform().SetPosition(rt::Vec3{float(i % 32) - 16, 0, float(i / 32) - 16} * 0.7f);
    thing.transform().SetLocalScale(rt::kOne * 0.5f);
    thing._Mesh = &rt::Mesh::Of(std::array{Shape::Box, Shape::Wedge, Shape::Roof, Shape::Lump}[i % 4]);
    thing._Materials = {materials[i % 20]};
    crowd.push_back(&thing);
  }
  return crowd;
}

}  // namespace studio
