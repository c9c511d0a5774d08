#pragma once

#include <vector>

#include "data/kinds.h"
#include "foundation/rate_monitor.h"
#include "game/events/byte_stream_buffer.h"
#include "net/coop_admission.h"
#include "net/coop_drops.h"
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

// The online game on one peer. The master has the authority over all that is shared. A guest loads what the master
// announces, and handles no events while it is loading.
//
//   guest:  Connect ->                                                                   (loads)  ReadyToPlay ->
//   master:            <- Pass, LoadGame, AddHero for each, LoadLevel, ... SetNetViewIDs
//
// A player who reconnects shows its pass (ComeBack) before Connect, and finds its hero where it was.
//
// The table in coop_protocol.cpp says who may send which event, and who handles it.
class Coop : public rt::Object, public std::enable_shared_from_this<Coop> {
 public:
  using Events = CoopEvents;
  using Player = CoopPlayer;
  using IPlayer = Player;
  using SharedHero = std::shared_ptr<gameitem::Hero>;
  enum class State { None, LoadLevel, LevelLoading, OnLevel, LoadScene, SceneLoading, OnScene };

  static constexpr int INVALID_GAMEOBJECT_ID = 0;
  static constexpr int kOthers = -1;  // as a player's id: all other players

  rt::Signal<const IPlayer&> onPlayerReady;
  rt::Signal<const IPlayer&> onHeroAdded;  // a hero was added and has its co-op index: paint its portrait now
  // Events of the world map: Map_GetHeroPos on the master, the other four on guests. Their sender and the type of their
  // value have been checked. A change of scene removes all subscribers.
  rt::Signal<const NetEvent&> onMapEvent;

  // --- life cycle (coop.cpp)
  Coop();
  ~Coop() override;
  void Init(NetServer& server, SharedHero hero);
  void Destroy();
  void InitEvents();                    // again whenever the event bus has been cleared
  void ClearLocationData();             // keeps the players and the loading state
  void ManualUpdate();                  // after every step of the model
  void Leave() { m_isLeaving = true; }  // handles no more events: the others can't call this player back
  bool isMaster() const { return m_isMaster; }

  // --- the players, including this one, in the order in which they became known (coop.cpp)
  const IPlayer& player() const { return *m_player; }
  std::vector<const IPlayer*> players() const;
  int playerCount() const { return int(m_players.size()); }
  bool hasGuests() const { return m_isMaster && playerCount() > 1; }
  const IPlayer* GetPlayer(std::string_view heroID) const;
  const IPlayer* GetPlayer(int playerID) const;
  const IPlayer* GetMasterPlayer() const;
  // Ignores its argument: every hero has the same name. The one that a player has typed is IPlayer::name.
  static std::string GetPlayerName(std::string_view heroID);
  bool masterReady() const;
  bool allPlayersReady() const;
  // On the master: for how many seconds the party has been waiting for a player who hasn't got ready in this location.
  double SecondsWaitedFor(const IPlayer& player) const;

  // --- what this player sends to the others, whenever it has changed (coop.cpp)
  void OnReadyToPlay();
  void AgreeToExit(bool agree);
  void SetOnUI(OnUIType onUI);
  void SendChangedHeroParams();  // once a frame
  void SendRestart();            // on the master; call it before the game starts anew

  // --- changing the scene together (coop_master.cpp, coop_joiner.cpp)
  State state() const { return m_state; }
  bool onLevel() const { return m_state == State::OnLevel; }
  void OnLoadLevel(std::string_view locationID, std::string_view enterID);
  void OnLoadScene(std::string_view sceneName);
  void OnLocationLoaded();
  void SetReadyToLoadLevel(bool ready) { m_loadLevelData.clientReadyToLoad = ready; }
  bool NonMaster_LoadLevel(std::string locationID, std::string enterID, std::string state);
  bool changesSceneTooOften() const { return m_sceneChangeRate.isExceeded(rt::Clock::current().unscaledTime); }
  void OnSceneReached();                                // call it when a scene is visible on this peer
  void SetPauseOpen(bool open) { m_pauseOpen = open; }  // the pause window, from which a player can leave the game

  // --- network views (coop_views.h). No template carries one: they are added here, by the type of behaviour.
  void InitGameItemObject(ICoopObject& gio);
  void DeinitGameItemObject(ICoopObject& gio);
  // For an object without a location object. On a guest it returns false until the master has sent the view's id: call
  // it again later.
  bool AddNetView_Transform(std::string_view id, rt::SceneObject* go, float speed);
  void TransferOwnership(std::string_view loid, std::string_view toHeroID);
  void OnSaveLocation() const { m_drops.OnSaveLocation(); }  // call it before saving a location

  // --- effects that are copied to the other peers (coop_objects.h)
  int SendCreateGameObject(std::string_view path, rt::Vec3 position, rt::Quat rotation);  // returns the effect's id
  void SendGameObjectMessage(int id, std::string_view message, const rt::Value& param);
  void SendDestroyGameObject(int id);

