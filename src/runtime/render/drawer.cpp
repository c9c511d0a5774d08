#include "runtime/render/drawer.h"

#include <epoxy/gl.h>

#include <cstddef>

#include "runtime/core/clock.h"
#include "runtime/render/glsl.h"

namespace rt {

namespace {

constexpr int kShadowSize = 2048;

// Ends what the card keeps, as long as there is a window that it belongs to.
struct Owned : GpuData {
  explicit Owned(const std::shared_ptr<Window>& window) : m_window(window) {}
  bool Reach() const {
    auto window = m_window.lock();
    if (window) window->Use();
    return window != nullptr;
  }
  std::weak_ptr<Window> m_window;
};

struct FrameBlock {
  Matrix4 camera, sunCamera;
  Vec4 eye, ambient, toSun, limits;
  std::array<Vec4, kLights> lights, lightColors;
};

std::string WithLines(std::string text, std::string_view mark, const std::vector<std::string>& lines) {
  std::string code;
  for (const std::string& line : lines)
    if (!line.starts_with("uniform ")) code += line + "\n";
  return text.replace(text.find(mark), mark.size(), code);
}

std::string Uniforms(const Shader& shader) {
  std::string result;
  for (auto* lines : {&shader.vertex, &shader.surface})
    for (const std::string& line : *lines)
      if (line.starts_with("uniform ") && result.find(line) == std::string::npos) result += line + "\n";
  return result;
}

// 0, with the compiler's words in the log, when a text is wrong.
GLuint Link(std::string_view name, const std::string& vertex, const std::string& fragment) {
  GLuint program = glCreateProgram();
  char words[1024];
  GLint good = 0;
  for (auto& [kind, text] : {std::pair{GL_VERTEX_SHADER, &vertex}, std::pair{GL_FRAGMENT_SHADER, &fragment}}) {
    GLuint part = glCreateShader(GLenum(kind));
    const char* start = text->c_str();
    glShaderSource(part, 1, &start, nullptr);
    glCompileShader(part);
    glGetShaderiv(part, GL_COMPILE_STATUS, &good);
    if (!good) {
      glGetShaderInfoLog(part, sizeof words, nullptr, words);
      LogError("Shader {}: {}", name, words);
    }
    glAttachShader(program, part);
    glDeleteShader(part);
  }
  glLinkProgram(program);
  glGetProgramiv(program, GL_LINK_STATUS, &good);
  if (good) return program;
  glDeleteProgram(program);
  return 0;
}

GLuint NewTexture(GLint inner, int width, int height, GLenum outer, GLenum kind, GLint filter) {
  GLuint id;
  glGenTextures(1, &id);
  glBindTexture(GL_TEXTURE_2D, id);
  glTexImage2D(GL_TEXTURE_2D, 0, inner, width, height, 0, outer, kind, nullptr);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  return id;
}

}  // namespace

struct Drawer::MeshData : Owned {
  using Owned::Owned;
  ~MeshData() override {
    if (!Reach()) return;
    glDeleteVertexArrays(1, &array);
    glDeleteBuffers(2, buffers);
  }
  struct Range {
    GLenum topology;
    GLsizei count;
    std::size_t offset;
  };
  GLuint array = 0, buffers[2] = {};
  std::vector<Range> submeshes;
};

// A texture, and what is needed to draw into it.
struct Drawer::Picture : Owned {
  using Owned::Owned;
  ~Picture() override {
    if (!Reach()) return;
    GLuint textures[] = {color, depth};
    glDeleteTextures(2, textures);
    glDeleteFramebuffers(1, &buffer);
  }
  // Makes it drawable. False when the card can't.
  bool Make(int w, int h, bool withDepth) {
    width = w, height = h;
    color = NewTexture(GL_RGBA8, w, h, GL_RGBA, GL_UNSIGNED_BYTE, GL_LINEAR);
    if (withDepth) depth = NewTexture(GL_DEPTH_COMPONENT24, w, h, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, GL_NEAREST);
    glGenFramebuffers(1, &buffer);
    glBindFramebuffer(GL_FRAMEBUFFER, buffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, color, 0);
    if (withDepth) glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
    return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
  }
  GLuint color = 0, depth = 0, buffer = 0;
  int width = 0, height = 0;
};

struct Drawer::Program : Owned {
  using Owned::Owned;
  ~Program() override {
    if (Reach()) glDeleteProgram(id);
  }
  struct Parameter {
    ShaderProperty name;
    GLint location, unit;  // unit: of a texture, or -1
  };
  GLuint id = 0;
  std::vector<Parameter> parameters;  // the shader's own
};

struct Drawer::Impl {
  std::shared_ptr<Window> window;
  int samples = 0;
  std::shared_ptr<Picture> screen, finished, shine[2];  // the last three for effects
  GLuint frame = 0, instances = 0, empty = 0;           // buffers, and a vertex array without data
  GLuint white = 0;
  GLuint shadows = 0, shadowBuffer = 0;
  GLuint shadowProgram = 0, bright = 0, blur = 0, finish = 0;
  // Where pictures with smooth edges are drawn first.
  struct {
    GLuint buffer = 0, color = 0, depth = 0;
    int width = 0, height = 0, samples = 0;
  } smooth;

