#include "shell/services/tq_logger.h"

#include "engine/platform.h"
#include "foundation/log.h"
#include "runtime/core/clock.h"
#include "runtime/core/files.h"
#include "runtime/core/json.h"
#include "runtime/core/peer.h"
#include "runtime/render/graphics.h"
#include "runtime/render/system_info.h"

namespace rpg {

using vald::LOG;
using vald::engine::Platform;

namespace {

struct LoggerState {
  rt::Json metadata = rt::Json::Object();
};
rt::PerPeer<LoggerState> s_logger;

}  // namespace

void TQLogger::Init() {
  LOG::Log("Thornquill v" GAME_VERSION);
  LOG::LogF("platform: {0}, store: {1}", Platform::name(), Platform::store());
  LogSystemInfo();
  LogScreenInfo();
}

void TQLogger::LogSystemInfo() {
  std::string block = "\n";
  auto add = [&](std::string_view label, const auto& value) { block += fmt::format("{:<15}:{}\n", label, value); };
  rt::SystemInfo system = rt::SystemInfo::Query();
  add("d_model", system.model);
  add("d_type", system.kind);
  add("g_did", system.card.id);
  add("gd_name", system.card.name);
  add("gd_type", system.card.api);
  add("gd_vendor", system.card.vendor);
  add("gd_vendorid", system.card.vendorID);
  add("gd_version", system.card.version);
  add("gd_shaderlevel", system.card.shaderLevel);
  add("gd_memorysize", system.card.megabytes);
  add("os", system.os);
  add("osf", system.osFamily);
  add("p_type", system.processor);
  add("p_freq", system.megahertz);
  add("s_memorysize", system.megabytes);
  LOG::Log(block);
}

void TQLogger::LogScreenInfo() {
  const rt::Display& display = rt::Graphics::display();
  // Logs the whole window as the safe area: nothing covers a part of it.
  LOG::LogF("screen {0}x{1}  safeArea=(0, 0, {0}, {1})", display.width, display.height);
}

void TQLogger::SetCurrentFrame() {
  LOG::SetCurrentFrame(rt::Clock::current().frame);
}

void TQLogger::StartLoadScene(std::string_view sceneName) {
  SetMetadata(SCENE_START_LOADING, sceneName);
  LOG::LogF("load scene {0}", sceneName);
}

void TQLogger::SceneLoadingComplete(std::string_view sceneName) {
  SetMetadata(SCENE_LOADING_COMPLETE, sceneName);
  LOG::LogF("{0} loading complete", sceneName);
}

void TQLogger::OnCleanupScene(bool on) {
  SetMetadata(ON_CLEANUP_SCENE, on);
  LOG::Log(on ? "start cleanup" : "cleanup done");
}

void TQLogger::OnSteamInitialided() {
  LOG::Log("Steam initialization done");
  SetMetadata(STEAM_INITIALIZED, true);
}

void TQLogger::OnSteamAuthorized(bool authorized) {
  SetMetadata(STEAM_AUTHORIZED, authorized);
}

void TQLogger::SetCurrentFrameMetadata() {
  SetMetadata(CURRENT_FRAME, std::to_string(rt::Clock::current().frame));
}

void TQLogger::SetMetadata(std::string_view key, std::string_view value) {
  try {
    s_logger->metadata.Set(key, std::string(value));
    rt::WriteFile(metadataFile(), s_logger->metadata.Write());
  } catch (...) {
    LOG::Exception("TQLogger.SetMetadata:");
  }
}

std::string TQLogger::metadataFile() {
  return rt::dataFolder() + "/crash_report.json";
}

}  // namespace rpg
