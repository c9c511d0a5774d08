#include "runtime/render/gl/gl_objects.h"

#include <epoxy/gl.h>

#include "runtime/core/memory.h"
#include "runtime/render/colors.h"
#include "runtime/render/gl/window.h"

namespace rt::gl {

Handle::Handle(const std::shared_ptr<Window>& window, Kind kind) : m_window(window), m_kind(kind) {
  switch (kind) {
    case kBuffer: glGenBuffers(1, &m_id); break;
    case kVertexArray: glGenVertexArrays(1, &m_id); break;
    case kTexture: glGenTextures(1, &m_id); break;
    case kFramebuffer: glGenFramebuffers(1, &m_id); break;
    case kRenderbuffer: glGenRenderbuffers(1, &m_id); break;
    case kProgram: m_id = glCreateProgram(); break;
  }
}

Handle::~Handle() {
  auto window = m_window.lock();
  if (!window) return;
  window->Use();
  switch (m_kind) {
    case kBuffer: glDeleteBuffers(1, &m_id); break;
    case kVertexArray: glDeleteVertexArrays(1, &m_id); break;
    case kTexture: glDeleteTextures(1, &m_id); break;
    case kFramebuffer: glDeleteFramebuffers(1, &m_id); break;
    case kRenderbuffer: glDeleteRenderbuffers(1, &m_id); break;
    case kProgram: glDeleteProgram(m_id); break;
  }
}

// --- meshes

namespace {

struct Corner {
  Vec3 position, normal;
  float glow;
  Vec2 uv;
  std::array<std::uint8_t, 4> color;
  // The direction in which the outline moves this vertex. Vertices at the same place share it: otherwise the outline
  // would have cracks. It is longer at sharp edges, where the outline would be too thin.
  Vec3 outlineOffset;
};
constexpr GLuint kCornerAttributes = 5, kInstanceAttributes = sizeof(DrawList::Instance) / sizeof(Vec4);

std::vector<Corner> VerticesOf(const Mesh& mesh) {
  auto place = [](Vec3 p) {
    return std::array{std::round(p.x * 1000), std::round(p.y * 1000), std::round(p.z * 1000)};
  };
  struct SharedCorner {
    Vec3 normals;
    float count = 0;
  };
  std::map<std::array<float, 3>, SharedCorner> sharedCorners;
  std::vector<Corner> corners;
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
    auto own = [&]<class T>(const std::vector<T>& list, T otherwise) { return i < list.size() ? list[i] : otherwise; };
    corners.push_back({mesh.vertices[i], own(mesh.normals, kUp), own(mesh.glow, 0.0f), own(mesh.uv, Vec2()),
                       ToBytes(own(mesh.colors, kWhite))});
    SharedCorner& here = sharedCorners[place(mesh.vertices[i])];
    here.normals += corners.back().normal;
    ++here.count;
  }
  for (Corner& corner : corners) {
    const SharedCorner& here = sharedCorners[place(corner.position)];
    constexpr float kMinEdgeFactor = 0.55f;
    corner.outlineOffset = here.normals.Normalized() / std::max(here.normals.Length() / here.count, kMinEdgeFactor);
  }
  return corners;
}

}  // namespace

Geometry::Geometry(const std::shared_ptr<Window>& window)
    : m_array(window, Handle::kVertexArray), m_corners(window, Handle::kBuffer), m_indices(window, Handle::kBuffer) {
  glBindVertexArray(m_array);
  glBindBuffer(GL_ARRAY_BUFFER, m_corners);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_indices);
  auto attribute = [](GLuint number, GLint count, GLenum kind, std::size_t offset) {
    glVertexAttribPointer(number, count, kind, kind != GL_FLOAT, sizeof(Corner), reinterpret_cast<void*>(offset));
  };
  attribute(0, 3, GL_FLOAT, offsetof(Corner, position));
  attribute(1, 4, GL_FLOAT, offsetof(Corner, normal));  // the 4th number is the glow, which follows the normal
  attribute(2, 2, GL_FLOAT, offsetof(Corner, uv));
  attribute(3, 4, GL_UNSIGNED_BYTE, offsetof(Corner, color));
  attribute(4, 3, GL_FLOAT, offsetof(Corner, outlineOffset));
  for (GLuint i = 0; i < kCornerAttributes + kInstanceAttributes; ++i) {
    glEnableVertexAttribArray(i);
    glVertexAttribDivisor(i, i >= kCornerAttributes);
  }
}