  MeshData& Data(const Mesh& mesh);
  const Picture& Data(const Texture& texture);
  const Program& Data(const Shader& shader);
  void SetParameters(const Program& program, const DrawList::Batch& batch);
  void SendInstances(const DrawList& list);
  void DrawBatch(const DrawList::Batch& batch);
  GLuint SmoothBuffer(int width, int height);
  void Finish(const View& view, const Picture& target);
};

static void SetNumber(GLuint program, const char* name, float value) {
  glUniform1f(glGetUniformLocation(program, name), value);
}

Drawer::Drawer(std::shared_ptr<Window> window) : m(std::make_unique<Impl>()) {
  m->window = std::move(window);
  m->window->Use();
  glGenBuffers(1, &m->frame);
  glGenBuffers(1, &m->instances);
  glGenVertexArrays(1, &m->empty);
  glBindBufferBase(GL_UNIFORM_BUFFER, 0, m->frame);

  m->white = NewTexture(GL_RGBA8, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, GL_NEAREST);
  std::uint32_t white = ~0u;
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &white);

  m->shadows = NewTexture(GL_DEPTH_COMPONENT24, kShadowSize, kShadowSize, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
  glGenFramebuffers(1, &m->shadowBuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, m->shadowBuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, m->shadows, 0);
  glDrawBuffer(GL_NONE);

  m->shadowProgram = Link("shadow", std::string(glsl::kFrame) + glsl::kShadowVertex, std::string(glsl::kFrame) + glsl::kNothing);
  m->bright = Link("bright", glsl::kFullPicture, glsl::kBright);
  m->blur = Link("blur", glsl::kFullPicture, glsl::kBlur);
  m->finish = Link("finish", glsl::kFullPicture, glsl::kFinish);
  for (auto [program, name, unit] : {std::tuple{m->finish, "u_depth", 1}, {m->finish, "u_shine", 2}}) {
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, name), unit);
  }
  glFrontFace(GL_CW);
}

Drawer::~Drawer() { m->window->Use(); }  // the rest ends with the window

