#pragma once

#include <map>

#include "runtime/render/draw_list.h"

// The drawer's OpenGL objects. The window's context must be current whenever any of this is called.

namespace rt {
class Window;
}

namespace rt::gl {

// Owns one OpenGL object. It is deleted with the handle, or earlier with the window.
class Handle {
 public:
  enum Kind { kBuffer, kVertexArray, kTexture, kFramebuffer, kRenderbuffer, kProgram };
  Handle(const std::shared_ptr<Window>& window, Kind kind);
  ~Handle();
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  operator unsigned() const { return m_id; }
  std::shared_ptr<Window> window() const { return m_window.lock(); }

 private:
  std::weak_ptr<Window> m_window;
  Kind m_kind;
  unsigned m_id = 0;
};

class Geometry {
 public:
  explicit Geometry(const std::shared_ptr<Window>& window);
  void Upload(const Mesh& mesh);
  void Draw(const DrawList::Batch& batch, const Handle& instances) const;

 private:
  struct Range {
    unsigned topology;
    std::size_t first, count;
  };
  Handle m_array, m_corners, m_indices;
  std::vector<Range> m_submeshes;
};

// The pixels of a texture, on the graphics card.
class Image {
 public:
  explicit Image(const std::shared_ptr<Window>& window) : texture(window, Handle::kTexture) {}
  // `trilinear`: blends two mipmaps in place of choosing one.
  void Upload(const Texture& from, std::span<const std::uint8_t> pixels, bool trilinear);
  Handle texture;
};

// A framebuffer that can be drawn into.
class Canvas {
 public:
  enum Kind { kColor, kShadow };  // kShadow: its texture holds depths, and there are no colours
  Canvas(const std::shared_ptr<Window>& window, int width, int height, Kind kind, int samples = 0);
  void AddDepth();                         // a depth and stencil buffer; most canvases never need one
  void Bind() const;                       // makes it the framebuffer that is drawn into
  void CopyTo(const Canvas& other) const;  // scales the picture to the other's size
  void CopyDepthTo(const Canvas& other) const;

  const int width, height, samples;  // with samples, it has no texture
  Handle buffer, texture;

 private:
  void AttachRenderbuffer(const Handle& part, unsigned format, unsigned place) const;
  Handle m_color, m_depth;
  bool m_hasDepth = false;
};

// The canvas of the screen or of a render texture, and the helper canvases for drawing into it. Each is made on first
// use.
struct Target {
  std::unique_ptr<Canvas> canvas, scene, copy, bloom[2];  // `scene`: antialiased, or of a lower resolution
  bool depthInScene = false;                              // the latest depth buffer is that of `scene`, not of `canvas`
};

class Program {
 public:
  // Logs compile errors.
  Program(const std::shared_ptr<Window>& window, std::string_view name, const std::string& vertex,
          const std::string& fragment);
  bool isValid() const { return m_isValid; }
  unsigned id() const { return m_program; }
  void Use() const;
  void Set(const char* name, Vec4 value) const;

  // Finds the uniforms of the shader's parameters, which are then addressed by their index in that list.
  void FindParameters(const Shader& shader);
  std::size_t parameters() const { return m_parameters.size(); }
  bool IsTexture(std::size_t parameter) const;
  void Set(std::size_t parameter, const ShaderValues::Value* value) const;  // for all kinds but textures

  // Texture units: the main texture, "u_second" (shadow map or bloom), "u_lamps", and one for each parameter.
  static constexpr int kMainTextureUnit = 0, kSecondTextureUnit = 1, kLampTextureUnit = 2, kFirstParameterUnit = 3;

 private:
  struct Parameter {
    int location = -1, size = 0, kind = 0;
  };
  Handle m_program;
  bool m_isValid = false;
  std::vector<Parameter> m_parameters;
};

// Selects one of the programs compiled for a shader. Each contains only the code that it needs, because a software
// renderer also pays for branches that aren't taken. Shaders with the same text share their programs: a driver keeps a
// megabyte for each.
struct Variant {
  std::uint32_t keywords;
  std::string_view pass;  // its #define
  bool textured, lowQuality;
  auto operator<=>(const Variant&) const = default;
};
using Programs = std::map<Variant, std::shared_ptr<Program>>;

void BindTexture(int unit, unsigned texture);
void SetSampling(unsigned texture, bool smooth, bool clamp);

}  // namespace rt::gl
