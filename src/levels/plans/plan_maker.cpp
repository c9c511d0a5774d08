#include "data/game_param_manager.h"
#include "levels/plans/location_record.h"
#include "levels/plans/plan_scene.h"
#include "runtime/scene/content_reader.h"
#include "runtime/scene/scene_object.h"

namespace rpg::plans {

using rt::Resources;

namespace {

// Nothing comes of a plan with a mistake.
Resources::Derived FromPlan(const Resources::Source& source) {
  GameParamManager::Init();  // tools ask for plans without starting a game
  Plan plan(source);
  if (!plan.sound()) return {};
  PlanScene scene(plan);
  if (!plan.sound()) return {};

  rt::SceneAsset finished;
  try {
    rt::ContentReader().Read(finished, scene.json());
  } catch (const std::runtime_error& error) {
    std::string_view what = error.what();  // begins with the object's name
    plan.Mistake(scene.PlaceOf(what.substr(0, what.find_first_of(".:"))), what);
    return {};
  }
  std::string record = RecordOf(finished.root(), [&](const rt::SceneObject& where, std::string_view what) {
    plan.Mistake(scene.PlaceOf(where.name()), what);
  });
  if (!plan.sound()) return {};

  Resources::Derived files;
  files[".scene.json"] = scene.json().Write();
  files[".location.json"] = record;
  return files;
}

const Resources::RegisteredMaker s_plans(".plan.json", &FromPlan);

}  // namespace

}  // namespace rpg::plans