void Drawer::Change(const Display& display) {
  m->window->Change(display);
  GLint most = 0;
  glGetIntegerv(GL_MAX_SAMPLES, &most);
  m->samples = std::min(display.samples, int(most));
  if (m->screen && m->screen->width == display.width && m->screen->height == display.height) return;
  m->screen = std::make_shared<Picture>(m->window);
  m->screen->Make(display.width, display.height, true);
  glClearColor(0, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  m->finished = m->shine[0] = m->shine[1] = nullptr;
}

Drawer::MeshData& Drawer::Impl::Data(const Mesh& mesh) {
  if (mesh.m_gpu) return static_cast<MeshData&>(*mesh.m_gpu);
  auto data = std::make_shared<MeshData>(window);
  struct Corner {
    Vec3 position, normal;
    float glow;
    Vec2 uv;
    std::uint8_t color[4];
  };
  std::vector<Corner> corners(mesh.vertices.size());
  for (std::size_t i = 0; i < corners.size(); ++i) {
    Color color = i < mesh.colors.size() ? mesh.colors[i] : Color{1, 1, 1, 1};
    auto byte = [](float value) { return std::uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    corners[i] = {mesh.vertices[i], i < mesh.normals.size() ? mesh.normals[i] : kUp,
                  i < mesh.glow.size() ? mesh.glow[i] : 0, i < mesh.uv.size() ? mesh.uv[i] : Vec2{},
                  {byte(color.r), byte(color.g), byte(color.b), byte(color.a)}};
  }
  std::vector<std::uint32_t> indices;
  for (const Mesh::Submesh& submesh : mesh.submeshes) {
    data->submeshes.push_back({GLenum(submesh.topology == Mesh::Topology::Lines ? GL_LINES : GL_TRIANGLES),
                               GLsizei(submesh.indices.size()), indices.size() * sizeof(std::uint32_t)});
    // A corner that doesn't exist would read foreign memory.
    for (std::uint32_t index : submesh.indices) indices.push_back(index < corners.size() ? index : 0);
  }
  glGenVertexArrays(1, &data->array);
  glGenBuffers(2, data->buffers);
  glBindVertexArray(data->array);
  glBindBuffer(GL_ARRAY_BUFFER, data->buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(corners.size() * sizeof(Corner)), corners.data(), GL_STATIC_DRAW);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, data->buffers[1]);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * sizeof(std::uint32_t)), indices.data(), GL_STATIC_DRAW);
  auto attribute = [](GLuint place, GLint count, GLenum kind, GLboolean share, std::size_t offset) {
    glEnableVertexAttribArray(place);
    glVertexAttribPointer(place, count, kind, share, sizeof(Corner), reinterpret_cast<void*>(offset));
  };
  attribute(0, 3, GL_FLOAT, GL_FALSE, offsetof(Corner, position));
  attribute(1, 4, GL_FLOAT, GL_FALSE, offsetof(Corner, normal));  // and the glow behind it
  attribute(2, 2, GL_FLOAT, GL_FALSE, offsetof(Corner, uv));
  attribute(3, 4, GL_UNSIGNED_BYTE, GL_TRUE, offsetof(Corner, color));
  for (GLuint i = 4; i < 12; ++i) {
    glEnableVertexAttribArray(i);
    glVertexAttribDivisor(i, 1);
  }
  mesh.m_gpu = data;
  return *data;
}

const Drawer::Picture& Drawer::Impl::Data(const Texture& texture) {
  if (texture.m_gpu) return static_cast<Picture&>(*texture.m_gpu);
  auto data = std::make_shared<Picture>(window);
  data->width = texture.width(), data->height = texture.height();
  if (texture.type().Is(RenderTexture::StaticType())) {
    if (!data->Make(texture.width(), texture.height(), true)) LogError("No picture of {} x {} to draw into", texture.width(), texture.height());
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  } else {
    bool alpha = texture.format() == Texture::Format::Alpha8;
    data->color = NewTexture(alpha ? GL_R8 : GL_RGBA8, texture.width(), texture.height(), alpha ? GL_RED : GL_RGBA,
                             GL_UNSIGNED_BYTE, texture.smooth ? GL_LINEAR : GL_NEAREST);
    if (texture.readable()) {
      glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
      glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, texture.width(), texture.height(), alpha ? GL_RED : GL_RGBA,
                      GL_UNSIGNED_BYTE, texture.pixels().data());
    }
    constexpr GLint kWhiteWithAlpha[] = {GL_ONE, GL_ONE, GL_ONE, GL_RED};
    if (alpha) glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, kWhiteWithAlpha);
    if (texture.mipmaps) {
      glGenerateMipmap(GL_TEXTURE_2D);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    }
  }
  if (!texture.clamp) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_REPEAT);
  }
  texture.m_gpu = data;
  return *data;
}

