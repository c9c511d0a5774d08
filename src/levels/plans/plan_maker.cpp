#include "data/game_param_manager.h"
#include "levels/plans/location_record.h"
#include "levels/plans/plan_scene.h"
#include "runtime/scene/content_reader.h"
#include "runtime/scene/scene_object.h"

namespace rpg::plans {

using rt::Resources;

namespace {

bool Finish(rt::ObjectAsset& asset, Plan& plan, const PlanScene& scene) try {
  rt::ContentReader().Read(asset, scene.json());
  return true;
} catch (const std::runtime_error& error) {
  // The error begins with the object's name; in a room, the root's name comes before that.
  constexpr std::string_view kBelow = ".children.";
  std::string_view what = error.what();
  if (std::size_t below = what.find(kBelow); plan.isRoom() && below != what.npos)
    what.remove_prefix(below + kBelow.size());
  plan.ReportMistake(scene.PlaceOf(what.substr(0, what.find_first_of(".:"))), what);
  return false;
}

// A plan with a mistake gives no files.
Resources::GeneratedFiles MakeFilesFromPlan(const Resources::Source& source) {
  GameParamManager::Init();  // needed by tools, which read plans without starting a game
  Plan plan(source);
  if (!plan.isValid()) return {};
  PlanScene scene(plan);
  if (!plan.isValid()) return {};

  Resources::GeneratedFiles files;
  if (plan.isRoom()) {
    rt::ObjectAsset room;
    if (Finish(room, plan, scene)) files[".object.json"] = scene.json().Write();
    return files;
  }

  rt::SceneAsset finished;
  if (!Finish(finished, plan, scene)) return {};
  files[".scene.json"] = scene.json().Write();
  if (source.path.starts_with("Scenes/")) return files;
  files[".location.json"] = RecordOf(finished.root(), [&](const rt::SceneObject& where, std::string_view what) {
    plan.ReportMistake(scene.PlaceOf(where.name()), what);
  });
  if (!plan.isValid()) return {};
  if (std::string script; !Resources::Read(source.path + ".script", script)) {  // a new place without a story
    files[".quest.json"] = "{}";
    files[".info.json"] = "{}";
  }
  return files;
}

const Resources::RegisteredGenerator s_plans(".plan.json", &MakeFilesFromPlan);

}  // namespace

}  // namespace rpg::plans
