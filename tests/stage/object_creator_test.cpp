/*
 * Checks the ObjectCreator functions, which turn a name, number or skill into a template path and
 * create the object from it. Tests register small templates under the expected paths and see
 * whether the right one comes back. They also cover where the object is placed and which missing
 * templates are reported.
 */
#include "stage/object_creator.h"

#include "runtime/render/texture.h"
#include "runtime/ui/rect.h"
#include "stage_kit.h"

namespace stage_test {

using namespace ObjectCreator;
using SkillType = gameitem::HeroKinds::SkillType;

class CreatorTest : public kit::PeerTest {
 protected:
  static void AddEffect(const std::string& path) {
    // Names the object after the last part of its path, so a result can be traced to its template:
    // "Customise/Hair/hair_41" becomes "hair_41".
    AddFile(path + ".object.json", R"({"name": ")" + path.substr(path.rfind('/') + 1) + R"(", "AutoEffect": {}})");
  }
  rt::Transform& hero = Spawn("", {1, 2, 3}).transform();
};

TEST_F(CreatorTest, BuildsTemplatePathsFromNames) {
  for (const char* path : {"Customise/Hair/hair_41", "Effects/HeroCoopIndicatorP1", "Effects/HeroSkill_SpeedCast"})
    AddEffect(path);
  AddFile("UI/Textures/Loadings/loading_swampcamp.asset.json", R"({"class": "rt.Texture", "width": 2, "height": 2})");

  // Hair and hero numbers count from 0 but file names from 1, so 40 gives hair_41 and 0 gives P1.
  // The location name is put in lower case for its image.
  EXPECT_EQ(CreateHair(40)->name(), "hair_41");
  EXPECT_EQ(CreateHeroCoopIndicator<rt::Transform>(0)->name(), "HeroCoopIndicatorP1");
  EXPECT_TRUE(CreateLocationImage("SwampCamp"));

  hero.SetForward({1, 0, 0});
  AutoEffect* cast = CreateEffect_HeroSkillCast(SkillType::Speed, hero);
  ASSERT_TRUE(cast);
  // The effect keeps the pose the hero had when it was created and does not follow him.
  hero.SetPosition({});
  EXPECT_EQ(cast->transform().position(), (Vec3{1, 2, 3}));
  EXPECT_EQ(cast->transform().forward(), (Vec3{1, 0, 0}));
}

// Stands in for the creator type that CreateEffect_HeroSkill takes as a template argument; it
// needs just this static Create.
struct Announcing {
  template <class T>
  static T* Create(std::string_view path, Vec3 position, rt::Quat rotation) {
    return vald::engine::ResourceHelper::Create<T>(path, position, rotation);
  }
};

TEST_F(CreatorTest, SkillEffectIsCreatedAtHerosPosition) {
  AddEffect("Effects/HeroSkill_Aura");
  EXPECT_EQ(CreateEffect_HeroSkill<Announcing>(SkillType::Aura, hero)->transform().position(), (Vec3{1, 2, 3}));
}

TEST_F(CreatorTest, MissingTemplateIsReportedUnlessOptional) {
  // Each call must return null for the chain to go on to the next, so all three are tried.
  EXPECT_FALSE(CreateEffect("nothing", hero) || CreateEffect_HeroSkillCast(SkillType::None, hero) || Create(""));
  EXPECT_EQ(TakeErrors(log), Lines{});

  EXPECT_FALSE(CreateLoading("Nowhere") || CreateGameplay<rt::Rect>());
  EXPECT_EQ(TakeErrors(log), (Lines{"unable to load resource UI/LoadingNowhere", "unable to load resource Core/Game"}));
  EXPECT_FALSE(rt::World::current().Find("Game"));
}

TEST_F(CreatorTest, TemplateNamesCannotEscapeTheirFolder) {
  // Shows that the plain name works, so the refusals below are due to the form of the name.
  ASSERT_TRUE(CreateGamepadMap("WorldCanvas"));
  for (std::string_view name : {"../UI/WorldCanvas", "../../content/UI/WorldCanvas", "..\\UI\\WorldCanvas"})
    EXPECT_FALSE(CreateGamepadMap(name)) << name;
  // The zero byte would end a C string before any suffix added after it.
  EXPECT_FALSE(CreateGamepadMap(std::string("WorldCanvas.object.json") + '\0'));
}

using PitTest = StageTest;

TEST_F(PitTest, UsesDungeonTemplateInDungeon) {
  // The template's own position must give way to the one passed in.
  rt::Resources::AddFile("Objects/pit.object.json", R"({"name": "earth", "position": [9, 9, 9]})");
  rt::Resources::AddFile("Objects/pit_dungeon.object.json", R"({"name": "stone"})");
  rt::SceneObject* pit = CreatePit({1, 0, 2});
  EXPECT_EQ(pit->name(), "earth");
  EXPECT_EQ(pit->transform().position(), (Vec3{1, 0, 2}));
  App::game()->EnterLocation("level_dungeon_cave");
  EXPECT_EQ(CreatePit({})->name(), "stone");
}

}  // namespace stage_test