const Drawer::Program& Drawer::Impl::Data(const Shader& shader) {
  if (shader.m_gpu) return static_cast<Program&>(*shader.m_gpu);
  auto data = std::make_shared<Program>(window);
  std::string own;
  for (std::size_t i = 0; i < std::min<std::size_t>(2, shader.perObject.size()); ++i)
    own += fmt::format("#define {} own{}\n", shader.perObject[i], i);
  std::string start = glsl::kFrame + std::string(shader.lit ? "#define LIT\n" : "") + own + Uniforms(shader);
  data->id = Link(shader.name, start + WithLines(glsl::kVertex, "VERTEX", shader.vertex),
                  start + WithLines(glsl::kSurface, "SURFACE", shader.surface));
  shader.m_gpu = data;
  if (!data->id) return *data;
  glUseProgram(data->id);
  glUniform1i(glGetUniformLocation(data->id, "u_shadows"), 1);
  GLint count = 0, unit = 2;
  glGetProgramiv(data->id, GL_ACTIVE_UNIFORMS, &count);
  for (GLint i = 0; i < count; ++i) {
    char name[128];
    GLint size;
    GLenum kind;
    glGetActiveUniform(data->id, GLuint(i), sizeof name, nullptr, &size, &kind, name);
    std::string_view plain(name);
    plain = plain.substr(0, plain.find('['));  // arrays are told as "name[0]"
    GLint location = glGetUniformLocation(data->id, name);
    if (location < 0 || plain.starts_with("u_")) continue;
    bool isTexture = kind == GL_SAMPLER_2D;
    if (isTexture) glUniform1i(location, unit);
    data->parameters.push_back({ShaderProperty(plain), location, isTexture ? unit++ : -1});
  }
  return *data;
}

void Drawer::Impl::SetParameters(const Program& program, const DrawList::Batch& batch) {
  for (const Program::Parameter& parameter : program.parameters) {
    const ShaderValues::Value* value = batch.values ? batch.values->Find(parameter.name) : nullptr;
    if (!value && batch.material) value = batch.material->Find(parameter.name);
    if (!value) value = Graphics::globals().Find(parameter.name);
    if (parameter.unit >= 0) {
      auto* texture = value ? std::get_if<Ref<Texture>>(value) : nullptr;
      GLuint id = texture && *texture ? Data(**texture).color : white;
      glActiveTexture(GLenum(GL_TEXTURE0 + parameter.unit));
      glBindTexture(GL_TEXTURE_2D, id);
      continue;
    }
    if (!value) continue;
    GLint at = parameter.location;
    if (auto* number = std::get_if<float>(value)) glUniform1f(at, *number);
    else if (auto* whole = std::get_if<int>(value)) glUniform1i(at, *whole);
    else if (auto* vector = std::get_if<Vec4>(value)) glUniform4fv(at, 1, &vector->x);
    else if (auto* matrix = std::get_if<Matrix4>(value)) glUniformMatrix4fv(at, 1, GL_FALSE, matrix->m.data());
    else if (auto* list = std::get_if<std::vector<Vec4>>(value); list && !list->empty())
      glUniform4fv(at, GLsizei(list->size()), &(*list)[0].x);
  }
}

void Drawer::Impl::SendInstances(const DrawList& list) {
  glBindBuffer(GL_ARRAY_BUFFER, instances);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(list.instances().size() * sizeof(DrawList::Instance)),
               list.instances().data(), GL_STREAM_DRAW);
}

void Drawer::Impl::DrawBatch(const DrawList::Batch& batch) {
  const MeshData& mesh = Data(*batch.mesh);
  if (batch.submesh >= mesh.submeshes.size()) return;
  glBindVertexArray(mesh.array);
  glBindBuffer(GL_ARRAY_BUFFER, instances);
  for (GLuint i = 0; i < 8; ++i)
    glVertexAttribPointer(4 + i, 4, GL_FLOAT, GL_FALSE, sizeof(DrawList::Instance),
                          reinterpret_cast<void*>(batch.first * sizeof(DrawList::Instance) + i * sizeof(Vec4)));
  const MeshData::Range& range = mesh.submeshes[batch.submesh];
  glDrawElementsInstanced(range.topology, range.count, GL_UNSIGNED_INT, reinterpret_cast<void*>(range.offset),
                          GLsizei(batch.count));
}

