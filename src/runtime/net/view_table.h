#pragma once

#include <map>

#include "runtime/net/transform_sync.h"
#include "runtime/net/views.h"

namespace rt::net {

class RelayClient;
class View;

// The network views of one peer, by id. The master assigns the ids and decides who owns which view.
//
// An owner sends the pose of a moving object unreliably; when the object has stopped, once more reliably, and then
// nothing. Owners and poses are also stored for ids whose view doesn't exist here yet, so that nothing is missed while
// loading.
class ViewTable : public Object, public Views {
 public:
  static constexpr int kMaxViewID = 0xffff;
  static constexpr double kSendInterval = 1 / 15.0;  // seconds between two pose updates

  // Called on the master when a player asks for a view with Transfer::Request. Grant it with TransferOwnership. Unset:
  // granted at once.
  std::function<void(int viewID, int actorID)> onOwnershipRequest;

  // Anti-cheat: whether a view may move to the pose that its owner has sent. It may also change `pose` to a nearer one.
  // After that, or after a refusal, it is asked again at each update, until the view has arrived. Unset: every move is
  // allowed.
  std::function<bool(const View& view, int ownerID, Pose& pose)> mayMove;

  explicit ViewTable(std::function<RelayClient*()> relay);  // the relay client must already be in its room

  // Returns a new id, or 0 if all are taken. A freed id is reused as late as possible: a delayed message for the old
  // view must not reach a new one.
  int Allocate();
  void Update();   // sends the poses, every kSendInterval
  void SendAll();  // on the master, for a late joiner: sends all owners and poses again

  bool connected() const;
  int OwnerOf(int viewID) const;  // the master also for a view whose owner has left
  bool IsMine(int viewID) const;

  void OnEvent(std::uint8_t code, ByteView content, int senderID) override;
  bool Has(int viewID) const override;
  void TransferOwnership(int viewID, int actorID) override;  // the master only

 private:
  friend class View;
  struct Entry {
    Ref<View> view;
    int owner = 0;  // 0: the master

    std::optional<Pose> received;
    int receivedFrom = 0;
    std::uint32_t sentAt = 0;  // milliseconds of the sender's clock
    bool hasArrived = true;
    // A pose that was received before the view was disabled is applied only from this time on: the owner may send a
    // newer one until then, which sets this to 0.
    double applyPoseFrom = 0;

    std::optional<Pose> lastSent;
    bool sentReliably = false;
  };

  void Add(View& view);
  void ApplyLatestPose(View& view);
  void Follow(Entry& entry, float secondsSinceLast = kSendInterval);
  void Pause(View& view);
  void Remove(View& view);
  void RequestOwnership(View& view);

  void OnPoses(ByteView content, int senderID);
  void OnRequest(int viewID, int senderID);
  void SendOwner(int viewID, std::span<const int> actors = {});
  void RaiseViewEvent(std::uint8_t code, ByteView content, std::span<const int> actors, Delivery delivery);

  std::function<RelayClient*()> m_relay;
  int m_ownActorID, m_master;  // actor ids
  std::map<int, Entry> m_entries;
  int m_lastID = 0;
  double m_nextSend = 0;
};

}  // namespace rt::net
