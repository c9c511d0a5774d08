#include "runtime/render/gl/drawer.h"

#include <epoxy/gl.h>

#include "runtime/core/memory.h"
#include "runtime/render/colors.h"
#include "runtime/render/gl/glsl.h"
#include "runtime/render/gl/window.h"
#include "runtime/render/post_effects.h"
#include "runtime/render/view.h"
#include "runtime/scene/scene_object.h"

namespace rt {

using Pass = DrawList::Pass;
using gl::Canvas;

static bool IsSoftware(std::string_view driver) {
  return std::ranges::any_of(std::array{"llvmpipe", "softpipe", "SWR", "Software"},
                             [&](const char* mark) { return driver.find(mark) != driver.npos; });
}

Drawer::Drawer(std::shared_ptr<Window> window)
    : m_window(std::move(window)),
      m_frameData(m_window, gl::Handle::kBuffer),
      m_instanceData(m_window, gl::Handle::kBuffer),
      m_emptyVertexArray(m_window, gl::Handle::kVertexArray) {
  m_white.Fill(kWhite);
  m_isSoftwareRendered = IsSoftware(reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
  // Keeps freed memory in the process: getting it from the system again for each frame would take longer than drawing.
  if (m_isSoftwareRendered) KeepFreedMemory();
  if (m_isSoftwareRendered) m_window->KeepFences();
  glGetIntegerv(GL_MAX_SAMPLES, &m_maxSamples);
  glBindBufferBase(GL_UNIFORM_BUFFER, 0, m_frameData);
  glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
}

// --- assets on the graphics card

constexpr int kNeverFreed = std::numeric_limits<int>::max();

template <class T>
T& Drawer::GpuData(const GpuSlot& slot) {
  if (slot.m_window.lock() != m_window || !slot.m_gpuData->data) {
    slot.m_gpuData = std::make_shared<GpuSlot::GpuData>();
    if constexpr (std::is_default_constructible_v<T>) slot.m_gpuData->data = std::make_shared<T>();
    else slot.m_gpuData->data = std::make_shared<T>(m_window);
    slot.m_window = m_window;
    slot.m_isUpToDate = false;
    // A render texture is never freed: its content couldn't be uploaded again.
    if constexpr (!std::is_same_v<T, gl::Target>) m_gpuData.push_back(slot.m_gpuData);
  }
  slot.m_gpuData->lastLocation = std::max(slot.m_gpuData->lastLocation, m_location);
  return *static_cast<T*>(slot.m_gpuData->data.get());
}

void Drawer::SetLoading(bool underway) {
  if (std::exchange(m_loading, underway) == underway || underway) return;
  std::erase_if(m_gpuData, [&](const std::weak_ptr<GpuSlot::GpuData>& weak) {
    const std::shared_ptr<GpuSlot::GpuData> gpuData = weak.lock();
    if (gpuData && gpuData->lastLocation < m_location) gpuData->data.reset();
    return !gpuData || !gpuData->data;
  });
  ++m_location;
  m_window->ReleaseCompiler();
  m_framesUntilTrim = 10;
}

const gl::Geometry& Drawer::GeometryOf(const Mesh& mesh) {
  auto& geometry = GpuData<gl::Geometry>(mesh.m_gpu);
  if (!std::exchange(mesh.m_gpu.m_isUpToDate, true)) {
    geometry.Upload(*mesh.WithVertices());
    mesh.OnUploaded();
  }
  return geometry;
}

unsigned Drawer::TextureOf(const Texture* texture) {
  if (!texture) texture = &m_white;
  if (auto* drawn = dynamic_cast<const RenderTexture*>(texture)) return TargetOf(drawn).canvas->texture;
  auto& image = GpuData<gl::Image>(texture->m_gpu);
  if (std::exchange(texture->m_gpu.m_isUpToDate, true)) return image.texture;
  const bool onlyForThis = texture->m_needsPainting;
  image.Upload(*texture, texture->bytes(), !m_isSoftwareRendered);
  if (onlyForThis) texture->FreePaintedPixels();
  return image.texture;
}

// The presenter's thread may still be showing the screen's canvas: waits for it before the canvas is drawn into again.
Canvas& Drawer::WaitUntilFree(Canvas& canvas) {
  if (&canvas != m_screen.canvas.get()) return canvas;
  m_window->EndPass();
  m_window->WaitForLastFrame();
  return canvas;
}

Canvas& Drawer::EnsureSize(std::unique_ptr<Canvas>& canvas, int width, int height, Canvas::Kind kind, int samples) {
  if (canvas && canvas->width == width && canvas->height == height && canvas->samples == samples) return *canvas;
  canvas.reset();
  canvas = std::make_unique<Canvas>(m_window, width, height, kind, samples);
  return *canvas;
}

gl::Target& Drawer::TargetOf(const RenderTexture* texture) {
  if (!texture) {
    EnsureSize(m_screen.canvas, Graphics::display().width, Graphics::display().height);
    return m_screen;
  }
  auto& target = GpuData<gl::Target>(texture->m_gpu);
  const Canvas& canvas = EnsureSize(target.canvas, texture->width(), texture->height());
  if (!std::exchange(texture->m_gpu.m_isUpToDate, true))
    gl::SetSampling(canvas.texture, texture->smooth, texture->clamp);
  return target;
}

static std::string JoinLines(const std::vector<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  return text;
}

static std::string ReplaceMarker(const std::string& lines, std::string_view mark, std::string text) {
  return text.replace(text.find(mark), mark.size(), lines);
}

const gl::Program& Drawer::ProgramOf(const DrawList::Look& look, const DrawList::Batch& batch, bool lowQuality) {
  const Shader& shader = *look.shader;
  Pass pass = batch.pass;
  gl::Variant variant{look.keywords,
                      pass == Pass::Shadow    ? "SHADOW"
                      : pass == Pass::Outline ? "OUTLINE"
                                              : "PLAIN",
                      batch.texture != nullptr, lowQuality};
  auto& programs = GpuData<gl::Programs>(shader.m_gpu);
  if (auto known = programs.find(variant); known != programs.end()) return *known->second;

  const bool isShadowPass = pass == Pass::Shadow;
  std::string defines = fmt::format("#define {}\n", variant.pass);
  if (!isShadowPass)
    defines += fmt::format("#define {}\n#define {}\n#define {}\n", shader.lit ? "LIT" : "UNLIT",
                           lowQuality ? "LOW_QUALITY" : "FULL_QUALITY", variant.textured ? "TEXTURED" : "UNTEXTURED");
  std::string vertexLines = JoinLines(shader.vertex), surfaceLines = isShadowPass ? "" : JoinLines(shader.surface);
  const bool reads = !vertexLines.empty() || !surfaceLines.empty();
  if (reads) {
    for (std::size_t i = 0; look.keywords >> i; ++i)
      if (look.keywords >> i & 1) defines += fmt::format("#define {}\n", shader.keywords[i]);
    for (std::size_t i = 0; i < shader.properties().perObject.size(); ++i)
      defines += fmt::format("#define {} own{}\n", shader.perObject[i], i);
    for (const std::string& parameter : shader.parameters) defines += fmt::format("uniform {};\n", parameter);
  }
  std::weak_ptr<gl::Program>& shared = m_programs[defines + vertexLines + "\n" + surfaceLines];
  std::shared_ptr<gl::Program> program = shared.lock();
  if (!program) {
    const std::string start = glsl::kSceneShaderStart + defines;
    program = std::make_shared<gl::Program>(
        m_window, shader.name, start + ReplaceMarker(vertexLines, "VERTEX", glsl::kVertexShader),
        start + (isShadowPass ? "void main() {}" : ReplaceMarker(surfaceLines, "SURFACE", glsl::kSurfaceShader)));
    if (program->isValid() && reads) program->FindParameters(shader);
    shared = program;
    if (!m_loading) shader.m_gpu.m_gpuData->lastLocation = kNeverFreed;
  }
  return *programs.emplace(variant, std::move(program)).first->second;
}

const gl::Program& Drawer::ProgramOf(Effect effect) {
  static constexpr struct {
    const char *name, *start, *text;
  } kEffects[] = {{"lamps", glsl::kSceneShaderStart, glsl::kLampMap},
                  {"bright", glsl::kVersion, glsl::kBright},
                  {"blur", glsl::kVersion, glsl::kBlur},
                  {"soften", glsl::kVersion, glsl::kSmallBlur},
                  {"finish", glsl::kVersion, glsl::kPostEffects},
                  {"finish, light", glsl::kVersionSmooth, glsl::kPostEffects},
                  {"stretch", glsl::kVersion, glsl::kCopyPicture}};
  std::optional<gl::Program>& program = m_effects[effect];
  const auto& [name, start, text] = kEffects[effect];
  if (!program) program.emplace(m_window, name, glsl::kFullscreenVertexShader, std::string(start) + text);
  return *program;
}

// --- drawing

static void SetEnabled(GLenum what, bool on) {
  (on ? glEnable : glDisable)(what);
}

// Uploads all textures before drawing begins, since an upload changes which textures are bound.
void Drawer::Prepare(const DrawList& list) {
  for (const DrawList::Batch& batch : list.batches()) {
    TextureOf(batch.texture);
    for (const ShaderValues::Value* value : list.values(list.look(batch)))
      if (auto* texture = std::get_if<Ref<Texture>>(value)) TextureOf(texture->get());
  }
  TextureOf(nullptr);
  glBindBuffer(GL_ARRAY_BUFFER, m_instanceData);
  glBufferData(GL_ARRAY_BUFFER, std::span(list.instances()).size_bytes(), list.instances().data(), GL_STREAM_DRAW);
}

static void SetRenderState(const Shader& shader, Pass pass) {
  const bool hidden = pass == Pass::Hidden, area = pass == Pass::CoveredArea, covered = pass == Pass::Covered;
  const bool blended = hidden || covered || pass == Pass::Transparent;
  SetEnabled(GL_CULL_FACE, pass == Pass::Outline || !shader.twoSided);
  glCullFace(pass == Pass::Outline ? GL_FRONT : GL_BACK);  // an outline is the back of a slightly larger thing
  SetEnabled(GL_DEPTH_TEST, shader.depth);
  // CoveredArea leaves the depth of the farthest hidden part, so that Covered can then find the nearest.
  glDepthFunc(hidden || area ? GL_GREATER : GL_LEQUAL);
  glDepthMask(!hidden && pass != Pass::Transparent);
  glColorMask(!area, !area, !area, !area);

  // Stencil values, by what was drawn in a pixel. Silhouettes of Hidden are transparent, so each of their pixels is
  // drawn only once. Those of Covered are drawn over them, but not over what is in front.
  constexpr int kHidden = 1, kCovered = 2, kForemost = 3;
  SetEnabled(GL_STENCIL_TEST, hidden || area || covered || pass == Pass::Foremost || pass == Pass::Outline);
  if (hidden) glStencilFunc(GL_GREATER, kHidden, 3);
  else if (area || covered) glStencilFunc(area ? GL_GEQUAL : GL_EQUAL, kCovered, 3);
  else glStencilFunc(GL_ALWAYS, kForemost, 3);
  SetEnabled(GL_BLEND, blended);
  glBlendFuncSeparate(GL_SRC_ALPHA, shader.blend == Shader::Blend::Add ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA, GL_ONE,
                      GL_ONE_MINUS_SRC_ALPHA);
}

int Drawer::DrawBatches(const DrawList& list, std::span<const DrawList::Batch> batches, bool lowQuality) {
  // A software renderer transforms vertices on this thread and fills pixels on the others, but those only begin at the
  // end of a pass or at a flush. Flushing whenever they have nothing left to do lets both run at once; parts of fewer
  // triangles than kMinTrianglesPerFlush would cost more than they gain.
  constexpr std::size_t kMinTrianglesPerFlush = 1'500;
  GLsync filled = nullptr;  // signalled when the pixels of the last part are filled
  std::size_t part = 0;
  int calls = 0;
  const DrawList::Batch* last = nullptr;
  for (const DrawList::Batch& batch : batches) {
    const DrawList::Look& look = list.look(batch);
    if (!last || last->look != batch.look || last->pass != batch.pass || !last->texture != !batch.texture) {
      const gl::Program& program = ProgramOf(look, batch, lowQuality);
      if (!program.isValid()) continue;
      program.Use();
      SetRenderState(*look.shader, batch.pass);
      for (std::size_t i = 0; i < program.parameters(); ++i) {
        const ShaderValues::Value* value = list.values(look)[i];
        if (!program.IsTexture(i)) program.Set(i, value);
        else
          gl::BindTexture(gl::Program::kFirstParameterUnit + int(i),
                          TextureOf(ShaderValues::As<Ref<Texture>>(value).get()));
      }
    }
    last = &batch;
    gl::BindTexture(gl::Program::kMainTextureUnit, TextureOf(batch.texture));
    glFrontFace(batch.mirrored ? GL_CCW : GL_CW);
    const gl::Geometry& geometry = GeometryOf(*batch.mesh);
    if (batch.pass == Pass::Transparent && look.shader->blend == Shader::Blend::None) {
      // A solid thing that fades shows only its nearest side: its depth is drawn first.
      glColorMask(false, false, false, false);
      glDepthMask(true);
      geometry.Draw(batch, m_instanceData);
      glColorMask(true, true, true, true);
      ++calls;
    }
    geometry.Draw(batch, m_instanceData);
    ++calls;
    part += batch.triangleCount();
    if (m_isSoftwareRendered && part >= kMinTrianglesPerFlush &&
        (!filled || glClientWaitSync(filled, 0, 0) != GL_TIMEOUT_EXPIRED)) {
      glDeleteSync(filled);
      m_window->EndPass();
      filled = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
      glFlush();
      part = 0;
    }
  }
  glDeleteSync(filled);
  for (GLenum rule : {GL_CULL_FACE, GL_DEPTH_TEST, GL_STENCIL_TEST, GL_BLEND}) glDisable(rule);
  glDepthMask(true);
  return calls;
}

void Drawer::DrawLampMap() {
  constexpr int kLampMapSize = 96;
  EnsureSize(m_lampMap, kLampMapSize, kLampMapSize).Bind();
  ProgramOf(kLampMap).Use();
  glBindVertexArray(m_emptyVertexArray);
  glDrawArrays(GL_TRIANGLES, 0, 6);
}

// With lowQuality, draws the shadow and lamp maps in one frame and the bloom in the next, and reuses the other of the
// last frame: a delay of one frame isn't visible.
Drawer::Redraw Drawer::ReuseLastFrame(const View& view, View::Frame& frame) {
  if (!view.lowQuality) {
    m_lastView.camera = nullptr;  // it draws over the maps
    return {};
  }
  // Units: if the eye has moved farther, the view has jumped, and everything is drawn anew.
  constexpr float kMaxEyeMove = 0.5f;
  const View::Frame& last = m_lastView.frame;
  const bool jumped = m_lastView.camera != &view.camera || m_lastView.width != view.width ||
                      m_lastView.height != view.height || (frame.shadow > 0) != (last.shadow > 0) ||
                      Distance(frame.eye, last.eye) >= kMaxEyeMove || Distance(frame.toSun, last.toSun) >= 0.01f;
  const Redraw redraw{.maps = jumped || !m_lastView.mapsRedrawn, .bloom = jumped || m_lastView.mapsRedrawn};
  if (!redraw.maps) {
    frame.sunCamera = last.sunCamera;
    frame.shadowPixel = last.shadowPixel;
    frame.lampArea = last.lampArea;
  }
  m_lastView = {&view.camera, view.width, view.height, frame, redraw.maps};
  return redraw;
}

int Drawer::Draw(const View& view, const DrawList& list) {
  m_window->BeginToDraw();
  Prepare(list);
  std::span all(list.batches());
  auto seen = std::ranges::find_if(all, [](auto& batch) { return batch.pass != Pass::Shadow; });
  View::Frame frame = view.frame;
  if (seen == all.begin()) frame.shadow = 0;
  const Redraw redraw = ReuseLastFrame(view, frame);
  glBindBuffer(GL_UNIFORM_BUFFER, m_frameData);
  glBufferData(GL_UNIFORM_BUFFER, sizeof frame, &frame, GL_STREAM_DRAW);

  if (view.lowQuality && redraw.maps) DrawLampMap();
  int calls = 0;
  if (frame.shadow > 0 && redraw.maps) {
    EnsureSize(m_shadowMap, view.shadowPixels, view.shadowPixels, Canvas::kShadow).Bind();
    glClear(GL_DEPTH_BUFFER_BIT);
    calls += DrawBatches(list, {all.begin(), seen}, view.lowQuality);
  }
  gl::BindTexture(gl::Program::kSecondTextureUnit, m_shadowMap ? m_shadowMap->texture : 0u);
  gl::BindTexture(gl::Program::kLampTextureUnit, m_lampMap ? m_lampMap->texture : 0u);

  // A camera that clears the picture draws into a framebuffer of its own when it needs antialiasing or a lower
  // resolution. Cameras that draw over an existing picture draw straight into that.
  const Camera& camera = view.camera;
  gl::Target& target = TargetOf(camera._Target.get());
  bool clears = camera._Clear == Camera::Clear::Color;
  const int samples = std::clamp(view.samples, 0, m_maxSamples);
  bool smaller = view.height != target.canvas->height;
  bool separate = clears && (samples > 0 || smaller || view.lowQuality);
  Canvas& canvas = separate ? EnsureSize(target.scene, view.width, view.height, Canvas::kColor, samples)
                            : WaitUntilFree(*target.canvas);
  canvas.AddDepth();
  if (target.depthInScene && camera._Clear == Camera::Clear::Nothing) target.scene->CopyDepthTo(canvas);
  target.depthInScene = separate;
  canvas.Bind();
  glClearColor(camera._Background.r, camera._Background.g, camera._Background.b, camera._Background.a);
  glClear(GL_STENCIL_BUFFER_BIT | (camera._Clear != Camera::Clear::Nothing ? GL_DEPTH_BUFFER_BIT : 0) |
          (clears ? GL_COLOR_BUFFER_BIT : 0));
  calls += DrawBatches(list, {seen, all.end()}, view.lowQuality);
  ApplyPostEffects(view, canvas, target, redraw.bloom);
  return calls;
}

// --- effects

static void Run(const gl::Program& program, Vec4 settings, const Canvas& from, const Canvas& to) {
  program.Use();
  program.Set("u_settings", settings);
  gl::BindTexture(gl::Program::kMainTextureUnit, from.texture);
  to.Bind();
  glDrawArrays(GL_TRIANGLES, 0, 6);
}

// Bloom: the bright parts of the picture, blurred. A software renderer pays for each pass, however small: with
// lowQuality there are only two, at half the resolution.
const Canvas& Drawer::DrawBloom(const Canvas& picture, float threshold, gl::Target& target, bool lowQuality,
                                bool isRedrawn) {
  const int parts = lowQuality ? 8 : 4;
  int width = std::max(1, picture.width / parts), height = std::max(1, picture.height / parts);
  const Canvas& bloom = EnsureSize(target.bloom[0], width, height);
  const Canvas& between = EnsureSize(target.bloom[1], width, height);
  if (!isRedrawn) return between;
  Run(ProgramOf(kBright), {threshold, float(parts / 2 - 1)}, picture, bloom);
  if (lowQuality) {
    Run(ProgramOf(kSmallBlur), {1.45f / float(width), 1.45f / float(height)}, bloom, between);
    return between;
  }
  for (float step : {1.0f, 2.5f}) {
    Run(ProgramOf(kBlur), {step / float(width), 0}, bloom, between);
    Run(ProgramOf(kBlur), {0, step / float(height)}, between, bloom);
  }
  return bloom;
}

// Copies what was drawn into the target's canvas, applies the camera's post effects and scales up a picture of lower
// resolution.
void Drawer::ApplyPostEffects(const View& view, const Canvas& drawn, gl::Target& target, bool redrawsBloom) {
  Canvas& canvas = *target.canvas;
  const PostEffects* effects = view.camera.Get<PostEffects>();
  if (effects && !effects->enabled()) effects = nullptr;
  bool graded = effects && effects->_Grading && effects->_Grading->enabled;
  bool hasBloom = effects && effects->_Bloom && effects->_Bloom->enabled;
  bool stretched = drawn.width != canvas.width || drawn.height != canvas.height;
  bool plain = !graded && !hasBloom;
  if (plain && &drawn == &canvas) return;

  const Canvas* from = &drawn;
  if (plain ? stretched && drawn.samples > 0 : drawn.samples > 0 || &drawn == &canvas) {
    from = &EnsureSize(target.copy, drawn.width, drawn.height);
    drawn.CopyTo(*from);
  }
  if (plain) return from->CopyTo(WaitUntilFree(canvas));

  glBindVertexArray(m_emptyVertexArray);
  const Canvas& bloom =
      hasBloom ? DrawBloom(*from, effects->_Bloom->threshold, target, view.lowQuality, redrawsBloom) : *from;
  gl::BindTexture(gl::Program::kSecondTextureUnit, bloom.texture);
  auto grading = graded ? *effects->_Grading : PostEffects::Grading{.saturation = 1, .contrast = 1, .vignette = 0};
  // With lowQuality, applies the effects before scaling up: there are fewer pixels then, which leaves time for
  // antialiasing.
  const bool small = view.lowQuality && &drawn != &canvas;
  const gl::Program& finish = ProgramOf(small ? kSmoothPostEffects : kPostEffects);
  const Canvas& finished = small ? EnsureSize(target.copy, drawn.width, drawn.height) : WaitUntilFree(canvas);
  finish.Use();
  finish.Set("u_tint", {grading.tint.r, grading.tint.g, grading.tint.b, 1});
  Run(finish, {grading.saturation, grading.contrast, grading.vignette, hasBloom ? effects->_Bloom->intensity : 0},
      *from, finished);
  if (small) Run(ProgramOf(kCopyPicture), {}, finished, WaitUntilFree(canvas));
}

// --- the screen

void Drawer::ClearScreen() {
  m_window->BeginToDraw();
  WaitUntilFree(*TargetOf(nullptr).canvas).Bind();
  glClearColor(0, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  m_screen.depthInScene = false;
}

void Drawer::KeepFrame() {
  if (!m_screen.canvas) return;
  m_window->BeginToDraw();
  const Canvas& screen = *m_screen.canvas;  // not from TargetOf: that is empty when the window has just been resized
  screen.CopyTo(EnsureSize(m_keptFrame, screen.width, screen.height));
  gl::SetSampling(m_keptFrame->texture, false, true);  // a software renderer blends unsmoothed pixels twice as fast
}

void Drawer::BlendKeptFrame(float share) {
  if (!m_keptFrame) return;
  if (share <= 0) return m_keptFrame.reset();
  glEnable(GL_BLEND);
  glBlendColor(0, 0, 0, share);
  glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
  glBindVertexArray(m_emptyVertexArray);
  Run(ProgramOf(kCopyPicture), {}, *m_keptFrame, *TargetOf(nullptr).canvas);
  glDisable(GL_BLEND);
}

void Drawer::Show() {
  // Returns memory that only the first frames of a location needed.
  if (m_framesUntilTrim > 0 && --m_framesUntilTrim == 0) ReturnFreedMemory();
  m_window->BeginToDraw();
  const Canvas& picture = *TargetOf(nullptr).canvas;
  m_window->Show(picture.buffer, picture.texture, ProgramOf(kCopyPicture).id(), {picture.width, picture.height});
}

void Drawer::Read(const RenderTexture* from, int x, int y, Texture& to) {
  m_window->BeginToDraw();
  TargetOf(from).canvas->Bind();
  glReadPixels(x, y, to.width(), to.height(), GL_RGBA, GL_UNSIGNED_BYTE, to.bytes().data());
}

}  // namespace rt
