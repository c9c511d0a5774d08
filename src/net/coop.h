#pragma once

#include <vector>

#include "data/kinds.h"
#include "foundation/repetition.h"
#include "game/events/byte_stream_buffer.h"
#include "net/coop_player.h"
#include "net/net_event.h"
#include "runtime/core/clock.h"
#include "runtime/core/signal.h"

namespace rt {
class SceneObject;
}

namespace rpg {

class CoopObjects;
class CoopTasks;
class CoopViews;
class ICoopObject;
class NetServer;

// An online game as one peer sees it. The master decides all that is shared; who has joined loads what the master
// announces, one step behind, and reads no events meanwhile.
//
//   joiner: Connect ->                                                                   (loads)  ReadyToPlay ->
//   master:            <- Pass, LoadGame, AddHero for each, LoadLevel, ... SetNetViewIDs
//
// Who returns shows its pass before Connect, and finds its hero where it was.
//
// Who may send which event, and who handles it, is one table in coop_protocol.cpp.
class Coop : public rt::Object, public std::enable_shared_from_this<Coop> {
 public:
  using Events = CoopEvents;
  using Player = CoopPlayer;
  using IPlayer = Player;
  using SharedHero = std::shared_ptr<gameitem::Hero>;
  enum class State { None, LoadLevel, LevelLoading, OnLevel, LoadScene, SceneLoading, OnScene };

  static constexpr int INVALID_GAMEOBJECT_ID = 0;
  static constexpr int kOthers = -1;  // in place of a player's id

  rt::Signal<const IPlayer&> onPlayerReady;
  rt::Signal<const IPlayer&> onHeroAdded;  // and has its co-op index: its face is to be painted
  // Map_GetHeroPos on the master, the other four on who has joined; sender and kind of value have been checked. A
  // change of scene drops the subscribers.
  rt::Signal<const NetEvent&> onMapEvent;

  // --- its life (coop.cpp)
  Coop();
  ~Coop() override;
  void Init(NetServer& server, SharedHero hero);
  void Destroy();
  void InitEvents();                 // again after every clean-up of the bus
  void ClearLocationData();          // the players and the loading state stay
  void ManualUpdate();               // after every step of the model
  void Leave() { m_leaves = true; }  // the others can't call this player back any more
  bool isMaster() const { return m_isMaster; }

  // --- the players, this one too, in the order in which they became known (coop.cpp)
  const IPlayer& player() const { return *m_player; }
  std::vector<const IPlayer*> players() const;
  int playerCount() const { return int(m_players.size()); }
  const IPlayer* GetPlayer(std::string_view heroID) const;
  const IPlayer* GetMasterPlayer() const;
  static std::string GetPlayerName(std::string_view heroID);
  bool masterReady() const;
  bool allPlayersReady() const;
  bool heroInUse() const { return m_heroInUse; }  // the master has refused this player's, who has left the room

  // --- what this player tells the others; only changes are sent (coop.cpp)
  void OnReadyToPlay();
  void AgreeToExit(bool agree);
  void SetOnUI(OnUIType onUI);
  void SendChangedHeroParams();  // once a frame
  void SendRestart();            // the master, before it starts the game anew

  // --- changing the scene together (coop_master.cpp, coop_joiner.cpp)
  State state() const { return m_state; }
  bool onLevel() const { return m_state == State::OnLevel; }
  void OnLoadLevel(std::string_view locationID, std::string_view enterID);
  void OnLoadScene(std::string_view sceneName);
  void OnLocationLoaded();
  void SetReadyToLoadLevel(bool ready) { m_loadLevelData.clientReadyToLoad = ready; }
  bool NonMaster_LoadLevel(std::string locationID, std::string enterID, std::string state);
  bool isLedOnAndOn() const { return m_ledOn.goesOn(rt::Clock::current().unscaledTime); }
  void OnSceneReached();                                // this peer sees it
  void SetPauseOpen(bool open) { m_pauseOpen = open; }  // from where a player can leave

  // --- network views (coop_views.h). No template carries one: they are added here, by the type of behaviour.
  void InitGameItemObject(ICoopObject& gio);
  void DeinitGameItemObject(ICoopObject& gio);
  // For what has no location object. False on a joiner until the master has named it: try again.
  bool AddNetView_Transform(std::string_view id, rt::SceneObject* go, float speed);
  void TransferOwnership(std::string_view loid, std::string_view toHeroID);

  // --- effects that the others copy (coop_objects.h)
  int SendCreateGameObject(std::string_view path, rt::Vec3 position, rt::Quat rotation);  // gives its id
  void SendGameObjectMessage(int id, std::string_view message, const rt::Value& param);
  void SendDestroyGameObject(int id);

  // --- the world map (coop_protocol.cpp). The first is a joiner's, the others are the master's.
  void SendMap_GetHeroPos();
  void SendMap_SetHeroPos(game::Position pos, int playerID = kOthers);
  void SendMap_SetFocusedLevel(std::string_view levelUID);
  void SendMap_OpenTreasure(std::string_view levelID, std::string_view levelUID);
  void SendMap_LoadEncounter(std::string_view levelUID);

