/*
 * Creates the things that need more than a fixed path: a pit that depends on the location, ink
 * that is sized to a figure, and effects and images whose paths are built from a name or a skill.
 * Create may return null, so the pit and the ink are checked before they are placed, while the
 * effects' callers get the null themselves.
 */
#include "stage/object_creator.h"

#include "game/game.h"
#include "runtime/render/renderer.h"
#include "runtime/render/texture.h"
#include "shell/app.h"

namespace rpg::ObjectCreator {

rt::SceneObject* CreatePit(rt::Vec3 position) {
  bool dungeon = App::game() && App::game()->currentLocationDungeon();
  rt::SceneObject* pit = Create(dungeon ? "Objects/pit_dungeon" : "Objects/pit");
  if (pit) pit->transform().SetPosition(position);
  return pit;
}

void CoverWithInk(const rt::SceneObject& figure) {
  if (App::isLoadingShown()) return;  // it is there from the start
  rt::Bounds bounds{figure.transform().position(), {}};
  for (const rt::MeshRenderer* part : figure.GetAllInChildren<rt::MeshRenderer>())
    if (part->isRunning()) bounds.Add(part->bounds());
  // The box starts as a point, so without a running renderer it has no size and no ink is made.
  const bool isSeen = bounds.extents != rt::Vec3{};
  rt::SceneObject* ink = isSeen ? Create("Effects/Creatures/ink") : nullptr;
  if (!ink) return;
  ink->transform().SetPosition(bounds.center);
  ink->transform().SetLocalScale(rt::kOne * std::max({bounds.extents.x, bounds.extents.y, bounds.extents.z}));
}

rt::Texture* CreateLocationImage(std::string_view kind) {
  std::string path = "UI/Textures/Loadings/loading_";
  // The letters are unsigned because tolower is undefined for negative values other than EOF.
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
