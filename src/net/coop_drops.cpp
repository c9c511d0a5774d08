#include "net/coop_drops.h"

#include "engine/space/layers.h"
#include "engine/space/nav_mesh_areas.h"
#include "foundation/log.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/object_makers.h"
#include "net/coop_object.h"
#include "net/coop_views.h"
#include "runtime/core/clock.h"
#include "runtime/nav/navigation.h"
#include "runtime/physics/physics.h"
#include "runtime/scene/scene_object.h"
#include "shell/app.h"

namespace rpg {

// Whether a hero who stood at `start` can walk to the thing, and take it from there.
static bool IsInReach(rt::Vec3 thing, rt::Vec3 start) {
  constexpr float kMaxHandReach = 2, kMaxHeightDifference = 1.5f, kWallTolerance = 0.4f;  // metres
  const NavMeshAreas::Mask mask = NavMeshAreas::heroWalkableMask();
  rt::NavHit ground;
  rt::NavPath path;
  if (!rt::Navigation::FindGround(thing, INFINITY, mask, ground) ||
      !rt::Navigation::FindPath(start, ground.position, mask, path))
    return true;  // without a navigation mesh nobody can tell
  const rt::Vec3 end = path.corners().back(), rest{thing.x - end.x, 0, thing.z - end.z};
  return rest.Length() < kMaxHandReach && std::abs(thing.y - end.y) < kMaxHeightDifference &&
         !rt::Physics::Cast(rt::Shape::Point(end + rt::kUp / 2), rest, std::max(0.0f, rest.Length() - kWallTolerance),
                            Layers::ToMask(Layers::wall()), rt::Triggers::Ignore);
}

void CoopDrops::OnThrown(std::string_view loid, rt::Vec3 thrower) {
  rt::NavHit ground;
  const bool found = rt::Navigation::FindGround(thrower, INFINITY, NavMeshAreas::heroWalkableMask(), ground);
  m_throws[loid] = {found ? ground.position : thrower, rt::Clock::current().unscaledTime};
}

void CoopDrops::ReturnThingsOutOfReach(CoopViews& views, int masterID) {
  constexpr double kMaxFlightSeconds = 5;
  m_throws.EraseIf([&](const auto& entry) {
    const auto& [loid, recentThrow] = entry;
    if (rt::Clock::current().unscaledTime < recentThrow.time + kMaxFlightSeconds || App::game()->IsInHand(loid))
      return false;
    views.TransferOwnership(loid, masterID);
    ICoopObject* object = views.Find(loid);
    if (!object || App::game()->GetHero(loid)) return true;
    rt::Transform& thing = object->sceneObject().transform();
    if (IsInReach(thing.position(), recentThrow.from)) return true;
    vald::LOG::LogF("Coop: {0} was out of reach, and is put back", loid);
    thing.SetPosition(recentThrow.from);
    object->UpdatePosition();
    return true;
  });
}

void CoopDrops::OnSaveLocation() const {
  location::Location& location = *App::game()->location();
  for (const auto& [loid, recentThrow] : m_throws)
    if (const location::ILocationObject* thing = location.GetObject(loid);
        thing && !App::game()->GetHero(loid) && !IsInReach(thing->transform().position.asVector(), recentThrow.from))
      location.SetObjectState_Transform(loid, game::Position(recentThrow.from), thing->transform().rotation);
}

void CoopDrops::OnGuestLeft(std::string_view heroID) {
  std::erase_if(m_unsettled, [&](const std::string& loid) {
    if (location::MakerOf(loid) != heroID) return false;
    App::game()->RemoveFromLocation(loid);
    return true;
  });
}

}  // namespace rpg