 private:
  friend class CoopViews;
  struct Rule;
  struct Seat {  // of one whom the master has let in, also after it has left
    std::string heroID, secret, locationID;
    std::shared_ptr<game::Transformation> place;
    int shownBy = 0;    // who has proved that it is his
    double played = 0;  // seconds, by who had
  };
  struct LoadLevelData {
    bool clientReadyToLoad = true;  // not while the world map presents an encounter
    std::string locationID, enterID, state;
  };

  // --- coop.cpp
  Player* GetPlayerInt(int playerID) const;
  Player* GetPlayerInt(std::string_view heroID) const;
  Player& AddPlayer(const rt::net::Player& netPlayer, SharedHero hero, int coopID);
  void RemovePlayer(int playerID);
  Seat* SeatOf(std::string_view heroID);
  void ResetPlayersStates();
  void SendChangedBackpack();
  void OnReadyToPlayEvent(const NetEvent& e);
  void TellFlags(int playerID);
  void OnAgreeToExit(const NetEvent& e);
  void OnOnUI(const NetEvent& e);
  void OnPlayerParams(const NetEvent& e);
  void TakeToldHealth();  // of the others' heroes
  void OnPlayerPlatform(const NetEvent& e);
  void SendPlayerPlatform(const Player& about, int playerID);

  // --- coop_protocol.cpp
  void Send(Events code, rt::Value value, int playerID = kOthers);
  ByteStreamBuffer& NewPayload();  // the one buffer, emptied
  rt::Value Payload();             // a copy of what has been written into it
  bool ProcessEvent(NetEvent& e);  // false: the rest waits for the next update
  void PostponeIfEarly(NetEvent& e);
  void ProcessGameEvent(NetEvent& e);
  Player* Subject(const NetEvent& e, int playerID) const;  // throws unless the sender may speak of that player
  int& logLinesLeft();
  void OnMapEvent(const NetEvent& e);

  // --- coop_master.cpp
  void UpdateMaster();
  void CloseTheSilent();
  void TakeBackWhatRests();
  bool MayAdmit() const;
  void OnComeBack(const NetEvent& e);
  void OnConnect(const NetEvent& e);
  void BringToWhereWeAre(int playerID);
  void SendTasks(int playerID = kOthers);  // to all only what has changed
  // `lastHeard` of what it has told is in the copy of the game that they were given.
  void SendAddHero(const Player& about, game::ITransformation& place, std::vector<int> playerIDs, int lastHeard = 0);
  void SendLoadLevel(std::string_view locationID, std::string_view enterID, bool onLevel, int playerID);
  void AnnounceGameVariables();
  void OnDialogEvent(const game::IEvent& e);

  // --- coop_joiner.cpp
  void UpdateNonMaster();
  bool MayBeLedOn() const;
  void OnLoadGame(const NetEvent& e);
  void OnSetGameVariables(const NetEvent& e);
  void OnDifficulty(const NetEvent& e);
  void OnLoadLevelEvent(const NetEvent& e);
  void OnLoadSceneEvent(const NetEvent& e);
  void OnAddHero(const NetEvent& e);
  void OnRestart(const NetEvent& e);
  void OnPass(const NetEvent& e);
  void OnHeroInUse(const NetEvent& e);

  rt::Ref<NetServer> m_server;
  bool m_isMaster = false;
  int m_masterID = 0;  // for good: when the master leaves, the game is over
  std::vector<std::unique_ptr<Player>> m_players;
  Player* m_player = nullptr;
  bool m_heroAdded = false;  // another's, since the last ready report
  bool m_leaves = false;

  std::vector<std::pair<std::string, double>> m_letGo;  // by guests: what, and when
  std::vector<NetEvent> m_arrivals;                     // of who waits to be admitted: Connect, and all behind it
  double m_arrivalTime = 0, m_admissionTime = -1;
  rt::OrderedMap<int, double> m_silentSince;                       // who are in the room, and have not been admitted
  std::vector<Seat> m_seats;                                       // the latest last
  bool m_hasGame = false, m_hasPass = false, m_heroInUse = false;  // a joiner
  State m_state = State::None;
  LoadLevelData m_loadLevelData;
  vald::Repetition m_ledOn{4, 30};
  double m_playsSince = 0, m_askedToFollowAt = 0;
  bool m_pauseOpen = false;
  std::string m_loadScene;
  double m_sceneTime = -10;  // of a joiner's last one
  std::string m_lastSentGameVariables;
  game::GameDifficulty m_toldDifficulty{};
  std::vector<game::IEvent> m_dialogEvents;  // of the running dialogue, for who joins in the middle of it

  int m_logFrame = -1, m_logLines = 0;
  ByteStreamBuffer m_streamBuffer;
  std::shared_ptr<CoopViews> m_views;
  std::unique_ptr<CoopObjects> m_objects;
  std::unique_ptr<CoopTasks> m_tasks;
};

}  // namespace rpg
