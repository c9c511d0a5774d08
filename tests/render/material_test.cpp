#include <regex>

#include "render/studio.h"

namespace studio {

TEST_F(HeadlessRendering, EachPeerHasItsOwnGlobalShaderValues) {
  ShaderValues& globals = Graphics::globals();
  std::vector<Vec4> list(12, {1, 2, 3, 4});
  Matrix4 matrix = Matrix4::Compose(kUp, {}, kOne);
  globals.Set("_Count", 8);
  globals.Set("_Share", 2.5f);
  globals.Set("_Tint", Color{100, 100, 100, 1});
  globals.Set(ShaderProperty(ShaderProperty("_List").id()), list);
  globals.Set("_Matrix", matrix);
  for (bool on : {true, true, false}) {
    globals.SetKeyword("WORD", on);
    EXPECT_EQ(globals.HasKeyword("WORD"), on);
  }
  EXPECT_EQ(globals.Get<float>("_Count"), 8);
  EXPECT_EQ(globals.Get<int>("_Share"), 2);
  EXPECT_EQ(globals.Get<Vec4>("_Tint"), (Vec4{100, 100, 100, 1}));
  EXPECT_EQ(globals.Get<std::vector<Vec4>>("_List"), list);
  EXPECT_EQ(globals.Get<Matrix4>("_Matrix"), matrix);
  EXPECT_EQ(globals.Get<float>("_Matrix"), 0);

  Peer other;
  Peer::Scope running(other);
  EXPECT_TRUE(Graphics::globals().empty());
}

TEST_F(HeadlessRendering, ChangedMaterialAffectsOnlyItsObject) {
  Material *shared = Resources::Load<Material>("Materials/wall"), *other = MaterialOf("Unlit");
  MeshRenderer& thing = Thing(Part::Shape::Box, {}, kOne, kRed, shared);
  Ref<Material> own = thing.material();
  own->Set("_Alpha", 0.5f);
  thing.SetSharedMaterial(own.get());
  EXPECT_EQ(thing.material(), own.get());
  EXPECT_EQ(thing.sharedMaterial(), shared);
  EXPECT_TRUE(own->HasKeyword("VALD_HEROTRANSPARENT_ON"));
  EXPECT_EQ(own->texture("_Pattern"), Resources::Load<Texture>("Textures/bricks"));
  EXPECT_FALSE(shared->Find("_Alpha"));

  thing.SetSharedMaterial(other);
  EXPECT_FALSE(own);
  EXPECT_EQ(thing.material()->shader, other->shader);
  thing.SetSharedMaterial(nullptr);
  EXPECT_FALSE(thing.material());
}

TEST_F(Rendering, ShaderValuesOfRendererOverrideMaterialAndGlobal) {
  AddShader("Apart", R"("parameters": ["vec4 _Paint"], "surface": ["color.rgb = _Paint.rgb;"])");
  AddShader("Together", R"("perObject": ["_Paint"], "surface": ["color.rgb = _Paint.rgb;"])");
  for (const char* shader : {"Apart", "Together"}) {
    Graphics::globals().ClearValues();
    MeshRenderer &left = Square({-2, 0, 0}, kRed, shader), &right = Square({2, 0, 0}, kRed, shader);
    left.material()->Set("_Paint", kGreen);
    EXPECT_COLOR(At({-2, 0, 0}), kGreen);
    EXPECT_COLOR(At({2, 0, 0}), kBlack) << "what is not set is 0, not the last material's";
    Graphics::globals().Set("_Paint", kBlue);
    left.values.Set("_Paint", kRed);
    EXPECT_COLOR(At({-2, 0, 0}), kRed);
    EXPECT_COLOR(At({2, 0, 0}), kBlue);
    left.values.ClearValues();
    EXPECT_COLOR(At({-2, 0, 0}), kGreen);
    Step();
    EXPECT_EQ(Graphics::counts().drawCalls, shader == std::string("Apart") ? 2 : 1);
    for (MeshRenderer* square : {&left, &right}) square->SetEnabled(false);
  }
}

TEST_F(Rendering, EveryValueTypeAndKeywordReachesShader) {
  AddShader("Kinds", R"(
    "parameters": ["float _Real", "int _Whole", "vec4 _List[3]", "mat4 _Matrix", "sampler2D _Mask"],
    "keywords": ["FULL", "MASKED"],
    "surface": ["color.rgb = vec3(_Real * _Whole / 8, _List[2].y, _Matrix[3].x);",
                "#ifdef FULL", "color.b = 1;", "#endif",
                "#ifdef MASKED", "color *= texture(_Mask, uv).a;", "#endif"])");
  Material& material = *Square({}, kRed, "Kinds").material();
  Texture mask(1, 1, Texture::Format::Alpha8);
  mask.Fill({0, 0, 0, 0.5f});
  material.Set("_Real", 2);
  material.Set("_Whole", 2.0f);
  material.Set("_List", std::vector<Vec4>{{}, {}, {0, 1, 0, 0}, {}});
  material.Set("_Matrix", Matrix4::Compose({0.25f, 0, 0}, {}, kOne));
  material.Set("_Mask", &mask);
  EXPECT_COLOR(At({}), {0.5f, 1, 0.25f, 1});
  Graphics::globals().SetKeyword("FULL", true);
  material.SetKeyword("MASKED", true);
  EXPECT_COLOR(At({}), {0.25f, 0.5f, 0.5f, 1});
}

TEST_F(Rendering, ShadersStillMoveSmoothlyAfterDays) {
  AddShader("Wave", R"("surface": ["color.rgb = vec3(fract(time * 10), sin(time * 1.7) / 2 + 0.5, 0);"])");
  Square({}, kFullWhite, "Wave");
  for (double time : {4.03, 70999.97, 71000.03, 300000.01}) {
    rt::Clock::current().time = time;
    EXPECT_COLOR(At({}), {float(std::fmod(time * 10, 1)), float(std::sin(time * 1.7) / 2 + 0.5), 0, 1}, 0.03f) << time;
  }
}

TEST_F(Rendering, FaultyShaderOrMeshIsLoggedOnceAndSkipped) {
  AddShader("Wrong", R"("surface": ["nonsense"])");
  Square({-2, 0, 0}, kRed, "Wrong");
  Mesh broken = Mesh::Of(Part::Shape::Quad);
  broken.submeshes[0].indices[0] = 1'000'000;
  Square({}, kRed)._Mesh = &broken;
  Square({2, 0, 0}, kGreen);
  Step(3);
  EXPECT_COLOR(At({2, 0, 0}), kGreen);
  EXPECT_EQ(log.errors().size(), 2u);
  EXPECT_TRUE(log.Has("Shader Wrong"));
  log.Clear();
}

TEST_F(Rendering, SubmeshWithoutMaterialUsesLastMaterial) {
  Mesh mesh;
  for (std::uint8_t i = 0; i < 3; ++i) mesh.Add({.shape = Part::Shape::Quad, .at = {i * 2.f - 2, 0, 0}, .submesh = i});
  mesh.Changed();
  auto& thing = Make<MeshRenderer>();
  thing._Mesh = &mesh;
  thing._Materials = {MaterialOf("Unlit"), MaterialOf("Unlit")};
  thing.sharedMaterial(0)->SetColor(kRed);
  thing.material(1)->Set("_HighlightColor", kBlue);
  thing.material(1)->SetColor(kGreen);
  EXPECT_COLOR(At({-2, 0, 0}), kRed);
  for (float x : {0.f, 2.f}) EXPECT_COLOR(At({x, 0, 0}), {0, 1, 1, 1});
}

// --- the game's own shaders

TEST_F(Rendering, EveryShippedShaderCompilesWithItsKeywords) {
  LookDownFrom({0, 4, -4});
  MeshRenderer& ball = Thing(Part::Shape::Sphere, {}, kOne, kRed);
  std::vector<std::string> paths = Resources::List("Shaders", Shader::StaticType());
  ASSERT_FALSE(paths.empty());
  for (const std::string& path : paths) {
    auto* shader = Resources::Load<Shader>(path);
    ball.SetSharedMaterial(MaterialOf(shader->name.c_str()));
    Step();
    for (const std::string& keyword : shader->keywords) ball.material()->SetKeyword(keyword, true);
    Step();
    EXPECT_GT(Graphics::counts().drawCalls, 0) << path;
  }
}

// GLSL leaves the result undefined if they are swapped: then each driver may draw something else.
TEST_F(HeadlessRendering, ShippedShadersGiveSmoothstepItsLowerEdgeFirst) {
  const std::regex edges(R"(smoothstep\((-?[\d.]+), (-?[\d.]+),)");
  int found = 0;
  for (const std::string& path : Resources::List("Shaders", Shader::StaticType())) {
    auto* shader = Resources::Load<Shader>(path);
    for (const auto& lines : {shader->vertex, shader->surface})
      for (const std::string& line : lines)
        for (std::sregex_iterator call(line.begin(), line.end(), edges), end; call != end; ++call, ++found)
          EXPECT_LT(std::stof((*call)[1]), std::stof((*call)[2])) << path << ": " << line;
  }
  EXPECT_GT(found, 0);
}

TEST_F(Rendering, FadingWallShowsOnlyItsNearestSide) {
  Square({0, 0, 5}, kGreen);
  Mesh twoDeep;
  for (float z : {1.f, 0.f}) twoDeep.Add({.shape = Part::Shape::Quad, .at = {0, 0, z}, .glow = 1});
  twoDeep.Changed();
  MeshRenderer& wall = Square({}, kBlack, "Thornquill/Scenery");
  wall._Mesh = &twoDeep;
  for (float alpha : {1.0f, 0.25f, 1.0f}) {
    wall.material()->Set("_HeroTransparentAlpha", alpha);
    EXPECT_COLOR(At({}), {0, 1 - alpha, 0, 1});
  }
}

TEST_F(Rendering, DungeonWallsInFrontOfHeroesAreCutLow) {
  Square({0, 2, 5}, kGreen);
  Thing(Part::Shape::Box, {0, 1.5f, 0}, {2, 3, 1}, kBlack, Resources::Load<Material>("Materials/dungeon_wall"))
      .values.Set("_Wall", Vec4{0, 3, 0, 1});
  const Vec4 nobody{0, 0, 1, 0}, north{0, 0, 1, 1}, south{0, 0, -2, 1};
  const struct {
    Vec4 room;
    std::array<Vec4, 2> heroes;
    bool whole;
  } cases[] = {{{1, 1, 1, -2}, {nobody, nobody}, true},  {{1, 1, 1, 1}, {nobody, nobody}, false},
               {{1, 0, 2, -2}, {nobody, nobody}, false}, {{1, 0, -2, -2}, {nobody, nobody}, true},
               {{1, 1, 1, -2}, {south, north}, false},   {{1, 1, 1, -2}, {south, nobody}, true}};
  for (const auto& [room, heroes, whole] : cases) {
    Graphics::globals().Set("_DungeonWallParams", room);
    Graphics::globals().Set("_HeroPlaces", heroes);
    EXPECT_COLOR(At({0, 2, 0}), whole ? kBlack : kGreen);
    EXPECT_COLOR(At({0, 0.2f, 0}), kBlack) << "its foot stays";
  }
}

TEST_F(Rendering, HeroesAndWarningsStayVisibleBehindObjects) {
  Square({0, 0, 4}, kGreen, "Thornquill/Figure");
  Square({-2, 0, 4}, kGreen, "Thornquill/Hero");
  Square({2, 0, 4}, kGreen, "Thornquill/Mark");
  Thing(Part::Shape::Box, {}, {6, 2, 1}, kBlack, MaterialOf("Thornquill/Figure"));
  EXPECT_COLOR(At({}), kBlack) << "one creature hides another";
  for (float x : {-2.f, 2.f}) EXPECT_GT(At({x, 0, 0}).g, 0.4f);

  Square({0, -3, 4}, kGreen, "Thornquill/Hero");
  Thing(Part::Shape::Box, {0, -3, 0}, {2, 2, 1}, kBlack, MaterialOf("Thornquill/Hero"));
  EXPECT_COLOR(At({0, -3, 0}), kBlack) << "friends and a hero's own hat are not looked through";
}

TEST_F(Rendering, GroundHidesWhatHasSunkIntoIt) {
  Square({0, 0, 4}, kGreen, "Thornquill/Hero");
  Thing(Part::Shape::Box, {}, {6, 2, 1}, kBlack, MaterialOf("Thornquill/Figure"));
  EXPECT_GT(At({0, 0.5f, 0}).g, 0.4f);
  EXPECT_COLOR(At({0, -0.5f, 0}), kBlack);
}

TEST_F(Rendering, HiddenHeroShowsHisNearestPart) {
  Thing(Part::Shape::Box, {0, 0, -5}, {6, 6, 1}, kBlack);
  // The silhouette of a creature behind the same wall, as figures have it near heroes
  Square({0, 0, 5}, kGreen, "Thornquill/Figure");
  ShaderValues& globals = Graphics::globals();
  globals.Set("_XRayColor", kBlue);
  globals.Set("_XRayParams", Vec4{8, 4, 0.25f, 0});
  globals.Set("_HeroPlaces", std::array{Vec4{0, 0, 0, 1}});
  globals.SetKeyword("VALD_XRAY", true);
  Transform& hero = world.Create("hero").transform();
  auto wear = [&](Vec3 at, Vec3 size, Color color) {
    Thing(Part::Shape::Box, at, size, color, MaterialOf("Thornquill/Hero")).transform().SetParent(&hero);
  };
  wear({0, 0, -0.5f}, {1, 1, 1}, kBlue);  // inside the cloak, but its middle is nearer to the front
  wear({0, 0, 0.4f}, {2, 2, 3}, kRed);
  wear({0, 0, 2}, {1, 1, 0.6f}, kGreen);  // on his back
  for (const float turn : {0.f, 90.f, 180.f, 270.f}) {
    hero.SetRotation(Quat::Euler(0, turn, 0));
    const Color seen = At({});
    EXPECT_GT(turn == 180 ? seen.g : seen.r, 0.8f) << turn;
    EXPECT_LT(seen.b, 0.5f) << turn;
  }
}

TEST_F(Rendering, FiguresNearHeroStayVisibleBehindWalls) {
  ShaderValues& globals = Graphics::globals();
  Square({0, 0, 3}, kGreen, "Thornquill/Figure");
  Square({0, 0, 5}, kGreen, "Thornquill/Figure");
  Square({1, 0, 0}, kBlack);
  Color open = At({-0.5f, 0, 0});
  globals.Set("_XRayColor", kBlue);
  globals.Set("_XRayParams", Vec4{8, 4, 0.25f, 0});
  globals.Set("_HeroPlaces", std::array{Vec4{20, 0, 0, 1}, Vec4{0, 0, 0, 1}});
  EXPECT_COLOR(At({0.5f, 0, 0}), kBlack);
  globals.SetKeyword("VALD_XRAY", true);
  EXPECT_COLOR(At({0.5f, 0, 0}), {0, 0, 0.7f, 1}) << "once, however many are there";
  EXPECT_COLOR(At({-0.5f, 0, 0}), open) << "figures don't hide each other";
  globals.Set("_HeroPlaces", std::array{Vec4{20, 0, 0, 1}, Vec4{0, 0, 0, 0}});
  EXPECT_COLOR(At({0.5f, 0, 0}), kBlack);
}

TEST_F(Rendering, TouchedPlantsBendAboveTheirRoot) {
  MeshRenderer& plant = Thing(Part::Shape::Quad, {}, {1, 6, 1}, kGreen, MaterialOf("Thornquill/Plant"));
  auto leans = [&] { return At({0, -2.8f, 0}).g > 0 && At({0, 2.8f, 0}).g == 0 && At({2, 2.8f, 0}).g > 0; };
  plant.values.Set("_TouchReactionForce", Vec4{2, 0, 0, -0.5f});
  EXPECT_FALSE(leans());
  plant.material()->SetKeyword("VALD_TOUCHREACTION_ON", true);
  EXPECT_TRUE(leans());
  plant.values.ClearValues();
  EXPECT_FALSE(leans());
  plant.material()->SetKeyword("VALD_TOUCHREACTION2_ON", true);
  plant.values.Set("_TouchReactionVector", Vec4{2, 0, 0, -0.5f});
  plant.values.Set("_TouchReactionBending", Vec4{1, 0, 0, -0.5f});
  EXPECT_TRUE(leans());
}

}  // namespace studio
