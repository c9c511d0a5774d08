/*
 * Tints a list of renderers by writing one colour property into their materials. Highlight writes
 * its colour at once and starts a timer, and Update writes the default colour again on account of
 * that timer. A renderer that is added later keeps its look until the next colour is written.
 */
#include "stage/lights/object_highlighter.h"

#include "runtime/render/material.h"
#include "runtime/render/renderer.h"

namespace rpg {

void ObjectHighlighter::AddHighglight(Renderers renderers) {
  for (rt::Renderer* renderer : renderers)
    if (renderer) m_renderers.emplace_back(renderer);
}

void ObjectHighlighter::RemoveHighglight(Renderers renderers) {
  for (rt::Renderer* renderer : renderers) {
    // Takes out one entry per call, so a renderer that was added twice needs two removals.
    auto found = std::ranges::find(m_renderers, renderer, &rt::Ref<rt::Renderer>::get);
    if (found != m_renderers.end()) m_renderers.erase(found);
  }
}

void ObjectHighlighter::Clear() {
  // Must come before the list is emptied, or the renderers would keep the highlight.
  SetColor(m_defaultColor);
  m_renderers.clear();
  m_timer = {};
}

void ObjectHighlighter::SetColor(rt::Color color) {
  static const rt::ShaderProperty highlightColor("_HighlightColor");
  for (const auto& renderer : m_renderers)
    for (std::size_t i = 0; renderer && i < renderer->materialCount(); ++i)
      if (rt::Material* own = renderer->material(i)) own->Set(highlightColor, color);
}

void ObjectHighlighter::Highlight(rt::Color color, float duration) {
  SetColor(color);
  m_timer.Reset(duration);
}

void ObjectHighlighter::SetDefaultColor(rt::Color color) {
  m_defaultColor = color;
  if (complete()) SetColor(color);
}

void ObjectHighlighter::Update() {
  if (m_timer) SetColor(m_defaultColor);
}

}  // namespace rpg
