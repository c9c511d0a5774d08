#include "runtime/ui/drawing/interface_drawer.h"

#include <epoxy/gl.h>

#include "runtime/core/clock.h"
#include "runtime/render/colors.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/gl/window.h"
#include "runtime/render/graphics.h"
#include "runtime/ui/drawing/painter.h"

namespace rt {
namespace {

using Source = Painter::Brush::Source;

constexpr const char* kVertexShader = R"(#version 330 core
layout(location = 0) in vec3 a_place;
layout(location = 1) in vec2 a_uv;
layout(location = 2) in vec4 a_color;
layout(location = 3) in vec2 a_look;
uniform vec4 u_screen;  // width, height, time
out vec2 uv;
flat out vec4 v_color;
flat out vec2 v_look;
void main() {
  uv = a_uv;
  v_color = a_color;
  v_look = a_look;
  gl_Position = vec4(a_place.xy * 2 / u_screen.xy - a_place.z, 0, a_place.z);
}
)";

// The inserted lines must declare `color`, with premultiplied alpha.
constexpr const char* kSurfaceShader = R"(#version 330 core
in vec2 uv;
flat in vec4 v_color;
flat in vec2 v_look;
uniform sampler2D image;
uniform vec4 u_screen, u_tint;
out vec4 o_color;
{}
void main() {{
  float time = u_screen.z, glow = 0;
  {}
  float bright = dot(color.rgb, vec3(0.3, 0.59, 0.11));
  vec3 grey = sqrt(bright * color.a) * vec3(0.95, 0.91, 0.84);
  o_color = vec4(min(mix(color.rgb, grey, v_look.y) * (1 + v_look.x * (1.7 - 1.5 * bright)), color.a), color.a * {});
}}
)";

// The interface's resources on the graphics card. Another window needs new ones.
class GpuResources {
 public:
  explicit GpuResources(const std::shared_ptr<Window>& window);
  bool BelongsTo(const std::shared_ptr<Window>& window) const { return m_window.lock() == window; }
  int Draw(Drawer& drawer);
  void Forget();

 private:
  void SendAtlas();
  const gl::Program& ProgramOf(Source source, Shader* shader);
  bool Use(const Painter::Brush& brush, Drawer& drawer);

  std::weak_ptr<Window> m_window;
  Painter m_painter;
  gl::Handle m_array, m_vertices, m_atlas;
  int m_atlasSize = 0;
  std::array<std::unordered_map<Ref<Shader>, gl::Program>, 3> m_programs;  // by source
  std::vector<Ref<Shader>> m_compiledWhileLoading;  // shaders used first while loading: Forget frees their programs
};

GpuResources::GpuResources(const std::shared_ptr<Window>& window)
    : m_window(window),
      m_array(window, gl::Handle::kVertexArray),
      m_vertices(window, gl::Handle::kBuffer),
      m_atlas(window, gl::Handle::kTexture) {
  using Vertex = Painter::Vertex;
  glBindVertexArray(m_array);
  glBindBuffer(GL_ARRAY_BUFFER, m_vertices);
  auto attribute = [](GLuint number, GLint count, GLenum kind, std::size_t offset) {
    glEnableVertexAttribArray(number);
    glVertexAttribPointer(number, count, kind, kind != GL_FLOAT, sizeof(Vertex), reinterpret_cast<void*>(offset));
  };
  attribute(0, 3, GL_FLOAT, offsetof(Vertex, place));
  attribute(1, 2, GL_FLOAT, offsetof(Vertex, uv));
  attribute(2, 4, GL_UNSIGNED_BYTE, offsetof(Vertex, color));
  attribute(3, 2, GL_FLOAT, offsetof(Vertex, light));
}

void GpuResources::SendAtlas() {
  Atlas& atlas = m_painter.atlas();
  if (atlas.patches.empty()) return;
  gl::SetSampling(m_atlas, true, true);
  if (std::exchange(m_atlasSize, atlas.size()) != atlas.size())
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, m_atlasSize, m_atlasSize, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  for (const auto& [x, y, width, height, bytes] : std::exchange(atlas.patches, {}))
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, bytes.data());
}