  // --- the world map (coop_protocol.cpp). Joiners send the first event, the master the others.
  void SendMap_GetHeroPos();
  void SendMap_SetHeroPos(game::Position pos, int playerID = kOthers);
  void SendMap_SetFocusedLevel(std::string_view levelUID);
  void SendMap_OpenTreasure(std::string_view levelID, std::string_view levelUID);
  void SendMap_LoadEncounter(std::string_view levelUID);

 private:
  friend class CoopViews;
  struct EventRule;
  struct LoadLevelData {
    bool clientReadyToLoad = true;  // false while the world map presents an encounter
    std::string locationID, enterID, state;
  };

  // --- coop.cpp
  Player* GetPlayerInt(int playerID) const;
  Player* GetPlayerInt(std::string_view heroID) const;
  Player& AddPlayer(const rt::net::Player& netPlayer, SharedHero hero, int coopID);
  void RemovePlayer(int playerID);
  void ResetPlayersStates();
  void SendChangedBackpack();
  void OnReadyToPlayEvent(const NetEvent& e);
  void SendMissedState(int playerID);
  void OnAgreeToExit(const NetEvent& e);
  void OnOnUI(const NetEvent& e);
  void OnPlayerParams(const NetEvent& e);
  void ApplyReceivedHealth();  // applies the health that other players have sent for their heroes
  void OnPlayerPlatform(const NetEvent& e);
  void SendPlayerPlatform(const Player& about, int playerID);

  // --- coop_protocol.cpp
  void Send(Events code, rt::Value value, int playerID = kOthers);
  ByteStreamBuffer& NewPayload();  // returns the one buffer that all messages share, emptied
  rt::Value Payload();             // a copy of that buffer's content
  bool ProcessEvent(NetEvent& e);  // false: the events after this one wait for the next update
  void PostponeIfEarly(NetEvent& e);
  void ProcessGameEvent(NetEvent& e);
  void AnswerRefusedRequest(const game::IEvent& request, const Player& guest);
  // throws unless the sender may send events about that player
  Player* FindPlayerConcerned(const NetEvent& e, int playerID) const;
  int& logLinesLeft();
  void OnMapEvent(const NetEvent& e);

  // --- coop_master.cpp
  void UpdateMaster();
  void RemoveAbsentPlayers();
  void OnThingThrown(std::string_view heroID, std::string_view loid);
  void OnItemDropped(const std::string& loid);
  void OnDropSettled(const NetEvent& e);
  void OnConnect(const NetEvent& e);
  void OnComeBack(const NetEvent& e);
  void SendCurrentScene(int playerID);
  void SendWounds();
  void SendTasks(int playerID = kOthers);  // to all players, sends only what has changed
  // `lastHandledEventNumber`: that player's events up to this number are already in the copy of the game that the
  // receivers got, so they skip them.
  void SendAddHero(const Player& about, game::ITransformation& place, std::vector<int> playerIDs,
                   int lastHandledEventNumber = 0);
  void SendLoadLevel(std::string_view locationID, std::string_view enterID, bool onLevel, int playerID);
  void AnnounceGameVariables();
  void OnDialogEvent(const game::IEvent& e);

  // --- coop_joiner.cpp
  void UpdateNonMaster();
  void RequestAdmission();
  bool MayFollowMaster() const;
  void OnLoadGame(const NetEvent& e);
  void OnSetGameVariables(const NetEvent& e);
  void OnDifficulty(const NetEvent& e);
  void OnWounds(const NetEvent& e);
  void OnDropReceived(const NetEvent& e);
  void OnLoadLevelEvent(const NetEvent& e);
  void OnLoadSceneEvent(const NetEvent& e);
  void OnAddHero(const NetEvent& e);
  void OnRestart(const NetEvent& e);
  void OnPass(const NetEvent& e);
  void OnHeroInUse(const NetEvent& e);

  rt::Ref<NetServer> m_server;
  bool m_isMaster = false;
  int m_masterID = 0;  // never changes: when the master leaves, the game is over
  std::vector<std::unique_ptr<Player>> m_players;
  Player* m_player = nullptr;
  bool m_heroAdded = false;  // whether another player's hero was added since somebody was last ready
  bool m_isLeaving = false;

  CoopDrops m_drops;
  CoopAdmission m_admission{*this};
  bool m_hasGame = false, m_hasPass = false;  // on a guest
  int m_refusedIDs = 0;                       // on a joiner: how many ids the master has refused
  State m_state = State::None;
  LoadLevelData m_loadLevelData;
  vald::RateMonitor m_sceneChangeRate{4, 30};
  double m_sceneReachedAt = 0, m_loadLevelReceivedAt = 0;
  bool m_pauseOpen = false;
  std::string m_loadScene;
  double m_lastSceneLoadTime = -10;  // on a guest: when this peer last loaded a scene
  std::string m_lastSentGameVariables;
  game::GameDifficulty m_lastSentDifficulty{};
  double m_woundsSentAt = 0;
  std::vector<game::IEvent> m_dialogEvents;  // of the running dialogue, for late joiners

  int m_logSecond = -1, m_logLinesLeft = 0;
  ByteStreamBuffer m_streamBuffer;
  std::shared_ptr<CoopViews> m_views;
  std::unique_ptr<CoopObjects> m_objects;
  std::unique_ptr<CoopTasks> m_tasks;
};

}  // namespace rpg
