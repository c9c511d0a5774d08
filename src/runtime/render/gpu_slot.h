#pragma once

#include <memory>

namespace rt {

// An asset's data on the graphics card. A copy of the asset gets a slot of its own.
class GpuSlot {
 public:
  GpuSlot() = default;
  GpuSlot(const GpuSlot&) {}
  GpuSlot& operator=(const GpuSlot&) {
    Outdate();
    return *this;
  }
  void Outdate() { m_current = false; }  // the asset is uploaded again before it is next drawn
  // Whether uploaded data was freed, with its window or because nobody has drawn the asset for long.
  bool Lost() const { return m_current && (m_window.expired() || !m_kept->data); }

 private:
  friend class Drawer;
  struct Kept {
    std::shared_ptr<void> data;
    int place = 0;  // number of the last location in which it was drawn: see Drawer::SetLoading
  };
  mutable std::shared_ptr<Kept> m_kept;
  mutable std::weak_ptr<void> m_window;  // the data are freed with this window
  mutable bool m_current = false;
};

}  // namespace rt