void Geometry::Upload(const Mesh& mesh) {
  std::vector<Corner> corners = VerticesOf(mesh);
  std::vector<std::uint32_t> indices;
  m_submeshes.clear();
  for (const auto& [topology, own, dropped] : mesh.submeshes) {
    // Skips a submesh with an index beyond the last vertex: the driver would read foreign memory.
    bool sound = std::ranges::all_of(own, [&](std::uint32_t index) { return index < corners.size(); });
    if (!sound) LogError("Mesh {} names a corner that it doesn't have", mesh.path());
    GLenum kind = topology == Mesh::Topology::Lines ? GL_LINES : GL_TRIANGLES;
    m_submeshes.push_back({kind, indices.size(), sound ? own.size() : 0});
    indices.insert(indices.end(), own.begin(), own.end());
  }
  glBindVertexArray(m_array);
  glBindBuffer(GL_ARRAY_BUFFER, m_corners);
  glBufferData(GL_ARRAY_BUFFER, std::span(corners).size_bytes(), corners.data(), GL_STATIC_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, std::span(indices).size_bytes(), indices.data(), GL_STATIC_DRAW);
}

void Geometry::Draw(const DrawList::Batch& batch, const Handle& instances) const {
  if (batch.submesh >= m_submeshes.size()) return;
  glBindVertexArray(m_array);
  glBindBuffer(GL_ARRAY_BUFFER, instances);
  for (GLuint i = 0; i < kInstanceAttributes; ++i)
    glVertexAttribPointer(kCornerAttributes + i, 4, GL_FLOAT, GL_FALSE, sizeof(DrawList::Instance),
                          reinterpret_cast<void*>(batch.first * sizeof(DrawList::Instance) + i * sizeof(Vec4)));
  const Range& range = m_submeshes[batch.submesh];
  glDrawElementsInstanced(range.topology, GLsizei(range.count), GL_UNSIGNED_INT,
                          reinterpret_cast<void*>(range.first * sizeof(std::uint32_t)), GLsizei(batch.count));
}

// --- textures and framebuffers

void BindTexture(int unit, unsigned texture) {
  glActiveTexture(GL_TEXTURE0 + unit);
  glBindTexture(GL_TEXTURE_2D, texture);
}

void SetSampling(unsigned texture, bool smooth, bool clamp) {
  BindTexture(Program::kMainTextureUnit, texture);
  for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
    glTexParameteri(GL_TEXTURE_2D, filter, smooth ? GL_LINEAR : GL_NEAREST);
  for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
    glTexParameteri(GL_TEXTURE_2D, side, clamp ? GL_CLAMP_TO_EDGE : GL_REPEAT);
}

void Image::Upload(const Texture& from, std::span<const std::uint8_t> pixels, bool trilinear) {
  bool alpha = from.format() == Texture::Format::Alpha8;
  SetSampling(texture, from.smooth, from.clamp);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glTexImage2D(GL_TEXTURE_2D, 0, alpha ? GL_R8 : GL_RGBA8, from.width(), from.height(), 0, alpha ? GL_RED : GL_RGBA,
               GL_UNSIGNED_BYTE, pixels.data());
  constexpr GLint kWhiteWithAlpha[] = {GL_ONE, GL_ONE, GL_ONE, GL_RED},
                  kPlain[] = {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA};
  glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, alpha ? kWhiteWithAlpha : kPlain);
  if (!from.mipmaps) return;
  glGenerateMipmap(GL_TEXTURE_2D);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, trilinear ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_NEAREST);
}

Canvas::Canvas(const std::shared_ptr<Window>& window, int w, int h, Kind kind, int sampleCount)
    : width(w),
      height(h),
      samples(sampleCount),
      buffer(window, Handle::kFramebuffer),
      texture(window, Handle::kTexture),
      m_color(window, Handle::kRenderbuffer),
      m_depth(window, Handle::kRenderbuffer) {
  Bind();
  SetSampling(texture, true, true);
  if (kind == kShadow) {
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT16, width, height, 0, GL_DEPTH_COMPONENT, GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, texture, 0);
    glDrawBuffer(GL_NONE);
    glReadBuffer(GL_NONE);
  } else if (samples > 0) {
    AttachRenderbuffer(m_color, GL_RGBA8, GL_COLOR_ATTACHMENT0);
  } else {
    // In the window's own byte order: a software renderer then scales and copies pictures in half the time.
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
  }
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
    LogError("No picture of {} x {} to draw into", width, height);
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  window->EndPass();  // AddDepth changes the framebuffer, and the driver then begins a new pass
}

void Canvas::AttachRenderbuffer(const Handle& part, GLenum format, GLenum place) const {
  Bind();
  glBindRenderbuffer(GL_RENDERBUFFER, part);
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, width, height);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, part);
}

