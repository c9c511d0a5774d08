#include <algorithm>

#include "engine/platform.h"
#include "runtime/render/graphics.h"
#include "shell/app.h"
#include "shell/settings.h"

RT_DESCRIBE_NESTED(App::Settings, Graphics) {
  type.stored("width", &Graphics::width)
      .stored("height", &Graphics::height)
      .stored("fullscreen", &Graphics::fullscreen)
      .stored("vsynk", &Graphics::vsynk)
      .stored("_60fps", &Graphics::_60fps)
      .stored("antiAliasing", &Graphics::antiAliasing)
      .stored("antiAliasingMode", &Graphics::antiAliasingMode)
      .stored("effects", &Graphics::effects)
      .stored("colorGrading", &Graphics::colorGrading)
      .stored("lightWay", &Graphics::lightWay);
}

namespace App {

using vald::engine::Platform;

constexpr int kSamples[] = {0, 2, 4, 8};  // by mode
constexpr int kHighestFrameRate = 240;    // where nothing else holds the game back

bool Settings::Graphics::resolutionChangesSupported() const {
  if (availableResolutions.empty() || Platform::console() || Platform::ios() || Platform::android()) return false;
  return !Platform::wsa() || !isTouchMode();
}

AntiAlliazingMode Settings::Graphics::ClampMaxAntialiazing(AntiAlliazingMode mode) {
  return std::clamp(mode, AntiAlliazingMode::Off, maxPlatformSupportedAntialiazing);
}

void Settings::Graphics::SetAntiAliazingToEngine() {
  rt::Display display = rt::Graphics::display();
  display.samples = kSamples[int(ClampMaxAntialiazing(antiAliasingMode))];
  rt::Graphics::SetDisplay(display);
  antiAliasing = antiAliasingMode != AntiAlliazingMode::Off;
}

void Settings::Graphics::SetAntiAliazingFromEngine() {
  const int* found = std::ranges::find(kSamples, rt::Graphics::display().samples);
  if (found != std::end(kSamples)) antiAliasingMode = AntiAlliazingMode(found - kSamples);
  antiAliasing = antiAliasingMode != AntiAlliazingMode::Off;
}

void InitGraphicsSettings(const std::vector<Resolution>& ofScreen) {
  Settings::Graphics& graphics = settings().graphics;
  std::vector<Resolution> taken;
  for (Resolution size : ofScreen) {
    if (size.width < 1024 || size.height < 768 || std::ranges::count(taken, size) > 0) continue;
    float aspect = float(size.width) / float(size.height);
    if (aspect < 1.24f || aspect > 2.4f) continue;
    if (size == Resolution{graphics.width, graphics.height}) graphics.resolutionIndex = int(taken.size());
    taken.push_back(size);
  }
  graphics.availableResolutions = std::move(taken);

  bool olderThanModes = graphics.antiAliasing && graphics.antiAliasingMode == AntiAlliazingMode::Off;
  if (olderThanModes) graphics.SetAntiAliazingFromEngine();
}

// The chosen one; where the screen doesn't have it, the choice is forgotten.
static Resolution ResolutionToShow(Settings::Graphics& graphics) {
  Resolution highest = graphics.availableResolutions.front();
  for (Resolution size : graphics.availableResolutions) {
    if (size == Resolution{graphics.width, graphics.height}) return size;
    if (size.width >= highest.width && size.height >= highest.height) highest = size;
  }
  graphics.width = graphics.height = 0;
  graphics.resolutionIndex =
      int(std::ranges::find(graphics.availableResolutions, highest) - graphics.availableResolutions.begin());
  return highest;
}

void ApplyGraphicsSettings() {
  Settings::Graphics& graphics = settings().graphics;
  graphics.SetAntiAliazingToEngine();
  rt::Display display = rt::Graphics::display();
  if (graphics.resolutionChangesSupported()) {
    auto [width, height] = ResolutionToShow(graphics);
    display.width = width;
    display.height = height;
    display.fullScreen = graphics.fullscreen;
    display.vsync = graphics.vsynk;
  }
  display.lightWay = graphics.lightWay;
  display.frameCap = graphics._60fps ? 60 : kHighestFrameRate;
  if (graphics._60fps) display.vsync = false;
  rt::Graphics::SetDisplay(display);
}

void SetResolution(int index) {
  Settings::Graphics& graphics = settings().graphics;
  if (!graphics.resolutionChangesSupported() || index < 0 || index >= std::ssize(graphics.availableResolutions)) return;
  graphics.resolutionIndex = index;
  graphics.width = graphics.availableResolutions[index].width;
  graphics.height = graphics.availableResolutions[index].height;
}

}  // namespace App
