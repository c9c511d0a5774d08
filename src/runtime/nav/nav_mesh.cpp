#include "runtime/nav/nav_mesh.h"

#include <future>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/nav/nav_bake.h"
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
  std::future<std::unique_ptr<NavGround>> result;  // waits for the worker when it ends

  ~Job() { stop.request_stop(); }
};

// The meshes of a peer that are baking, live or not.
struct NavMesh::Bakes {
  static inline PerPeer<Bakes> s_current;
  std::vector<Ref<NavMesh>> meshes;
  bool exact = false;

  Bakes() {
    World::current().Join(World::Stage::Devices, [this] {
      for (const Ref<NavMesh>& mesh : meshes)
        if (mesh) mesh->Poll(exact);
      std::erase_if(meshes, [](const Ref<NavMesh>& mesh) { return !mesh || !mesh->baking(); });
    });
  }
};

NavMesh::NavMesh() = default;
NavMesh::~NavMesh() = default;

bool NavMesh::Bake(const std::vector<NavSource>& sources, const NavSettings& settings, const Bounds& bounds) {
  if (m_job) return false;
  auto job = std::make_unique<Job>();
  job->result = std::async(std::launch::async, BakeGround, NavLevel(sources, settings, bounds), job->stop.get_token());
  m_job = std::move(job);
  Bakes::s_current->meshes.emplace_back(this);
  return true;
}

void NavMesh::Cancel() {
  m_job.reset();
}

void NavMesh::SetExact(bool exact) {
  Bakes::s_current->exact = exact;
}

void NavMesh::Poll(bool wait) {
  if (!m_job) return;
  if (!wait && m_job->result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
  Guarded("navigation bake", [&] { m_ground = m_job->result.get(); });
  m_job.reset();
}

}  // namespace rt
