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
  bool Sent() const { return m_current; }
  bool Lost() const { return m_current && m_window.expired(); }

 private:
  friend class Drawer;
  mutable std::shared_ptr<void> m_data;
  mutable std::weak_ptr<void> m_window;  // the data end with it
  mutable bool m_current = false;
};

}  // namespace rt
