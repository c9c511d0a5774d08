#include "runtime/net/view_table.h"

#include <bit>
#include <cstring>
#include <stdexcept>

#include "runtime/core/clock.h"
#include "runtime/net/relay_client.h"
#include "runtime/net/view.h"

namespace rt::net {

namespace {

// The event codes, with the content of each. Numbers are little-endian; an id takes two bytes.
enum Code : std::uint8_t {
  kPoses = 200,  // the sender's clock in milliseconds; then per view: id, flags, position, 16-bit rotation, velocities
  kOwnershipRequest = Views::kOwnershipRequest,  // id; to the master
  kOwner,                                        // id, actor id; from the master
};
// kTilted: the rotation's x and z follow. kMoving: the velocities follow.
enum Flags : std::uint8_t { kTilted = 1, kMoving = 2, kHeld = 4 };

constexpr std::size_t kMaxPacketSize =
    1100;                               // bytes: a packet that exceeds this is sent, and still fits into one datagram
constexpr float kMinMove = 0.002f;      // metres
constexpr float kMaxCoordinate = 1e6f;  // metres
constexpr float kInt16Scale = 32767;

static_assert(std::endian::native == std::endian::little);
using Bytes = std::vector<std::uint8_t>;

template <class T>
void Put(Bytes& bytes, T value) {
  bytes.resize(bytes.size() + sizeof value);
  std::memcpy(&bytes[bytes.size() - sizeof value], &value, sizeof value);
}

template <class T>
T Take(ByteView& bytes) {
  if (bytes.size() < sizeof(T)) throw std::runtime_error("a view event is too short");
  T value;
  std::memcpy(&value, bytes.data(), sizeof value);
  bytes = bytes.subspan(sizeof value);
  return value;
}

bool IsPlausible(Vec3 v) {
  return v.LengthSquared() < kMaxCoordinate * kMaxCoordinate;  // false for NaN, too
}

bool IsPlausible(const Pose& pose) {
  return IsPlausible(pose.position) && IsPlausible(pose.velocity) && IsPlausible(pose.angularVelocity);
}

void PutPose(Bytes& bytes, const Pose& pose) {
  auto to16 = [](float part) { return std::int16_t(std::lround(std::clamp(part, -1.0f, 1.0f) * kInt16Scale)); };
  Quat q = pose.rotation;
  bool tilted = to16(q.x) || to16(q.z), moving = pose.velocity != Vec3() || pose.angularVelocity != Vec3();
  Put(bytes, std::uint8_t(tilted * kTilted | moving * kMoving | pose.held * kHeld));
  Put(bytes, pose.position);
  Put(bytes, std::array{to16(q.y), to16(q.w)});
  if (tilted) Put(bytes, std::array{to16(q.x), to16(q.z)});
  if (moving) Put(bytes, std::array{pose.velocity, pose.angularVelocity});
}

Pose TakePose(ByteView& bytes) {
  auto from16 = [&] { return float(Take<std::int16_t>(bytes)) / kInt16Scale; };
  auto flags = Take<std::uint8_t>(bytes);
  Pose pose{.position = Take<Vec3>(bytes), .held = bool(flags & kHeld)};
  Quat& q = pose.rotation;
  q.y = from16(), q.w = from16();
  if (flags & kTilted) q.x = from16(), q.z = from16();
  if (flags & kMoving) pose.velocity = Take<Vec3>(bytes), pose.angularVelocity = Take<Vec3>(bytes);
  if (!IsPlausible(pose) || !(q.x || q.y || q.z || q.w))
    throw std::runtime_error("a view event has an impossible pose");
  q = q.Normalized();
  return pose;
}

bool Differ(const Pose& a, const Pose& b) {
  return Distance(a.position, b.position) > kMinMove || a.rotation != b.rotation || a.held != b.held;
}

}  // namespace

ViewTable::ViewTable(std::function<RelayClient*()> relay)
    : m_relay(std::move(relay)), m_ownActorID(m_relay()->player().actorID), m_master(m_relay()->masterID()) {}

bool ViewTable::connected() const {
  RelayClient* relay = m_relay();
  return relay && relay->room() && relay->player().actorID == m_ownActorID;
}

void ViewTable::RaiseViewEvent(std::uint8_t code, ByteView content, std::span<const int> actors, Delivery delivery) {
  if (!connected() || m_relay()->otherPlayerCount() == 0) return;
  m_relay()->RaiseEvent(code, content, Group::Others, actors, delivery);
}

void ViewTable::OnEvent(std::uint8_t code, ByteView content, int senderID) {
  if (code == kPoses) return OnPoses(content, senderID);
  int viewID = Take<std::uint16_t>(content);
  if (code == kOwnershipRequest && m_ownActorID == m_master) return OnRequest(viewID, senderID);
  if (code != kOwner || senderID != m_master) throw std::runtime_error("this player may not send this view event");
  Entry& entry = m_entries[viewID];
  entry.owner = Take<std::int32_t>(content);
  entry.lastSent.reset();  // sends the pose again: the others ignored it until they knew the new owner
}

// --- Ids

int ViewTable::Allocate() {
  for (int tries = 0; tries < kMaxViewID; ++tries) {
    m_lastID = m_lastID % kMaxViewID + 1;
    if (m_entries.try_emplace(m_lastID).second) return m_lastID;
  }
  return 0;
}

bool ViewTable::Has(int viewID) const {
  auto found = m_entries.find(viewID);
  return found != m_entries.end() && found->second.view;
}

void ViewTable::Add(View& view) {
  m_entries[view.id()].view = &view;
  ApplyLatestPose(view);
}

void ViewTable::ApplyLatestPose(View& view) {
  // Seconds. An owner that has put the object down, too, sends a new pose within this time.
  constexpr double kPutDownTimeout = 1;
  Entry& entry = m_entries[view.id()];
  if (!entry.received || !view.enabled()) return;
  if (entry.applyPoseFrom == 0) return Follow(entry);
  entry.applyPoseFrom = Clock::current().unscaledTime + kPutDownTimeout;
}

void ViewTable::Follow(Entry& entry, float secondsSinceLast) {
  const View& view = *entry.view;
  Pose pose = *entry.received;
  const bool moves = !mayMove || mayMove(view, entry.receivedFrom, pose);
  entry.hasArrived = moves && pose.position == entry.received->position;
  if (moves && view.m_sync && view.enabled()) view.m_sync->Receive(pose, secondsSinceLast);
}

void ViewTable::Pause(View& view) {
  Entry& entry = m_entries[view.id()];
  entry.applyPoseFrom = INFINITY;
  entry.hasArrived = false;
}

void ViewTable::Remove(View& view) {
  auto found = m_entries.find(view.id());
  if (found == m_entries.end() || found->second.view != &view) return;
  found->second.view = nullptr;
  if (m_ownActorID != m_master) return;
  bool wasTransferred = found->second.owner != 0;
  m_entries.erase(found);
  if (wasTransferred) SendOwner(view.id());
}

// --- Owners

int ViewTable::OwnerOf(int viewID) const {
  auto found = m_entries.find(viewID);
  int owner = found == m_entries.end() ? 0 : found->second.owner;
  return owner == m_ownActorID || (owner && connected() && m_relay()->FindPlayer(owner)) ? owner : m_master;
}

bool ViewTable::IsMine(int viewID) const {
  return OwnerOf(viewID) == m_ownActorID;
}

static bool MayAskFor(const View& view, int actorID) {
  return view.transfer == View::Transfer::Request && view.meantFor == actorID;
}

void ViewTable::RequestOwnership(View& view) {
  if (view.isMine() || !MayAskFor(view, m_ownActorID)) return;
  if (m_ownActorID == m_master) return TransferOwnership(view.id(), m_ownActorID);
  m_entries[view.id()].owner = m_ownActorID;  // until the master answers otherwise
  Bytes bytes;
  Put(bytes, std::uint16_t(view.id()));
  RaiseViewEvent(kOwnershipRequest, bytes, {&m_master, 1}, Delivery::Reliable);
}

void ViewTable::OnRequest(int viewID, int senderID) {
  const View* view = Has(viewID) ? m_entries[viewID].view.get() : nullptr;
  if (!view || !MayAskFor(*view, senderID)) return SendOwner(viewID, {&senderID, 1});
  if (onOwnershipRequest) onOwnershipRequest(viewID, senderID);
  else TransferOwnership(viewID, senderID);
}

void ViewTable::TransferOwnership(int viewID, int actorID) {
  if (m_ownActorID != m_master || !Has(viewID) || OwnerOf(viewID) == actorID) return;
  m_entries[viewID].owner = actorID;
  SendOwner(viewID);
}

void ViewTable::SendOwner(int viewID, std::span<const int> actors) {
  Bytes bytes;
  Put(bytes, std::uint16_t(viewID));
  Put(bytes, std::int32_t(OwnerOf(viewID)));
  RaiseViewEvent(kOwner, bytes, actors, Delivery::Reliable);
}

void ViewTable::SendAll() {
  for (auto& [viewID, entry] : m_entries) {
    if (entry.owner) SendOwner(viewID);
    entry.lastSent.reset();
  }
}

// --- Places

void ViewTable::Update() {
  constexpr double kSendTolerance = 0.002;  // seconds of tolerance, since frame times vary
  double now = Clock::current().unscaledTime;
  if (now < m_nextSend - kSendTolerance || !connected()) return;
  m_nextSend = std::max(m_nextSend, now - kSendInterval / 2) + kSendInterval;

  Bytes packets[2];  // indexed by Delivery
  auto flush = [&](Delivery delivery) {
    Bytes& packet = packets[int(delivery)];
    if (!packet.empty()) RaiseViewEvent(kPoses, packet, {}, delivery);
    packet.clear();
  };
  for (auto& [viewID, entry] : m_entries) {
    if (!entry.hasArrived && now >= entry.applyPoseFrom && entry.view && entry.received &&
        OwnerOf(viewID) == entry.receivedFrom)
      Follow(entry);
    if (!entry.view || !entry.view->m_sync || !entry.view->enabled() || !IsMine(viewID)) {
      entry.lastSent.reset();
      continue;
    }
    Pose pose = entry.view->m_sync->pose();
    bool moved = !entry.lastSent || Differ(*entry.lastSent, pose);
    if ((!moved && entry.sentReliably) || !IsPlausible(pose)) continue;
    entry.lastSent = pose;
    entry.sentReliably = !moved;

    Delivery delivery = moved ? Delivery::Unreliable : Delivery::Reliable;
    Bytes& packet = packets[int(delivery)];
    if (packet.empty()) Put(packet, std::uint32_t(std::int64_t(now * 1000)));
    Put(packet, std::uint16_t(viewID));
    PutPose(packet, pose);
    if (packet.size() > kMaxPacketSize) flush(delivery);
  }
  flush(Delivery::Unreliable);
  flush(Delivery::Reliable);
}

void ViewTable::OnPoses(ByteView content, int senderID) {
  auto time = Take<std::uint32_t>(content);
  while (!content.empty()) {
    int viewID = Take<std::uint16_t>(content);
    Pose pose = TakePose(content);
    if (OwnerOf(viewID) != senderID) continue;  // the sender may have been the owner when it sent this

    Entry& entry = m_entries[viewID];
    double seconds = entry.receivedFrom == senderID ? std::int32_t(time - entry.sentAt) / 1000.0 : kSendInterval;
    if (seconds <= 0) continue;  // outdated: newer unreliable packets have overtaken a reliable one
    entry.received = pose;
    entry.receivedFrom = senderID;
    entry.sentAt = time;
    entry.applyPoseFrom = 0;
    // After a longer gap the object had been at rest, not moving slowly: assume the normal interval.
    if (entry.view) Follow(entry, float(seconds > 3.5 * kSendInterval ? kSendInterval : seconds));
  }
}

}  // namespace rt::net
