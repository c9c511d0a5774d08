#include "shell/server_config.h"

#include "foundation/file_utils.h"
#include "foundation/log.h"
#include "runtime/core/peer.h"
#include "shell/build_settings.h"
#include "shell/services/json_object_downloader.h"

RT_DESCRIBE(App::ServerConfigData) {
  type.stored("news", &ServerConfigData::news)
      .stored("boa", &ServerConfigData::boa)
      .stored("halloween", &ServerConfigData::halloween);
}

RT_DESCRIBE_NESTED(App::ServerConfigData, News) {
  type.stored("newsNumber", &News::newsNumber).stored("autoOpen", &News::autoOpen).stored("items", &News::items);
}

RT_DESCRIBE_NESTED(App::ServerConfigData::News, Item) {
  type.stored("localizations", &Item::localizations);
}

RT_DESCRIBE_NESTED(App::ServerConfigData::News::Item, Localization) {
  type.stored("text", &Localization::text).stored("url", &Localization::url).afterRead(&Localization::CheckUrl);
}

namespace App {

using rpg::Serializer;
using vald::engine::FileUtils;

namespace {

constexpr std::string_view kConfigFile = "thornquill_config_android.json", kCacheFile = "sconfig";

struct Config {
  ServerConfigData data{.halloween = true};  // until a server says otherwise
  std::optional<rpg::JsonObjectDownloader<ServerConfigData>> downloader;
};
rt::PerPeer<Config> s_config;

// Trusts https, and the ports of this machine: nobody can change what they send.
bool IsTrusted(std::string_view server) {
  return server.starts_with("https://") || (server.starts_with("http://127.0.0.1:") && server.find('@') == server.npos);
}

}  // namespace

void ServerConfigData::News::Item::Localization::CheckUrl() {
  if (!url.starts_with("https://") && !url.starts_with("http://")) url.clear();
}

const ServerConfigData& serverConfigData() {
  return s_config->data;
}

std::optional<ServerConfigData> LoadServerConfig() {
  return Serializer::Deserialize<ServerConfigData>(FileUtils::ReadTextFile(FileUtils::MakeDataFolderPath(kCacheFile)));
}

void SaveServerConfig() {
  FileUtils::WriteFile(FileUtils::MakeDataFolderPath(kCacheFile), Serializer::Serialize(s_config->data));
}

void InitCommon() {
  if (auto cached = LoadServerConfig()) s_config->data = std::move(*cached);
  std::string server = rpg::BuildSettings::Get("configurationServer");
  if (server.empty()) return;
  if (!IsTrusted(server)) return vald::LOG::ErrorF("the configuration server {0} is not asked: it isn't https", server);
  s_config->downloader.emplace(fmt::format("{}{}{}", server, server.ends_with('/') ? "" : "/", kConfigFile));
}

void OnEndFrameCommon() {
  if (!s_config->downloader || !s_config->downloader->Update()) return;
  if (auto received = s_config->downloader->GetObject()) {
    s_config->data = std::move(*received);
    SaveServerConfig();
  }
  s_config->downloader.reset();
}

bool isDownloadingServerConfig() {
  return s_config->downloader.has_value();
}

}  // namespace App
