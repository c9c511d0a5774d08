#include "runtime/nav/nav_mesh.h"

#include <future>

#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/nav/nav_bake.h"
#include "runtime/nav/nav_crowd.h"
#include "runtime/nav/nav_ground.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rt::NavSettings) {
  type.field("radius", &NavSettings::radius)
      .field("height", &NavSettings::height)
      .field("slope", &NavSettings::slope)
      .field("climb", &NavSettings::climb)
      .field("voxelSize", &NavSettings::voxelSize)
      .field("tileSize", &NavSettings::tileSize);
}

namespace rt {

struct NavMesh::Job {
  std::stop_source stop;
  std::future<std::unique_ptr<NavGround>> result;  // the future's destructor waits for the worker

  ~Job() { stop.request_stop(); }
};

// All meshes of a peer for which Bake was called, whether or not Navigation uses them now.
struct NavMesh::BakedMeshes {
  static inline PerPeer<BakedMeshes> s_current;
  std::vector<Ref<NavMesh>> meshes;
  bool waitsForBakes = false;

  BakedMeshes() {
    World::current().RegisterStep(World::Stage::Devices, [this] {
      for (const Ref<NavMesh>& mesh : meshes)
        if (mesh) mesh->Poll(waitsForBakes);
      std::erase_if(meshes, [](const Ref<NavMesh>& mesh) { return !mesh; });
    });
  }
};

NavMesh::NavMesh() = default;
NavMesh::~NavMesh() = default;

bool NavMesh::Bake(const std::vector<NavSource>& sources, const NavSettings& settings, const Bounds& bounds) {
  if (m_baking) return false;
  Cancel();
  m_level = std::make_shared<NavLevel>(sources, settings, bounds);
  m_baking = true;
  Start();
  auto& meshes = BakedMeshes::s_current->meshes;
  if (std::ranges::count(meshes, Ref(this)) == 0) meshes.emplace_back(this);
  return true;
}

void NavMesh::Start() {
  m_holes = NavCrowd::current().holes();
  m_job = std::make_unique<Job>();
  m_job->result = std::async(std::launch::async, [level = m_level, holes = m_holes, stop = m_job->stop.get_token()] {
    return BakeGround(*level, holes, stop);
  });
}

void NavMesh::Cancel() {
  m_job.reset();
  if (std::exchange(m_baking, false)) m_level = nullptr;
}

void NavMesh::SetWaitForBakes(bool waitsForBakes) {
  BakedMeshes::s_current->waitsForBakes = waitsForBakes;
}

void NavMesh::Poll(bool wait) {
  const double now = Clock::current().unscaledTime;
  while (!m_oldGrounds.empty() && m_oldGrounds.front().until < now) m_oldGrounds.pop_front();
  // Seconds between two bakes for obstacles that have moved. Otherwise a host who adds one in every frame would keep
  // his guests baking all the time.
  constexpr double kMinRebakeInterval = 0.25;
  const bool isDue = !m_ground || now > m_ground->liveSince + kMinRebakeInterval;
  if (!m_job && m_level && isDue && m_holes != NavCrowd::current().holes()) Start();
  if (!m_job) return;
  if (!wait && m_job->result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
  // Taken away first, so that a bake that fails isn't tried again.
  std::shared_ptr<NavLevel> level = std::move(m_level);
  CatchAndLog("navigation bake", [&] {
    // Seconds. Ground that was live for less than kMinLiveSeconds isn't remembered: in a new place, obstacles haven't
    // come to rest yet.
    constexpr double kMinLiveSeconds = 1, kSecondsRemembered = 3;
    std::unique_ptr<NavGround> oldGround = std::exchange(m_ground, m_job->result.get());
    m_ground->liveSince = now;
    m_level = std::move(level);
    if (!oldGround || now < oldGround->liveSince + kMinLiveSeconds) return;
    oldGround->Retire();
    m_oldGrounds.push_back({std::move(oldGround), now + kSecondsRemembered});
  });
  m_job.reset();
  m_baking = false;
}

std::vector<NavGround*> NavMesh::RecentGrounds() const {
  std::vector<NavGround*> grounds;
  if (m_ground) grounds.push_back(m_ground.get());
  for (const OldGround& oldGround : m_oldGrounds) grounds.push_back(oldGround.ground.get());
  return grounds;
}

}  // namespace rt
