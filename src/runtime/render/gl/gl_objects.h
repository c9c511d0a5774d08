#pragma once

#include <map>

#include "runtime/render/draw_list.h"

// What the graphics card keeps for the drawer. The window's context is the one in use while any of it is called.

namespace rt {
class Window;
}

namespace rt::gl {

// One thing on the card. It ends with this, or before that with the window.
class Handle {
 public:
  enum Kind { kBuffer, kVertexArray, kTexture, kFramebuffer, kRenderbuffer, kProgram };
  Handle(const std::shared_ptr<Window>& window, Kind kind);
  ~Handle();
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  operator unsigned() const { return m_id; }

 private:
  std::weak_ptr<Window> m_window;
  Kind m_kind;
  unsigned m_id = 0;
};

class Geometry {
 public:
  explicit Geometry(const std::shared_ptr<Window>& window);
  void Send(const Mesh& mesh);
  void Draw(const DrawList::Batch& batch, const Handle& instances) const;

 private:
  struct Range {
    unsigned topology;
    std::size_t first, count;
  };
  Handle m_array, m_corners, m_indices;
  std::vector<Range> m_submeshes;
};

// The pixels of a texture.
class Image {
 public:
  explicit Image(const std::shared_ptr<Window>& window) : texture(window, Handle::kTexture) {}
  void Send(const Texture& from, std::span<const std::uint8_t> pixels);
  Handle texture;
};

// A picture that can be drawn into.
class Canvas {
 public:
  enum Kind { kColor, kShadow };  // kShadow: its texture holds depths, and there are no colours
  Canvas(const std::shared_ptr<Window>& window, int width, int height, Kind kind, int samples = 0);
  void AddDepth();                         // for things that hide each other; most canvases never need it
  void Bind() const;                       // what is drawn from now on goes here
  void CopyTo(const Canvas& other) const;  // stretched to its size
  void CopyDepthTo(const Canvas& other) const;

  const int width, height, samples;  // with samples, it has no texture
  Handle buffer, texture;

 private:
  void Attach(const Handle& part, unsigned format, unsigned place) const;
  Handle m_color, m_depth;
  bool m_hasDepth = false;
};

// A canvas with what drawing into it needs, made when it is first asked for.
struct Target {
  std::unique_ptr<Canvas> canvas, scene, copy, shine[2];  // `scene`: with smooth edges, or smaller
  bool depthInScene = false;                              // and not yet in the canvas
};

class Program {
 public:
  // A wrong text is logged with the compiler's words.
  Program(const std::shared_ptr<Window>& window, std::string_view name, const std::string& vertex,
          const std::string& fragment);
  bool good() const { return m_good; }
  unsigned id() const { return m_program; }
  void Use() const;
  void Set(const char* name, Vec4 value) const;

  // The parameters of a shader, in its order.
  void FindParameters(const Shader& shader);
  std::size_t parameters() const { return m_parameters.size(); }
  bool IsTexture(std::size_t parameter) const;
  void Set(std::size_t parameter, const ShaderValues::Value* value) const;  // all but textures

  // Texture units: the main texture, "u_second" (shadows or shine), "u_lamps", and one for each parameter.
  static constexpr int kMainUnit = 0, kSecondUnit = 1, kLampUnit = 2, kFirstUnit = 3;

 private:
  struct Parameter {
    int location = -1, size = 0;
    unsigned kind = 0;
  };
  Handle m_program;
  bool m_good = false;
  std::vector<Parameter> m_parameters;
};

// The programs of one shader. Each does no more than it must: without a graphics card, a branch not taken costs too.
// Shaders of the same text share them: a driver keeps a megabyte of each.
struct Variant {
  std::uint32_t keywords;
  std::string_view pass;  // its define
  bool textured, lightWay;
  auto operator<=>(const Variant&) const = default;
};
using Programs = std::map<Variant, std::shared_ptr<Program>>;

void BindTexture(int unit, unsigned texture);
void SetSampling(unsigned texture, bool smooth, bool clamp);

}  // namespace rt::gl
