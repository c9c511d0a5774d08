#include "runtime/render/gl/frame_timer.h"

#include <epoxy/gl.h>

namespace rt::gl {

FrameTimer::FrameTimer() {
  GLint bits = 0;
  glGetQueryiv(GL_TIME_ELAPSED, GL_QUERY_COUNTER_BITS, &bits);
  m_isSupported = bits > 0;  // a driver may have the query, but no clock
  for (Frame& frame : m_frames) glGenQueries(1, &frame.query);
}

void FrameTimer::Begin(const SceneQuality::Level& level) {
  if (!m_isSupported || m_begun == m_returned + m_frames.size()) return;
  Frame& frame = m_frames[m_begun % m_frames.size()];
  frame.level = level;
  glBeginQuery(GL_TIME_ELAPSED, frame.query);
  m_isTiming = true;
}

void FrameTimer::End() {
  if (!std::exchange(m_isTiming, false)) return;
  glEndQuery(GL_TIME_ELAPSED);
  ++m_begun;
}

std::optional<FrameTimer::Time> FrameTimer::Next() {
  if (m_returned == m_begun) return {};
  const Frame& frame = m_frames[m_returned % m_frames.size()];
  GLint isKnown = 0;
  glGetQueryObjectiv(frame.query, GL_QUERY_RESULT_AVAILABLE, &isKnown);
  if (!isKnown) return {};
  ++m_returned;
  GLuint64 nanoseconds = 0;
  glGetQueryObjectui64v(frame.query, GL_QUERY_RESULT, &nanoseconds);
  return Time{float(double(nanoseconds) / 1e6), frame.level};
}

}  // namespace rt::gl