GLuint Drawer::Impl::SmoothBuffer(int width, int height) {
  if (smooth.width == width && smooth.height == height && smooth.samples == samples) return smooth.buffer;
  if (!smooth.buffer) {
    glGenFramebuffers(1, &smooth.buffer);
    glGenRenderbuffers(1, &smooth.color);
    glGenRenderbuffers(1, &smooth.depth);
  }
  glBindFramebuffer(GL_FRAMEBUFFER, smooth.buffer);
  for (auto [part, format, place] : {std::tuple{smooth.color, GL_RGBA8, GL_COLOR_ATTACHMENT0},
                                     {smooth.depth, GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT}}) {
    glBindRenderbuffer(GL_RENDERBUFFER, part);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GLenum(format), width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GLenum(place), GL_RENDERBUFFER, part);
  }
  smooth.width = width, smooth.height = height, smooth.samples = samples;
  return smooth.buffer;
}

int Drawer::Draw(const View& view, const DrawList& list, const DrawList& casters) {
  m->window->Use();
  const Picture& target = view.target ? m->Data(*view.target) : *m->screen;
  FrameBlock block{view.camera, view.sun, {view.eye.x, view.eye.y, view.eye.z, float(Clock::current().time)},
                   {view.ambient.r, view.ambient.g, view.ambient.b, 1},
                   {view.toSun.x, view.toSun.y, view.toSun.z, view.shadow},
                   {float(view.lightCount), view.brightest, 0, 0}, view.lights, view.lightColors};
  glBindBuffer(GL_UNIFORM_BUFFER, m->frame);
  glBufferData(GL_UNIFORM_BUFFER, sizeof block, &block, GL_STREAM_DRAW);
  glDepthMask(GL_TRUE);
  glDepthFunc(GL_LEQUAL);
  glDisable(GL_BLEND);

  if (view.shadow > 0) {
    glBindFramebuffer(GL_FRAMEBUFFER, m->shadowBuffer);
    glViewport(0, 0, kShadowSize, kShadowSize);
    glClear(GL_DEPTH_BUFFER_BIT);
    glEnable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glUseProgram(m->shadowProgram);
    m->SendInstances(casters);
    for (const DrawList::Batch& batch : casters.batches())
      if (batch.shadow && !batch.transparent) m->DrawBatch(batch);
  }

  // A picture that starts anew is drawn with smooth edges; what is laid over it goes straight into it.
  bool smooth = m->samples > 0 && view.clear == Camera::Clear::Color;
  glBindFramebuffer(GL_FRAMEBUFFER, smooth ? m->SmoothBuffer(target.width, target.height) : target.buffer);
  glViewport(0, 0, target.width, target.height);
  glClearColor(view.background.r, view.background.g, view.background.b, view.background.a);
  if (view.clear != Camera::Clear::Nothing)
    glClear(GL_DEPTH_BUFFER_BIT | (view.clear == Camera::Clear::Color ? GL_COLOR_BUFFER_BIT : 0));

  m->SendInstances(list);
  glActiveTexture(GL_TEXTURE1);
  glBindTexture(GL_TEXTURE_2D, m->shadows);
  int calls = 0;
  for (const DrawList::Batch& batch : list.batches()) {
    const Shader& shader = *batch.shader;
    const Program& program = m->Data(shader);
    if (!program.id) continue;
    glUseProgram(program.id);
    m->SetParameters(program, batch);
    GLuint texture = batch.texture ? m->Data(*batch.texture).color : m->white;
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    (shader.twoSided ? glDisable : glEnable)(GL_CULL_FACE);
    (shader.depth ? glEnable : glDisable)(GL_DEPTH_TEST);
    // Lit things are solid even while one can see through them.
    glDepthMask(!batch.transparent || shader.lit);
    (batch.transparent ? glEnable : glDisable)(GL_BLEND);
    glBlendFuncSeparate(GL_SRC_ALPHA, shader.blend == Shader::Blend::Add ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA, GL_ONE,
                        GL_ONE_MINUS_SRC_ALPHA);
    m->DrawBatch(batch);
    ++calls;
  }
  glDisable(GL_BLEND);

  if (smooth) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, m->smooth.buffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, target.buffer);
    glBlitFramebuffer(0, 0, target.width, target.height, 0, 0, target.width, target.height,
                      GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT, GL_NEAREST);
  }
  if (view.effects || view.outline > 0) m->Finish(view, target);
  return calls;
}

