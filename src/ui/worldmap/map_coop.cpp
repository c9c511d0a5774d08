// The map in an online game. A network view syncs the figure's position; everything else that the master does is sent
// as events.

#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/app.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

namespace rpg::ui {

static bool AddNetView(rt::SceneObject* figure) {
  return App::coop()->AddNetView_Transform("hero", figure, 5);
}

void Map::InitCoop() {
  App::coop()->onMapEvent.Add(this, [this](const NetEvent& e) { OnMultiplayerEvent(e); });
  if (m_owner) AddNetView(m_hero.get());
  else m_autoscroll.Follow(m_hero.get(), _CameraFollowDamping);
}

void Map::UpdateJoiner() {
  if (!m_heroNetViewAdded && App::coop() && AddNetView(m_hero.get())) {
    m_heroNetViewAdded = true;
    App::coop()->SendMap_GetHeroPos();
  }
  if (!App::server().inGame()) m_level->ready = true;  // connection lost: shows the map, so that the HUD can say so
}

void Map::OnMultiplayerEvent(const NetEvent& e) {
  switch (e.eventCode) {
    case CoopEvents::Map_GetHeroPos:
      App::coop()->SendMap_SetHeroPos(game::Position(m_hero->transform().localPosition()), e.senderID);
      return SetFocusedLevel(m_focusedLevel);  // sends the location again, for a late joiner

    case CoopEvents::Map_SetHeroPos:
      m_hero->transform().SetLocalPosition(e.Get<rt::Vec3>());
      m_level->ready = true;
      ScrollToHero(true, 0);
      return m_autoscroll.Follow(m_hero.get(), _CameraFollowDamping);

    case CoopEvents::Map_SetFocusedLevel:
      if (const std::string* uid = e.As<std::string>())
        SetFocusedLevel(m_graph.Find([&](const MapLevel& marker) { return marker.uid() == *uid; }));
      return;

    case CoopEvents::Map_OpenTreasure: {
      ByteStreamBuffer in(*e.bytes());
      const std::string levelID = in.ReadString(), uid = in.ReadString();
      auto marker = std::ranges::find(m_level->levels(), uid, &MapLevel::uid);
      if (marker == m_level->levels().end()) return;
      OpenTreasure(**marker, levelID);
      (*marker)->Select();
      (*marker)->ShowOpenEffect();
      return SetFocusedLevel(m_graph.CrossroadOf(marker->get()));
    }

    case CoopEvents::Map_LoadEncounter:
      // Ignores further encounters: the presentation of a second one wouldn't play, and so would never end.
      if (!m_roadEventScene.empty()) return;
      // While this guest is loading, the game's clock stands still, and so would the encounter's card: the host would
      // wait for it. So he follows the host without having seen it.
      if (rt::Clock::current().timeScale == 0) return;
      App::coop()->SetReadyToLoadLevel(false);
      return LaunchEncounterEvent(e.Get<std::string>());

    default: return;
  }
}

}  // namespace rpg::ui
