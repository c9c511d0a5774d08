/*
 * Keeps the data of events in reusable memory. PackedRecord::Make constructs a parameter record,
 * of a class known only at run time, in the fixed bytes of a PackedRecord. After delivery,
 * IEvent::Recycle destroys it and hands the memory, with the receiver's string, to stores that
 * later events draw from. An event must not be read after Recycle.
 */
#include "game/events/event.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#endif

#include <stdexcept>
#include <typeinfo>

#include "runtime/core/peer.h"

namespace rpg::game {

namespace {

// How many of the latest unused records aren't reused yet. With the address sanitizer they are poisoned, which finds
// code that has kept a pointer to one.
#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t kQuarantinedRecords = 32;
#else
constexpr std::size_t kQuarantinedRecords = 0;
#define ASAN_POISON_MEMORY_REGION(place, size)
#define ASAN_UNPOISON_MEMORY_REGION(place, size)
#endif

// Memory of delivered events, for reuse: so a running game sends events without allocating.
struct RecycledMemory {
  std::vector<std::string> receivers;
  std::vector<std::shared_ptr<PackedRecord>> records;
};
rt::PerPeer<RecycledMemory> s_recycled;

template <class T>
T TakeRecycled(std::vector<T>& recycled, std::size_t quarantined = 0) {
  if (recycled.size() <= quarantined) return T();
  // Takes the newest entry outside the quarantine. With 32 quarantined and 33 stored, that is
  // index 0; with no quarantine, the last one.
  auto taken = recycled.end() - 1 - quarantined;
  T spare = std::move(*taken);
  recycled.erase(taken);
  return spare;
}

}  // namespace

std::shared_ptr<PackedRecord> PackedRecord::Make(const rt::Type& recordType) {
  std::shared_ptr<PackedRecord> packed = TakeRecycled(s_recycled->records, kQuarantinedRecords);
  if (!packed) packed = std::make_shared<PackedRecord>();
  ASAN_UNPOISON_MEMORY_REGION(packed->m_fields, sizeof m_fields);
  recordType.construct(packed->m_fields);
  // Set only after the construction: if that throws, ClearRecord must not destroy fields that
  // don't exist.
  packed->m_recordType = &recordType;
  return packed;
}

const PackedRecord* PackedRecord::FindIn(const rt::Value& data) {
  auto* shared = data.GetIf<std::shared_ptr<rt::Record>>();
  if (!shared) return nullptr;
  const rt::Record& record = **shared;
  return typeid(record) == typeid(PackedRecord) ? static_cast<const PackedRecord*>(&record) : nullptr;
}

void PackedRecord::ClearRecord() {
  // Forgets the type at once, so a second call, as by the destructor after Recycle, destroys
  // nothing twice.
  if (m_recordType) std::exchange(m_recordType, nullptr)->destroy(m_fields);
  ASAN_POISON_MEMORY_REGION(m_fields, sizeof m_fields);
}

IEvent::IEvent(std::string_view receiver, TQEventType eventType, rt::Value&& data)
    : m_receiver(TakeRecycled(s_recycled->receivers)), m_data(std::move(data)), m_eventType(eventType) {
  // Assigned here and not in the initializer list, so that the text goes into the recycled
  // string's memory.
  m_receiver = receiver;
}

const std::string& IEvent::asString() const {
  static const std::string kNone;
  auto* text = m_data.GetIf<std::string>();
  // Empty data count as an empty text, because ByteStreamBuffer sends an empty text as Null.
  if (!text && !m_data.empty()) ThrowWrongKind();
  return text ? *text : kNone;
}

bool IEvent::asBool() const {
  return As<bool>();
}

int IEvent::asInt() const {
  return As<int>();
}

float IEvent::asFloat() const {
  return As<float>();
}

void IEvent::ThrowWrongKind() const {
  throw std::logic_error("asked for another kind of data than this event has: " + ToString());
}

void IEvent::Recycle() {
  RecycledMemory& recycled = *s_recycled;
  recycled.receivers.push_back(std::move(m_receiver));
  if (!PackedRecord::FindIn(m_data)) return;
  auto& record = *m_data.GetIf<std::shared_ptr<rt::Record>>();
  // Tested before the record is stored, since that adds an owner.
  if (record.use_count() > 1) return;  // somebody has kept a copy of the event
  recycled.records.push_back(std::static_pointer_cast<PackedRecord>(record));
  recycled.records.back()->ClearRecord();
}

}  // namespace rpg::game
