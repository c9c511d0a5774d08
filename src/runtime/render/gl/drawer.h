#pragma once

#include "runtime/render/gl/gl_objects.h"
#include "runtime/render/view.h"

namespace rt {

class PostEffects;

// Draws draw lists with OpenGL. A frame is drawn into a framebuffer of the display's size, and then shown in the
// window.
class Drawer {
 public:
  explicit Drawer(std::shared_ptr<Window> window);

  int Draw(const View& view, const DrawList& list);  // returns the number of draw calls
  bool isSoftwareRendered() const { return m_isSoftwareRendered; }
  void ClearScreen();
  void Show();
  // For Graphics::Dissolve: copies the frame that the screen shows, and later blends it into new ones. `share` goes
  // from 1 to 0.
  void KeepFrame();
  void BlendKeptFrame(float share);
  // Call it when a loading screen comes and when it goes. When it goes, frees the GPU memory of assets that were drawn
  // neither in the new location nor in the last one; they are uploaded again on demand. Shaders that were first
  // compiled during play are kept, since compiling them there again would delay a frame.
  void SetLoading(bool underway);
  bool loading() const { return m_loading; }
  // Copies pixels from (x, y) on to `to`, which must be RGBA32. `from` null: reads the screen.
  void Read(const RenderTexture* from, int x, int y, Texture& to);

  // For the overlay
  const std::shared_ptr<Window>& window() const { return m_window; }
  void BindScreen() { TargetOf(nullptr).canvas->Bind(); }
  unsigned TextureOf(const Texture* texture);  // OpenGL's name for it; null: a white texture

 private:
  template <class T>
  T& GpuData(const GpuSlot& slot);
  const gl::Geometry& GeometryOf(const Mesh& mesh);
  gl::Target& TargetOf(const RenderTexture* texture);
  const gl::Program& ProgramOf(const DrawList::Look& look, const DrawList::Batch& batch, bool lowQuality);
  enum Effect { kLampMap, kBright, kBlur, kSmallBlur, kPostEffects, kSmoothPostEffects, kCopyPicture, kEffectCount };
  const gl::Program& ProgramOf(Effect effect);
  gl::Canvas& WaitUntilFree(gl::Canvas& canvas);  // waits until it may be drawn into
  gl::Canvas& EnsureSize(std::unique_ptr<gl::Canvas>& canvas, int width, int height,
                         gl::Canvas::Kind kind = gl::Canvas::kColor, int samples = 0);

  void Prepare(const DrawList& list);
  void DrawLampMap();
  struct Redraw {  // what to draw anew in this frame
    bool maps = true, bloom = true;
  };
  Redraw ReuseLastFrame(const View& view, View::Frame& frame);
  int DrawBatches(const DrawList& list, std::span<const DrawList::Batch> batches, bool lowQuality);
  const gl::Canvas& DrawBloom(const gl::Canvas& picture, float threshold, gl::Target& target, bool lowQuality,
                              bool isRedrawn);
  void ApplyPostEffects(const View& view, const gl::Canvas& drawn, gl::Target& target, bool redrawsBloom);

  std::shared_ptr<Window> m_window;
  std::vector<std::weak_ptr<GpuSlot::GpuData>> m_gpuData;
  int m_location = 0;
  bool m_loading = true;
  int m_framesUntilTrim = 0;  // frames until unused memory is returned to the system; 0: done
  gl::Handle m_frameData, m_instanceData, m_emptyVertexArray;
  std::array<std::optional<gl::Program>, kEffectCount> m_effects;          // each compiled on first use
  std::unordered_map<std::string, std::weak_ptr<gl::Program>> m_programs;  // shader programs by their source text
  gl::Target m_screen;
  std::unique_ptr<gl::Canvas> m_keptFrame;
  struct {
    const Camera* camera = nullptr;  // only compared, never read
    int width = 0, height = 0;
    View::Frame frame;
    bool mapsRedrawn = false;
  } m_lastView;  // the last view with lowQuality
  std::unique_ptr<gl::Canvas> m_shadowMap, m_lampMap;
  Texture m_white{1, 1};
  int m_maxSamples = 0;
  bool m_isSoftwareRendered = false;
};

}  // namespace rt
