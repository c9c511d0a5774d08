#include "render/studio.h"

namespace studio {

INSTANTIATE_TEST_SUITE_P(Screen, AnyRendering, testing::Bool(),
                         [](auto& which) { return which.param ? "Drawn" : "None"; });

testing::AssertionResult Near(Color is, Color expected, float slack) {
  for (float apart : {is.r - expected.r, is.g - expected.g, is.b - expected.b, is.a - expected.a})
    if (!(std::abs(apart) <= slack))
      return testing::AssertionFailure() << fmt::format("it is {:.2f} {:.2f} {:.2f} {:.2f}", is.r, is.g, is.b, is.a);
  return testing::AssertionSuccess();
}

HeadlessRendering::HeadlessRendering() : camera(Make<Camera>({0, 0, -10})) {
  Graphics::SetDisplay(kDisplay);
  camera._Orthographic = true;
  camera._OrthographicSize = 4;
  camera._Background = kBlack;
}

HeadlessRendering::~HeadlessRendering() {
  EXPECT_EQ(log.errors(), std::vector<std::string>());
}

MeshRenderer& HeadlessRendering::Thing(Part::Shape shape, Vec3 at, Vec3 size, Color color, Material* material) {
  auto& thing = Make<MeshRenderer>(at);
  thing.transform().SetLocalScale(size);
  thing._Mesh = &Mesh::Of(shape);
  thing._Color = color;
  if (material) thing._Materials = {material};
  return thing;
}

MeshRenderer& HeadlessRendering::Square(Vec3 at, Color color, const char* shader) {
  return Thing(Part::Shape::Quad, at, {2, 2, 1}, color, MaterialOf(shader));
}

Material* HeadlessRendering::MaterialOf(const char* shader) {
  auto material = std::make_unique<Material>();
  Material* kept = material.get();
  kept->shader = Shader::Find(shader);
  EXPECT_TRUE(kept->shader) << shader;
  Resources::TakeOwnership(std::move(material));
  return kept;
}

void HeadlessRendering::AddShader(const std::string& name, const std::string& members) {
  AddFile("Shaders/" + name + ".asset.json",
          fmt::format(R"({{"class": "rt.Shader", "name": "{}", "lit": false, "outline": false, {}}})", name, members));
}

SceneObject& HeadlessRendering::Spawn(const std::string& json) {
  std::string path = fmt::format("spawned{}", ++m_files);
  AddFile(path + ".object.json", json);
  auto* original = Resources::Load<SceneObject>(path);
  if (!original) throw std::runtime_error(log.errors().at(0));
  return *world.Copy(*original);
}

void HeadlessRendering::LookDownFrom(Vec3 eye) {
  camera._Orthographic = false;
  camera.transform().SetPlace(eye, Quat::Look(-eye));
}

Color Rendering::At(Vec3 point) const {
  Vec3 pixel = camera.WorldToScreen(point);
  return Graphics::Screenshot(Graphics::display().width)->Pixel(int(pixel.x), int(pixel.y));
}

}  // namespace studio
