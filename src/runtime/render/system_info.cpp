#include "runtime/render/system_info.h"

#include <SDL2/SDL_cpuinfo.h>
#include <epoxy/gl.h>
#include <sys/utsname.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "runtime/render/graphics.h"

namespace rt {

namespace fs = std::filesystem;

namespace {

// What follows `label` and its ":" or "=" in one of the system's text files; without a label, the first line.
std::string Lookup(const fs::path& file, std::string_view label = {}) {
  std::ifstream in(file);
  for (std::string line; std::getline(in, line);) {
    if (!line.starts_with(label)) continue;
    line.erase(0, line.find_first_not_of(" \t:=\"", label.size()));
    return line.substr(0, line.find('"'));
  }
  return {};
}

int NumberIn(const std::string& text) {
  return int(std::strtol(text.c_str(), nullptr, 0));
}

std::string DriverText(GLenum name) {
  const GLubyte* text = glGetString(name);
  return text ? reinterpret_cast<const char*>(text) : "";
}

SystemInfo::Card QueryCard() {
  SystemInfo::Card card{.name = DriverText(GL_RENDERER),
                        .vendor = DriverText(GL_VENDOR),
                        .api = "OpenGL",
                        .version = DriverText(GL_VERSION),
                        .shaderLevel = epoxy_gl_version()};
  if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info")) {
    GLint kilobytes = 0;
    glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, &kilobytes);
    card.megabytes = kilobytes / 1024;
  }
  std::error_code none;
  for (const fs::path& device : fs::directory_iterator("/sys/bus/pci/devices", none)) {
    if (Lookup(device / "boot_vga") != "1") continue;
    card.id = NumberIn(Lookup(device / "device"));
    card.vendorID = NumberIn(Lookup(device / "vendor"));
  }
  return card;
}

}  // namespace

SystemInfo SystemInfo::Query() {
  utsname kernel{};
  uname(&kernel);
  return {.model = Lookup("/sys/class/dmi/id/product_name"),
          .kind = "Desktop",
          .os = Lookup("/etc/os-release", "PRETTY_NAME") + ", " + kernel.release + ", " + kernel.machine,
          .osFamily = kernel.sysname,
          .processor = Lookup("/proc/cpuinfo", "model name"),
          .megahertz = NumberIn(Lookup("/proc/cpuinfo", "cpu MHz")),
          .megabytes = SDL_GetSystemRAM(),
          .card = Graphics::drawer() ? QueryCard() : Card()};
}

}  // namespace rt
