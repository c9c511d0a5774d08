#pragma once

#include <memory>

namespace rt {

// What the graphics card keeps of an asset. A copy of the asset gets its own.
class GpuSlot {
 public:
  GpuSlot() = default;
  GpuSlot(const GpuSlot&) {}
  GpuSlot& operator=(const GpuSlot&) {
    Outdate();
    return *this;
  }
  void Outdate() { m_current = false; }  // the asset is sent again before it is next drawn
  // What was sent is gone, with its window or because nobody drew it for long.
  bool Lost() const { return m_current && (m_window.expired() || !m_kept->data); }

 private:
  friend class Drawer;
  struct Kept {
    std::shared_ptr<void> data;
    int place = 0;  // the last in which it was drawn
  };
  mutable std::shared_ptr<Kept> m_kept;
  mutable std::weak_ptr<void> m_window;  // the data end with it
  mutable bool m_current = false;
};

}  // namespace rt
