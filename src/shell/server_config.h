#pragma once

#include "runtime/core/type.h"

// News and switches, downloaded once at every start from the configuration server of content/settings.json. The file
// "sconfig" caches the latest ones, which are used until the download has ended.
namespace App {

struct ServerConfigData {
  RT_STRUCT(ServerConfigData)
  struct News {
    RT_STRUCT(News)
    struct Item {
      RT_STRUCT(Item)
      struct Localization {
        RT_STRUCT(Localization)
        std::string text;
        std::string url;  // any address but a web page's is dropped when this is read

        void CheckUrl();
      };
      rt::OrderedMap<std::string, Localization> localizations;  // unread news open by themselves
    };
    int newsNumber = 0;     // the news are new while this is above the number that was last shown
    bool autoOpen = false;  // new ones open by themselves
    std::vector<Item> items;
  };

  std::optional<News> news;
  bool boa = false;        // online, entering a location closes this player's connection
  bool halloween = false;  // the main menu offers that event
};

const ServerConfigData& serverConfigData();  // may change once, in any frame: keep no copy
std::optional<ServerConfigData> LoadServerConfig();
void SaveServerConfig();

void InitCommon();        // loads the cached configuration, and starts the download
void OnEndFrameCommon();  // finishes the download
bool isDownloadingServerConfig();

}  // namespace App
