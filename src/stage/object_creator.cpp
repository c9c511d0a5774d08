#include "stage/object_creator.h"

#include "game/game.h"
#include "runtime/render/texture.h"
#include "shell/app.h"

namespace rpg::ObjectCreator {

rt::SceneObject* CreatePit(rt::Vec3 position) {
  bool dungeon = App::game() && App::game()->currentLocationDungeon();
  rt::SceneObject* pit = Create(dungeon ? "Objects/pit_dungeon" : "Objects/pit");
  if (pit) pit->transform().SetPosition(position);
  return pit;
}

rt::Texture* CreateLocationImage(std::string_view kind) {
  std::string path = "UI/Textures/Loadings/loading_";
  for (unsigned char letter : kind) path += char(std::tolower(letter));
  return vald::engine::ResourceHelper::Load<rt::Texture>(path);
}

AutoEffect* CreateEffect(std::string_view name, const rt::Transform& at) {
  return Create<AutoEffect>("Effects/" + std::string(name), &at, true);
}

AutoEffect* CreateEffect_HeroSkillCast(gameitem::HeroKinds::SkillType skill, const rt::Transform& at) {
  return Create<AutoEffect>(HeroSkillEffectPath(skill) + "Cast", &at, true);
}

std::string HeroSkillEffectPath(gameitem::HeroKinds::SkillType skill) {
  return fmt::format("Effects/HeroSkill_{}", skill);
}

}  // namespace rpg::ObjectCreator
