#include "render/studio.h"

namespace studio {

using Shape = Part::Shape;

TEST_F(HeadlessRendering, MeshShapesMatchRequestedSizeAndFaceOutwards) {
  for (auto& [name, number] : TypeOf<Shape>().enumerators) {
    Mesh whole;
    whole.Add({.shape = Shape(number), .size = {2, 0.5f, 3}, .at = {5, 0, 0}, .round = 0.6f, .mirror = true});
    whole.Changed();
    for (float error : {0.0f, 0.004f, 0.02f, 0.07f}) {
      SCOPED_TRACE(fmt::format("{} within {}", name, error));
      const Mesh& mesh = whole.Lod(error);
      Vec3 box{6, name == "Plane" ? 0 : 0.25f, name == "Quad" ? 0 : 1.5f};
      EXPECT_LT(Distance(mesh.bounds().extents, box), name == "Lump" ? 0.4f : 0.1f + error);
      const std::vector<std::uint32_t>& indices = mesh.submeshes[0].indices;
      float volume = 0;
      int inwards = 0;
      Vec3 open;  // the faces of a closed body cancel out
      for (std::size_t i = 0; i < indices.size(); i += 3) {
        Vec3 a = mesh.vertices[indices[i]];
        Vec3 face = Cross(mesh.vertices[indices[i + 1]] - a, mesh.vertices[indices[i + 2]] - a);
        volume += Dot(a, face) / 6;
        open += face;
        inwards +=
            Dot(face, mesh.normals[indices[i]] + mesh.normals[indices[i + 1]] + mesh.normals[indices[i + 2]]) < -1e-5f;
      }
      EXPECT_EQ(inwards, 0);
      EXPECT_EQ(volume > 0.5f && open.Length() < 0.01f, name != "Plane" && name != "Quad");
    }
  }
}

TEST_F(HeadlessRendering, ManuallyChangedMeshHasNoLevelsOfDetail) {
  Mesh mesh = Mesh::Of(Shape::Sphere);
  EXPECT_LT(mesh.Lod(0.05f).triangleCount(), mesh.triangleCount() / 4);
  mesh.colors[0] = kRed;
  mesh.Changed();
  EXPECT_EQ(&mesh.Lod(0.05f), &mesh);
}

TEST_F(Rendering, ShapesGetMoreSidesWhenLargerOnScreen) {
  Graphics::SetDisplay({.width = 720, .height = 720, .samples = 0, .offscreen = true});
  MeshRenderer& ball = Thing(Shape::Sphere, {}, kOne, kRed, MaterialOf("Unlit"));
  ball._CastShadow = false;
  auto trianglesFrom = [&](float distance) {
    LookDownFrom({0, 0, -distance});
    Step();
    return std::size_t(Graphics::counts().triangles);
  };
  std::size_t all = ball._Mesh->triangleCount();
  EXPECT_EQ(trianglesFrom(2), all);
  EXPECT_LT(trianglesFrom(40), all / 4);
  ball.transform().SetLocalScale(kOne * 20);
  EXPECT_EQ(trianglesFrom(40), all);
}

}  // namespace studio
