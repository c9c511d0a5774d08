/*
 * Turns a report into JSON for two destinations. In a local folder the attachments are files of
 * their own beside report.json, which only lists them; for the server they travel inside the JSON.
 */
#include "ui/menus/report/user_report.h"

#include <filesystem>

#include "engine/web/downloader.h"
#include "runtime/core/files.h"
#include "runtime/core/json.h"
#include "runtime/core/text.h"
#include "runtime/scene/scene_object.h"
#include "shell/build_settings.h"

namespace rpg::ui {

static rt::Json ToJson(const UserReport& report, bool withData) {
  auto object = [](const auto& texts) {
    rt::Json result = rt::Json::Object();
    for (const auto& [name, value] : texts) result.Set(name, value);
    return result;
  };
  rt::Json::Array attachments;
  for (const auto& [name, contentType, data] : report.attachments) {
    rt::Json entry = rt::Json::Object{{"name", name}, {"contentType", contentType}};
    // Base64, because JSON text can't hold arbitrary bytes such as those of a PNG.
    if (withData) entry.Set("data", rt::ToBase64({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()}));
    attachments.push_back(std::move(entry));
  }
  return rt::Json::Object{{"summary", report.summary},
                          {"dimensions", object(report.dimensions)},
                          {"fields", object(report.fields)},
                          {"attachments", attachments}};
}

std::string UserReport::Write() const {
  std::string folder;
  int number = 0;
  // create_directories returns false for a folder that exists, so the number rises until one is
  // new: with 1 and 2 present, the report goes to reports/3. A real error throws, which ends the
  // loop.
  do folder = fmt::format("{}/reports/{}", rt::dataFolder(), ++number);
  while (!std::filesystem::create_directories(folder));
  rt::WriteFile(folder + "/report.json", ToJson(*this, false).Write());
  for (const Attachment& attachment : attachments) rt::WriteFile(folder + "/" + attachment.name, attachment.data);
  return folder;
}

std::string UserReport::server() {
  const std::string address = BuildSettings::Get("reportServer");
  // A plain http address counts as no server, and Send then returns null.
  return address.starts_with("https://") ? address : "";
}

std::unique_ptr<vald::engine::Downloader> UserReport::Send() const {
  using vald::engine::Downloader;
  if (server().empty()) return nullptr;
  return std::make_unique<Downloader>(server(), Downloader::Limits(), ToJson(*this, true).Write());
}

}  // namespace rpg::ui