const gl::Program& GpuResources::ProgramOf(Source source, Shader* shader) {
  auto& programs = m_programs[std::size_t(source)];
  if (auto known = programs.find(shader); known != programs.end()) return known->second;
  std::string parameters, lines = "vec4 color = vec4(v_color.rgb, 1) * v_color.a;";
  if (source == Source::Atlas) lines += "color *= texture(image, uv);";
  if (source == Source::Texture) {
    lines = "vec4 color = v_color * u_tint * texture(image, uv);\n";
    if (shader) {
      for (const std::string& parameter : shader->parameters) parameters += fmt::format("uniform {};\n", parameter);
      for (const std::string& line : shader->surface) lines += line + "\n";
    }
    lines += "color.rgb *= color.a;";
  }
  int covers = !shader || shader->blend != Shader::Blend::Add;
  gl::Program& made = programs
                          .try_emplace(shader, m_window.lock(), shader ? shader->name : "interface", kVertexShader,
                                       fmt::format(kSurfaceShader, parameters, lines, covers))
                          .first->second;
  if (shader && made.isValid()) made.FindParameters(*shader);
  if (shader && Graphics::drawer()->loading()) m_compiledWhileLoading.emplace_back(shader);
  return made;
}

bool GpuResources::Use(const Painter::Brush& brush, Drawer& drawer) {
  const Material* material = brush.material;
  Shader* shader = material ? material->shader.get() : nullptr;
  const gl::Program& program = ProgramOf(brush.source, shader);
  if (!program.isValid()) return false;
  program.Use();
  const Display& display = Graphics::display();
  program.Set("u_screen", {float(display.width), float(display.height), float(Clock::current().unscaledTime)});
  Color tint = material ? material->color() : kWhite;
  program.Set("u_tint", {tint.r, tint.g, tint.b, tint.a});
  for (std::size_t i = 0; shader && i < shader->parameters.size(); ++i) {
    ShaderProperty name = shader->properties().parameters[i];
    const ShaderValues::Value* value = material->Find(name) ? material->Find(name) : Graphics::globals().Find(name);
    if (!program.IsTexture(i)) program.Set(i, value);
    else
      gl::BindTexture(gl::Program::kFirstParameterUnit + int(i),
                      drawer.TextureOf(ShaderValues::As<Ref<Texture>>(value).get()));
  }
  const Texture* texture = brush.texture || !material ? brush.texture : material->mainTexture();
  gl::BindTexture(gl::Program::kMainTextureUnit, brush.source == Source::Texture ? drawer.TextureOf(texture) : m_atlas);
  auto whole = [](float pixels) { return GLint(std::lround(pixels)); };
  auto [min, max] = brush.clip;
  glScissor(whole(min.x), whole(min.y), std::max(whole(max.x) - whole(min.x), 0),
            std::max(whole(max.y) - whole(min.y), 0));
  return true;
}

int GpuResources::Draw(Drawer& drawer) {
  m_painter.Paint();
  if (m_painter.batches().empty()) return 0;
  SendAtlas();
  glBindVertexArray(m_array);
  glBindBuffer(GL_ARRAY_BUFFER, m_vertices);
  std::span vertices(m_painter.vertices());
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size_bytes()), vertices.data(), GL_STREAM_DRAW);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  for (const auto& [brush, first, count] : m_painter.batches()) {
    glDisable(GL_SCISSOR_TEST);  // a texture that is first used here may be made and cleared
    if (!Use(brush, drawer)) continue;
    drawer.BindScreen();
    glEnable(GL_SCISSOR_TEST);
    glDrawArrays(GL_TRIANGLES, GLint(first), GLsizei(count));
  }
  glDisable(GL_SCISSOR_TEST);
  glDisable(GL_BLEND);
  return int(m_painter.batches().size());
}

void GpuResources::Forget() {
  m_painter.atlas().Clear();
  for (const Ref<Shader>& shader : std::exchange(m_compiledWhileLoading, {}))
    m_programs[std::size_t(Source::Texture)].erase(shader);
}

std::unique_ptr<GpuResources>& gpuResources() {
  static PerPeer<std::unique_ptr<GpuResources>> s_card;
  return *s_card;
}

}  // namespace

int DrawInterface(Drawer& drawer) {
  std::unique_ptr<GpuResources>& resources = gpuResources();
  if (resources && !resources->BelongsTo(drawer.window())) resources.reset();
  drawer.window()->Use();
  if (!resources) resources = std::make_unique<GpuResources>(drawer.window());
  return resources->Draw(drawer);
}

void FreeInterfaceCache() {
  if (std::unique_ptr<GpuResources>& resources = gpuResources()) resources->Forget();
}

}  // namespace rt
