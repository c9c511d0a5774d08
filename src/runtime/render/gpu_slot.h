#pragma once

#include <memory>

namespace rt {

// An asset's data on the graphics card. A copy of the asset gets a slot of its own.
class GpuSlot {
 public:
  GpuSlot() = default;
  GpuSlot(const GpuSlot&) {}
  GpuSlot& operator=(const GpuSlot&) {
    MarkOutdated();
    return *this;
  }
  void MarkOutdated() { m_isUpToDate = false; }  // the asset is uploaded again before it is next drawn
  // Whether uploaded data was freed, with its window or because nobody has drawn the asset for long.
  bool isLost() const { return m_isUpToDate && (m_window.expired() || !m_gpuData->data); }

 private:
  friend class Drawer;
  struct GpuData {
    std::shared_ptr<void> data;
    int lastLocation = 0;  // number of the last location in which it was drawn: see Drawer::SetLoading
  };
  mutable std::shared_ptr<GpuData> m_gpuData;
  mutable std::weak_ptr<void> m_window;  // the data are freed with this window
  mutable bool m_isUpToDate = false;
};

}  // namespace rt
