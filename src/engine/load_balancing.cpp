/*
 * Gives each client a random slot and lets it run when the frame number, modulo the interval, hits
 * that slot. With an interval of 5, id 2 runs in frames 2, 7 and 12.
 */
#include "engine/load_balancing.h"

#include "foundation/random.h"
#include "runtime/core/peer.h"

namespace rpg {

namespace {

struct Balancers {
  LoadBalancing::Balancer enemySetDestination{LoadBalancing::ENEMY_SET_DESTINATION};
};
rt::PerPeer<Balancers> s_balancers;

}  // namespace

int LoadBalancing::Balancer::GenerateID() const {
  return vald::math::Random::Default.nextInt() % runEveryFrame;
}

LoadBalancing::Instance LoadBalancing::Balancer::CreateInstance() const {
  return Instance(*this);
}

bool LoadBalancing::Instance::needRunThisFrame() {
  // The exchange clears the request even if this was the client's turn anyway, so one request
  // gives at most one extra run.
  return std::exchange(forceRun, false) || balancer->NeedRunThisFrame(id);
}

void LoadBalancing::Init() {
  *s_balancers = {};
}

void LoadBalancing::Update() {
  enemySetDestination().Update(rt::Clock::current().frame);
}

LoadBalancing::Balancer& LoadBalancing::enemySetDestination() {
  return s_balancers->enemySetDestination;
}

}  // namespace rpg