void Canvas::AddDepth() {
  if (std::exchange(m_hasDepth, true)) return;
  AttachRenderbuffer(m_depth, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
  glClear(GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void Canvas::Bind() const {
  if (auto window = buffer.window()) window->BeginPass(buffer);
  glBindFramebuffer(GL_FRAMEBUFFER, buffer);
  glViewport(0, 0, width, height);
}

static void Copy(const Canvas& from, const Canvas& to, GLbitfield what, GLenum filter) {
  if (auto window = from.buffer.window()) window->EndPass();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, from.buffer);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to.buffer);
  glBlitFramebuffer(0, 0, from.width, from.height, 0, 0, to.width, to.height, what, filter);
}

void Canvas::CopyTo(const Canvas& other) const {
  Copy(*this, other, GL_COLOR_BUFFER_BIT, height == other.height ? GL_NEAREST : GL_LINEAR);
}

void Canvas::CopyDepthTo(const Canvas& other) const {
  Copy(*this, other, GL_DEPTH_BUFFER_BIT, GL_NEAREST);
}

// --- programs

Program::Program(const std::shared_ptr<Window>& window, std::string_view name, const std::string& vertex,
                 const std::string& fragment)
    : m_program(window, Handle::kProgram) {
  // Returns freed memory to the system first. The driver takes large blocks for a program and fills a few pages of
  // each; in fresh blocks the empty pages cost no memory.
  ReturnFreedMemory();
  window->KeepCompiler();
  char words[1024] = "";
  GLint isValid = 0;
  GLuint parts[] = {glCreateShader(GL_VERTEX_SHADER), glCreateShader(GL_FRAGMENT_SHADER)};
  for (auto [part, text] : {std::pair{parts[0], vertex.c_str()}, {parts[1], fragment.c_str()}}) {
    glShaderSource(part, 1, &text, nullptr);
    glCompileShader(part);
    glGetShaderiv(part, GL_COMPILE_STATUS, &isValid);
    if (!isValid) glGetShaderInfoLog(part, sizeof words, nullptr, words);
    glAttachShader(m_program, part);
  }
  glLinkProgram(m_program);
  for (GLuint part : parts) {
    glDetachShader(m_program, part);  // otherwise the driver would keep the shader's source and parsed form
    glDeleteShader(part);
  }
  glGetProgramiv(m_program, GL_LINK_STATUS, &isValid);
  if (!isValid) {
    if (!words[0]) glGetProgramInfoLog(m_program, sizeof words, nullptr, words);
    LogError("Shader {}: {}", name, words);
    return;
  }
  m_isValid = true;
  Use();
  glUniform1i(glGetUniformLocation(m_program, "u_second"), kSecondTextureUnit);
  glUniform1i(glGetUniformLocation(m_program, "u_lamps"), kLampTextureUnit);
}

void Program::Use() const {
  glUseProgram(m_program);
}

void Program::Set(const char* name, Vec4 value) const {
  glUniform4fv(glGetUniformLocation(m_program, name), 1, &value.x);
}

void Program::FindParameters(const Shader& shader) {
  for (const std::string& declared : shader.parameters) {
    Parameter& parameter = m_parameters.emplace_back();
    std::string name(Shader::ParameterNameIn(declared));
    const char* start = name.c_str();
    GLuint index = GL_INVALID_INDEX;
    glGetUniformIndices(m_program, 1, &start, &index);
    if (index == GL_INVALID_INDEX) continue;  // this program doesn't read it
    glGetActiveUniformsiv(m_program, 1, &index, GL_UNIFORM_SIZE, &parameter.size);
    glGetActiveUniformsiv(m_program, 1, &index, GL_UNIFORM_TYPE, &parameter.kind);
    parameter.location = glGetUniformLocation(m_program, start);
    if (parameter.kind == GL_SAMPLER_2D)
      glUniform1i(parameter.location, kFirstParameterUnit + int(m_parameters.size()) - 1);
  }
}

bool Program::IsTexture(std::size_t parameter) const {
  return m_parameters[parameter].kind == GL_SAMPLER_2D;
}

// Sends a default for a parameter that isn't set: otherwise the program would keep the last material's value.
void Program::Set(std::size_t parameter, const ShaderValues::Value* value) const {
  auto [location, size, kind] = m_parameters[parameter];
  if (kind == GL_FLOAT) glUniform1f(location, ShaderValues::As<float>(value));
  if (kind == GL_INT) glUniform1i(location, ShaderValues::As<int>(value));
  if (kind == GL_FLOAT_MAT4) glUniformMatrix4fv(location, 1, GL_FALSE, ShaderValues::As<Matrix4>(value).m.data());
  if (kind != GL_FLOAT_VEC4) return;
  auto vectors = ShaderValues::As(value, std::vector{ShaderValues::As<Vec4>(value)});
  vectors.resize(std::size_t(size));
  glUniform4fv(location, size, &vectors[0].x);
}

}  // namespace rt::gl