void Drawer::Impl::Finish(const View& view, const Picture& target) {
  static const PostEffects::Grading kPlain{.enabled = true, .saturation = 1, .contrast = 1, .exposure = 1, .vignette = 0, .tint = {1, 1, 1, 1}};
  PostEffects::Grading grading = kPlain;
  PostEffects::Bloom bloom{.enabled = false};
  if (view.effects && view.effects->_Grading && view.effects->_Grading->enabled) grading = *view.effects->_Grading;
  if (view.effects && view.effects->_Bloom) bloom = *view.effects->_Bloom;

  auto size = [&](std::shared_ptr<Picture>& picture, int width, int height) -> Picture& {
    if (picture && picture->width == width && picture->height == height) return *picture;
    picture = std::make_shared<Picture>(window);
    picture->Make(width, height, false);
    return *picture;
  };
  auto pass = [&](GLuint program, const Picture& from, const Picture& to) {
    glUseProgram(program);
    glBindFramebuffer(GL_FRAMEBUFFER, to.buffer);
    glViewport(0, 0, to.width, to.height);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, from.color);
    glDrawArrays(GL_TRIANGLES, 0, 3);
  };
  glBindVertexArray(empty);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_CULL_FACE);
  if (bloom.enabled) {
    int width = std::max(1, target.width / 4), height = std::max(1, target.height / 4);
    Picture &a = size(shine[0], width, height), &b = size(shine[1], width, height);
    glUseProgram(bright);
    SetNumber(bright, "u_threshold", bloom.threshold);
    pass(bright, target, a);
    glUseProgram(blur);
    GLint step = glGetUniformLocation(blur, "u_step");
    for (float reach : {1.0f, 2.5f}) {
      glUniform2f(step, reach / float(width), 0);
      pass(blur, a, b);
      glUniform2f(step, 0, reach / float(height));
      pass(blur, b, a);
    }
  }
  glUseProgram(finish);
  SetNumber(finish, "u_outline", target.depth ? view.outline : 0);
  glUniform2f(glGetUniformLocation(finish, "u_range"), view.near, view.far);
  SetNumber(finish, "u_bloom", bloom.enabled ? bloom.intensity : 0);
  glUniform4f(glGetUniformLocation(finish, "u_grading"), grading.saturation, grading.contrast, grading.exposure,
              grading.vignette);
  glUniform3f(glGetUniformLocation(finish, "u_tint"), grading.tint.r, grading.tint.g, grading.tint.b);
  glActiveTexture(GL_TEXTURE1);
  glBindTexture(GL_TEXTURE_2D, target.depth);
  glActiveTexture(GL_TEXTURE2);
  glBindTexture(GL_TEXTURE_2D, bloom.enabled ? shine[0]->color : white);
  Picture& result = size(finished, target.width, target.height);
  pass(finish, target, result);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, result.buffer);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, target.buffer);
  glBlitFramebuffer(0, 0, target.width, target.height, 0, 0, target.width, target.height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

void Drawer::Show() {
  m->window->Use();
  Graphics::Size size = m->window->size();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, m->screen->buffer);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  glBlitFramebuffer(0, 0, m->screen->width, m->screen->height, 0, 0, size.width, size.height, GL_COLOR_BUFFER_BIT, GL_LINEAR);
  m->window->Show();
}

void Drawer::Upload(const Texture& texture) {
  m->window->Use();
  m->Data(texture);
}

std::vector<std::uint8_t> Drawer::Read(const RenderTexture* texture, int x, int y, int width, int height) {
  m->window->Use();
  glBindFramebuffer(GL_FRAMEBUFFER, (texture ? m->Data(*texture) : *m->screen).buffer);
  std::vector<std::uint8_t> pixels(std::size_t(width) * std::size_t(height) * 4);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  return pixels;
}

}  // namespace rt
