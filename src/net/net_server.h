#pragma once

#include <deque>

#include "game/events/byte_stream_buffer.h"
#include "game/events/event.h"
#include "net/coop_events.h"
#include "runtime/net/relay_client.h"
#include "runtime/scene/component.h"

namespace rpg {

// The game's one door to the network; every event passes it, also when there is no network.
//
//   send -> queue -> ProcessEvents -+-> for this peer: offline the bus; online the received events, for the co-op layer
//                                   +-> for others: SendEvents packs them into arrays -> relay -> their received events
class NetServer : public rt::Component, private rt::RelayClient::Listener {
  RT_CLASS(NetServer, rt::Component)
 public:
  // The codes of what is raised, and the marks of the items inside an array.
  enum class Events : std::uint8_t {
    CustomEvent,
    EventArray,
    EventArray_Compressed,
    GameEvent = 250,          // its data are one tagged value
    GameEvent_Complex = 251,  // its data are a record
    FirstReserved = GameEvent,
  };
  RT_NESTED_ENUM(Events, CustomEvent, EventArray, EventArray_Compressed, GameEvent, GameEvent_Complex)

  enum class ReceiverGroup : std::uint8_t { Others, All, MasterClient, Self };

  // A received event.
  struct Event {
    CoopEvents eventCode{};
    int senderID = 0;        // 0: this peer
    rt::Value obj;           // of a co-op event
    game::IEvent gameEvent;  // of CoopEvents::GameEvent

    template <class T>
    const T* As() const {
      if constexpr (rt::IsKindOf<T, rt::Value::Data>::value) return obj.If<T>();
      else return obj.Unbox<T>();
    }
    const vald::Bytes* bytes() const { return As<vald::Bytes>(); }
  };

  // An array is closed before it outgrows kArraySize; only an event that is longer by itself makes a longer one.
  static constexpr std::size_t kArraySize = 1 << 20, kLongestEvent = 16 << 20;

  // Where an M2P event has to go. Filled by the application, from the game model and the co-op layer.
  std::function<bool(std::string_view heroID)> isLocalHero;
  std::function<std::optional<int>(std::string_view heroID)> actorOfHero;

  // --- The connection

  void OnCreate() override;
  // Starts afresh with another relay; the first one is offline. It is serviced at the start of every frame.
  void UseRelay(std::unique_ptr<rt::RelayClient> relay);
  void Clear();

  bool isCoop() const { return m_isCoop; }
  bool isMaster() const { return m_isMaster; }
  bool offlineMode() const { return m_relay->offlineMode(); }
  int masterID() const { return m_relay->masterID(); }
  int netPlayerID() const { return m_relay->actorID(); }

  // --- Sending: these only queue

  // Co-op events; they never come back to their sender. `receivers`, where there are any, replace the group.
  void SendEvent(CoopEvents code, ReceiverGroup group, std::vector<int> receivers = {});
  void SendEvent(CoopEvents code, rt::Value value, ReceiverGroup group, std::vector<int> receivers = {});

  // By the route of its type; dropped when this peer may not send it. TQEvents::sendEvent is bound to this one.
  void SendGameEvent(std::string_view receiver, game::TQEventType type, rt::Value&& data);
  void SendGameEvent(ReceiverGroup group, std::string_view receiver, game::TQEventType type, rt::Value&& data);
  void SendGameEvent(std::string_view receiver, game::TQEventType type, rt::Value&& data, int playerID);  // master only

  void ProcessEvents();  // after each step of the game model
  void SendEvents();     // once a frame: one array for each run of events with the same receivers

  // --- Receiving

  // From the relay. What its sender may not send is refused and logged.
  void OnEvent(std::uint8_t code, vald::ByteView content, int senderID) override;
  Event* PeekEvent();  // the oldest; good until it is popped
  std::optional<Event> PopEvent();

  // An item of an array; reading begins behind its mark.
  static void SerializeGameEvent(const game::IEvent& e, ByteStreamBuffer& buffer);
  static game::IEvent DeserializeGameEvent(ByteStreamBuffer& buffer, bool complex);

 private:
  struct Options {
    ReceiverGroup group = ReceiverGroup::Others;
    std::vector<int> targetActors;
    bool operator==(const Options&) const = default;
  };
  struct ServerEvent {
    CoopEvents code;
    Options options;
    game::IEvent content;  // a co-op event has only data

    ServerEvent(CoopEvents code, Options options, std::string_view receiver, game::TQEventType type, rt::Value&& data)
        : code(code), options(std::move(options)), content(receiver, type, std::move(data)) {}
    bool isGameEvent() const { return code == CoopEvents::GameEvent; }
    Events eventType() const { return isGameEvent() ? Events::GameEvent : Events::CustomEvent; }
  };

  void OnJoinedRoom() override;
  void OnPlayerJoined(int actorID) override;
  void OnPlayerLeft(int actorID) override;

  void SendToPlayerOfHero(std::string_view heroID, game::TQEventType type, rt::Value&& data);
  void ProcessOffline(ServerEvent& e);
  void ProcessOnline(ServerEvent& e);
  bool WriteItem(const ServerEvent& e);
  void RaiseArray(const Options& options);
  vald::ByteBuffer zipBuffer();
  void PushReceivedEvent(Events eventType, vald::ByteView content, int senderID);
  void ParseEventArray(vald::ByteView array, int senderID);
  bool MayReceive(const game::IEvent& e, int senderID) const;

  std::unique_ptr<rt::RelayClient> m_relay = std::make_unique<rt::OfflineRelay>();
  bool m_isCoop = false;
  bool m_isMaster = true;
  std::vector<int> m_otherPlayers;  // who have joined after this peer, and have been let in

  std::vector<ServerEvent> m_toSendEvents;
  std::vector<ServerEvent> m_gameEventsToMerge;  // for other peers, in this frame
  std::deque<Event> m_receivedEvents;

  ByteStreamBuffer m_streamBuffer{kLongestEvent};  // the item that is being written
  vald::Bytes m_array;                             // the items that go out together
  std::unique_ptr<std::uint8_t[]> m_buffer;        // for packing and unpacking
};

}  // namespace rpg
