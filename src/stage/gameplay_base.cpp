#include "stage/gameplay_base.h"

#include "foundation/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/rect.h"

RT_DESCRIBE(rpg::GameplayBase) {}

namespace rpg {

namespace {

struct GameAction {
  rt::Ref<rt::Component> gaObject;
  GameplayBase::Action action;
};
struct Queue {
  std::vector<GameAction> waiting, running;
};
rt::PerPeer<Queue> s_queue;

}  // namespace

void GameplayBase::PerformGameAction(rt::Component* gaObject, Action action) {
  if (gaObject && action) s_queue->waiting.push_back({gaObject, std::move(action)});
}

void GameplayBase::Clean() {
  s_queue->waiting.clear();
  s_queue->running.clear();
}

void GameplayBase::ProcessGameActions() {
  std::vector<GameAction>& running = s_queue->running;
  running.swap(s_queue->waiting);
  for (std::size_t i = 0; i < running.size(); ++i) {  // by index: an action may call Clean
    auto [gaObject, action] = std::move(running[i]);
    if (!gaObject) continue;
    std::string name = gaObject->name();  // copied, since the action may destroy the object
    try {
      action(*this);
    } catch (...) {
      vald::LOG::Exception("calling game action on object '" + name + "'");
    }
  }
  running.clear();
}

void GameplayBase::SetWorldCanvas(rt::Canvas& worldCanvas) {
  m_worldCanvas = &worldCanvas;
}

bool GameplayBase::InitWorldUI(rt::Rect* ui, int order) {
  if (!ui || !m_worldCanvas) return false;
  ui->transform().SetParent(&m_worldCanvas->transform());
  if (auto* canvas = ui->object().GetInChildren<rt::Canvas>(false)) canvas->_Order += order;
  return true;
}

void GameplayBase::AddUpdatable(IUpdatable* updatable) {
  if (updatable && std::ranges::count(m_updatables, updatable, &rt::Ref<IUpdatable>::get) == 0)
    m_updatables.emplace_back(updatable);
}

void GameplayBase::RemoveUpdatable(IUpdatable* updatable) {
  auto found = std::ranges::find(m_updatables, updatable, &rt::Ref<IUpdatable>::get);
  if (found == m_updatables.end()) return;
  std::swap(*found, m_updatables.back());
  m_updatables.pop_back();
}

void GameplayBase::ProcessUpdatables(float dt) {
  m_updating.assign(m_updatables.rbegin(), m_updatables.rend());  // a copy, since they may add and remove each other
  for (auto& updatable : m_updating)
    if (updatable) updatable->OnUpdate(dt);
}

}  // namespace rpg
