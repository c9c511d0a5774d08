#include "runtime/render/scene_scale.h"

#include <algorithm>
#include <iterator>

namespace rt {

void SceneScale::Took(float milliseconds) {
  constexpr float kHitch = 100;  // something was loaded
  constexpr float kMost = 15, kTimeForMore = 13, kFarTooMuch = 20;
  constexpr int kTogether = 30, kMostPatience = 96;
  if (milliseconds > kHitch) return;
  m_sum += milliseconds;
  if (++m_pictures < kTogether) return;
  const float mean = m_sum / kTogether;
  m_sum = 0;
  m_pictures = 0;

  if (mean > kMost) {
    if (m_grown) m_patience = std::min(m_patience * 2, kMostPatience);
    m_step = std::min(m_step + (mean > kFarTooMuch ? 2 : 1), std::size(kSteps) - 1);
    m_grown = false;
  }
  m_calm = mean < kTimeForMore ? m_calm + 1 : 0;
  if (m_step == 0 || m_calm < m_patience) return;
  --m_step;
  m_calm = 0;
  m_grown = true;
}

}  // namespace rt
