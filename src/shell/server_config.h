#pragma once

#include "runtime/core/type.h"

// News and switches, fetched once at every start from the configuration server of content/settings.json. What came last
// is kept in the file "sconfig", and holds until the download has ended.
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
        std::string url;  // of a web page: all others are dropped when they are read

        void CheckUrl();
      };
      rt::OrderedMap<std::string, Localization> localizations;  // by language
    };
    int newsNumber = 0;     // they are new while it is above the one last shown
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

void InitCommon();        // takes what was kept, and begins the download
void OnEndFrameCommon();  // ends it when it is done
bool downloadsServerConfig();

}  // namespace App
