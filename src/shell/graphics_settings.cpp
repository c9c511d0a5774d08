#include <algorithm>

#include "engine/platform.h"
#include "runtime/render/graphics.h"
#include "runtime/render/system_info.h"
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
      .stored("lightWay", &Graphics::lowQuality)
      .stored("lightWayChosenFor", &Graphics::lowQualityChosenFor)
      .stored("windowLeft", &Graphics::windowLeft)
      .stored("windowTop", &Graphics::windowTop)
      .stored("windowWidth", &Graphics::windowWidth)
      .stored("windowHeight", &Graphics::windowHeight);
}

namespace App {

using vald::engine::Platform;

constexpr int kSampleCounts[] = {0, 2, 4, 8};  // by AntiAlliazingMode
constexpr int kMaxFrameRate = 240;             // if nothing else limits the game

bool Settings::Graphics::resolutionChangesSupported() const {
  if (availableResolutions.empty() || Platform::console() || Platform::ios() || Platform::android()) return false;
  return !Platform::wsa() || !isTouchMode();
}

AntiAlliazingMode Settings::Graphics::ClampMaxAntialiazing(AntiAlliazingMode mode) {
  return std::clamp(mode, AntiAlliazingMode::Off, maxPlatformSupportedAntialiazing);
}

void Settings::Graphics::SetAntiAliazingToEngine() {
  rt::Display display = rt::Graphics::display();
  display.samples = kSampleCounts[int(ClampMaxAntialiazing(antiAliasingMode))];
  rt::Graphics::SetDisplay(display);
  antiAliasing = antiAliasingMode != AntiAlliazingMode::Off;
}

void Settings::Graphics::SetAntiAliazingFromEngine() {
  const int* found = std::ranges::find(kSampleCounts, rt::Graphics::display().samples);
  if (found != std::end(kSampleCounts)) antiAliasingMode = AntiAlliazingMode(found - kSampleCounts);
  antiAliasing = antiAliasingMode != AntiAlliazingMode::Off;
}

// The graphics card's name, without the version of its driver, which changes.
static std::string GraphicsCardName() {
  const std::string name = rt::SystemInfo::Query().card.name;
  return name.substr(0, name.find(" ("));
}

void Settings::Graphics::SetLowQuality(bool on) {
  lowQuality = on;
  lowQualityChosenFor = GraphicsCardName();
}

void Settings::Graphics::StoreWindowPlace() {
  auto place = rt::Graphics::windowPlace();
  if (!place) return;
  std::tie(windowLeft, windowTop) = std::tie(place->left, place->top);
  std::tie(windowWidth, windowHeight) = std::tie(place->size.width, place->size.height);
}

void InitGraphicsSettings(const std::vector<Resolution>& screenResolutions) {
  Settings::Graphics& graphics = settings().graphics;
  std::vector<Resolution> taken;
  for (Resolution size : screenResolutions) {
    if (size.width < 1024 || size.height < 768 || std::ranges::count(taken, size) > 0) continue;
    float aspect = float(size.width) / float(size.height);
    if (aspect < 1.24f || aspect > 2.4f) continue;
    if (size == Resolution{graphics.width, graphics.height}) graphics.resolutionIndex = int(taken.size());
    taken.push_back(size);
  }
  graphics.availableResolutions = std::move(taken);

  const std::string card = GraphicsCardName();  // empty if nothing is drawn
  if (!card.empty() && graphics.lowQualityChosenFor != card) {
    graphics.lowQuality = rt::Graphics::isSoftwareRendered();
    // Marks the choice as automatic: back on the old machine, it mustn't count as the player's.
    graphics.lowQualityChosenFor.clear();
  }

  bool olderThanModes = graphics.antiAliasing && graphics.antiAliasingMode == AntiAlliazingMode::Off;
  if (olderThanModes) graphics.SetAntiAliazingFromEngine();
}

// The chosen resolution. If the screen doesn't have it, resets the choice, and returns the highest one.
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
  const bool opensWindow = !graphics.fullscreen && (display.fullScreen || graphics.needsResize);
  if (graphics.resolutionChangesSupported()) {
    if (!std::exchange(graphics.needsResize, false)) graphics.StoreWindowPlace();
    Resolution size = ResolutionToShow(graphics);
    if (!graphics.fullscreen && graphics.windowWidth > 0) size = {graphics.windowWidth, graphics.windowHeight};
    display.width = size.width;
    display.height = size.height;
    display.fullScreen = graphics.fullscreen;
    display.vsync = graphics.vsynk;
  }
  display.lowQuality = graphics.lowQuality;
  display.maxFrameRate = graphics._60fps ? 60 : kMaxFrameRate;
  if (graphics._60fps) display.vsync = false;
  rt::Graphics::SetDisplay(display);
  if (opensWindow && graphics.windowWidth > 0) rt::Graphics::MoveWindow(graphics.windowLeft, graphics.windowTop);
}

void SetResolution(int index) {
  Settings::Graphics& graphics = settings().graphics;
  if (!graphics.resolutionChangesSupported() || index < 0 || index >= std::ssize(graphics.availableResolutions)) return;
  graphics.resolutionIndex = index;
  graphics.width = graphics.availableResolutions[index].width;
  graphics.height = graphics.availableResolutions[index].height;
  if (graphics.fullscreen) return;
  graphics.StoreWindowPlace();  // the window keeps its position
  graphics.windowWidth = graphics.width;
  graphics.windowHeight = graphics.height;
  graphics.needsResize = true;
}

}  // namespace App
