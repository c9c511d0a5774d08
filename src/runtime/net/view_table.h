#pragma once

#include <map>

#include "runtime/net/transform_sync.h"
#include "runtime/net/views.h"

namespace rt::net {

class RelayClient;
class View;

// The views of one peer, by id. The master gives out the ids, and has the last word on who owns what.
//
// An owner tells of what moves, unreliably; when that has come to rest, once more and reliably; and then nothing.
// Owners and places are noted also for ids whose view has yet to come, so that nothing is missed during a load.
class ViewTable : public Object, public Views {
 public:
  static constexpr int kLastID = 0xffff;
  static constexpr double kInterval = 1 / 15.0;  // seconds between two reports

  // On the master, for a view with Transfer::Request. It grants by TransferOwnership.
  std::function<void(int viewID, int actorID)> onOwnershipRequest;

  // Whether a view goes where its owner says, and how far: the pose may be brought nearer. What hasn't got there yet is
  // asked again with each report. None: all go everywhere.
  std::function<bool(const View& view, int ownerID, Pose& pose)> mayMove;

  explicit ViewTable(std::function<RelayClient*()> relay);  // which is in its room

  // The ids go round: what is still on its way for an old view doesn't hit a new one. 0: all are taken.
  int Allocate();
  void Update();   // reports, when it is time
  void TellAll();  // the master, when somebody has come: all owners and all places, once more

  bool connected() const;
  int OwnerOf(int viewID) const;  // what a player who has left owned is the master's again
  bool IsMine(int viewID) const;

  void OnEvent(std::uint8_t code, ByteView content, int senderID) override;
  bool Has(int viewID) const override;
  void TransferOwnership(int viewID, int actorID) override;  // the master only

 private:
  friend class View;
  struct Entry {
    Ref<View> view;
    int owner = 0;  // 0: the master

    std::optional<Pose> heard;
    int heardFrom = 0;
    std::uint32_t heardAt = 0;  // milliseconds of the sender's clock
    bool isThere = true;
    // After the view was disabled, an older place counts again from this time on, unless a newer one is heard.
    double followsFrom = 0;

    std::optional<Pose> told;
    bool toldReliably = false;
  };

  void Add(View& view);
  void CatchUp(View& view);
  void Follow(Entry& entry, float secondsSinceLast = kInterval);
  void Pause(View& view);
  void Remove(View& view);
  void RequestOwnership(View& view);

  void OnPoses(ByteView content, int senderID);
  void OnRequest(int viewID, int senderID);
  void SendOwner(int viewID, std::span<const int> actors = {});
  void Raise(std::uint8_t code, ByteView content, std::span<const int> actors, Delivery delivery);

  std::function<RelayClient*()> m_relay;
  int m_me, m_master;  // actor ids
  std::map<int, Entry> m_entries;
  int m_lastID = 0;
  double m_nextReport = 0;
};

}  // namespace rt::net
