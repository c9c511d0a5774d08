/*
 * Turns messages into bytes and back from a single description of each record. Members ties a
 * record's fields together; Writer and Reader walk that tuple and choose an overload by each
 * field's type, descending into nested records, lists and variants. Both note errors in isValid
 * and carry on, so only Write and ReadWhole decide whether a message counts. Encode, the Decode
 * functions and MergeProperties build on those two.
 */
#include "runtime/net/protocol.h"

#include "runtime/net/transport.h"

namespace rt::net {

namespace {

// The members of every record, in their order on the wire; for writing and for reading.
// clang-format off
auto Members(Player& m)           { return std::tie(m.actorID, m.name, m.properties); }
auto Members(RoomOptions& m)      { return std::tie(m.lobby, m.maxPlayers, m.visible, m.properties, m.lobbyKeys, m.password); }
auto Members(RoomInfo& m)         { return std::tie(m.name, m.playerCount, m.maxPlayers, m.removedFromList, m.properties); }
auto Members(Room& m)             { return std::tie(m.name, m.properties, m.players); }
auto Members(LobbyInfo& m)        { return std::tie(m.name, m.playerCount, m.roomCount); }
auto Members(Properties::Slot& m) { return std::tie(m.first, m.second); }
auto Members(Hello& m)            { return std::tie(m.protocol, m.applicationID, m.clientVersion, m.userID); }
auto Members(SetPlayer& m)        { return std::tie(m.name, m.properties); }
auto Members(JoinLobby& m)        { return std::tie(m.lobby); }
auto Members(CreateRoom& m)       { return std::tie(m.name, m.options); }
auto Members(JoinRoom& m)         { return std::tie(m.name, m.password); }
auto Members(ClosePlayer& m)      { return std::tie(m.actorID); }
auto Members(RoomChanges& m)      { return std::tie(m.properties); }
// The content must stay last: it has no length, so the reader gives it all the bytes that remain.
auto Members(EventRequest& m)     { return std::tie(m.code, m.group, m.targetActors, m.content); }
auto Members(LobbyStatistics& m)  { return std::tie(m.lobbies); }
auto Members(RoomList& m)         { return std::tie(m.last, m.rooms); }
auto Members(RoomEntered& m)          { return std::tie(m.room); }
auto Members(RoomRefused& m)          { return std::tie(m.failure.code, m.failure.message); }
auto Members(PlayerState& m)      { return std::tie(m.player); }
auto Members(PlayerLeft& m)       { return std::tie(m.actorID); }
auto Members(EventNotice& m)      { return std::tie(m.code, m.senderID, m.content); }
// clang-format on
template <class Empty>
requires std::is_empty_v<Empty>
auto Members(Empty&) {
  // Records without fields, such as LeaveRoom, add no bytes; the variant's index alone tells them
  // apart.
  return std::tuple();
}

template <class T>
concept Number = std::is_integral_v<T> || std::is_enum_v<T>;
template <class T>
concept Composite = requires(T& record) {
  Members(record);
};

struct Writer {
  std::vector<std::uint8_t>& bytes;
  bool isValid = true;

  template <Number T>
  void Put(T number) {
    // Goes through 32 bits, so T may have at most four bytes. The lowest byte comes first: the
    // int32 5 becomes 5, 0, 0, 0.
    for (std::size_t i = 0; i < sizeof(T); ++i) bytes.push_back(std::uint8_t(std::uint32_t(number) >> 8 * i));
  }
  void Put(const std::string& text) {
    // A text that is too long is still written, its length perhaps cut to 16 bits; isValid then
    // makes Write return false.
    isValid &= text.size() <= kMaxTextSize;
    Put(std::uint16_t(text.size()));
    bytes.insert(bytes.end(), text.begin(), text.end());
  }
  void Put(ByteView rest) { bytes.insert(bytes.end(), rest.begin(), rest.end()); }
  // Texts and ByteView are ranges as well, but their overloads above aren't templates and so win;
  // they don't get the one-byte length used here.
  template <std::ranges::range List>
  void Put(const List& list) {
    isValid &= list.size() <= kMaxListLength;
    Put(std::uint8_t(list.size()));
    for (const auto& item : list) Put(item);
  }
  template <class... Kinds>
  void Put(const std::variant<Kinds...>& choice) {
    Put(std::uint8_t(choice.index()));
    std::visit([&](const auto& chosen) { this->Put(chosen); }, choice);
  }
  template <Composite T>
  void Put(const T& record) {
    // Members takes a mutable reference because Reader fills the fields through it; Put only reads
    // them, so the const_cast changes nothing.
    std::apply([&](const auto&... member) { (this->Put(member), ...); }, Members(const_cast<T&>(record)));
  }
};

// Stops reading at the first error, so that a false length can't make a list longer than the data received.
struct Reader {
  ByteView rest;
  bool isValid = true;

  ByteView Take(std::size_t count) {
    // Once false, isValid stays false: each later Take returns an empty view, and numbers read
    // from it become 0.
    isValid &= count <= rest.size();
    return isValid ? std::exchange(rest, rest.subspan(count)).first(count) : ByteView();
  }
  template <class T>
  T Next() {
    T value{};
    Get(value);
    return value;
  }

  template <Number T>
  void Get(T& number) {
    std::uint32_t bits = 0;
    ByteView bytes = Take(sizeof(T));
    for (std::size_t i = 0; i < bytes.size(); ++i) bits |= std::uint32_t(bytes[i]) << 8 * i;
    number = T(bits);
  }
  void Get(std::string& text) {
    auto size = Next<std::uint16_t>();
    isValid &= size <= kMaxTextSize;
    ByteView bytes = Take(size);
    text.assign(bytes.begin(), bytes.end());
  }
  void Get(ByteView& content) { content = Take(rest.size()); }
  template <class T>
  void Get(std::vector<T>& list) {
    // Checks isValid after each item: with a count of 200 but data for one, the list ends at the
    // second item, the first that fails.
    for (int count = Next<std::uint8_t>(); count > 0 && isValid; --count) Get(list.emplace_back());
  }
  void Get(Properties& properties) {
    std::size_t before = rest.size();
    // Read as a plain list first; if a key occurs twice, the later value wins.
    for (auto& [key, value] : Next<std::vector<Properties::Slot>>()) properties[key] = std::move(value);
    // Counts the bytes just consumed, the list's length byte included, as MergeProperties does
    // when it measures what Write produces.
    isValid &= before - rest.size() <= kMaxRequestSize;
  }
  template <class... Kinds>
  void Get(std::variant<Kinds...>& choice) {
    // Each alternative in turn compares the number with 0 and lowers it: 2 skips two kinds and
    // matches the third, after which it is negative and matches no other. A number too high
    // matches none.
    int kind = Next<std::uint8_t>();
    isValid &= kind < int(sizeof...(Kinds));
    ((kind-- == 0 ? Get(choice.template emplace<Kinds>()) : void()), ...);
  }
  template <Composite T>
  void Get(T& record) {
    std::apply([&](auto&... member) { (this->Get(member), ...); }, Members(record));
  }
};

bool Write(const auto& message, std::vector<std::uint8_t>& bytes, std::size_t maxSize) {
  bytes.clear();
  Writer writer{bytes};
  writer.Put(message);
  // The size is checked only at the end, so after a failure the buffer holds a message that must
  // not be sent.
  return writer.isValid && bytes.size() <= maxSize;
}

template <class Message>
std::optional<Message> ReadWhole(ByteView bytes) {
  Reader reader{bytes};
  std::optional<Message> message(std::in_place);
  reader.Get(*message);
  // Bytes left over are an error too: a message must fill its data exactly.
  if (!reader.isValid || !reader.rest.empty()) message.reset();
  return message;
}

// An event must be a little shorter: the relay adds the sender's id to it.
std::size_t MaxMessageSize(bool isEvent) {
  return isEvent ? Transport::kMaxMessageSize - sizeof(EventNotice::senderID) : kMaxRequestSize;
}

}  // namespace

bool Encode(const Request& request, std::vector<std::uint8_t>& bytes) {
  return Write(request, bytes, MaxMessageSize(std::holds_alternative<EventRequest>(request)));
}

bool Encode(const Notice& notice, std::vector<std::uint8_t>& bytes) {
  return Write(notice, bytes, Transport::kMaxMessageSize);
}

std::optional<Request> DecodeRequest(ByteView bytes) {
  // The first byte selects the limit before anything is parsed, hence the check for empty data. A
  // SetPlayer of 5000 bytes is rejected here, since only events may exceed kMaxRequestSize.
  if (bytes.empty() || bytes.size() > MaxMessageSize(bytes[0] == Request(EventRequest()).index())) return {};
  return ReadWhole<Request>(bytes);
}

std::optional<Notice> DecodeNotice(ByteView bytes) {
  return ReadWhole<Notice>(bytes);
}

bool MergeProperties(Properties& properties, const Properties& changes) {
  Properties merged = properties;
  for (const auto& [key, value] : changes) merged[key] = value;
  // Removes before measuring, so that one set of changes can delete old properties to make room
  // for new ones.
  merged.EraseIf([](const auto& property) { return property.second.index() == 0; });
  std::vector<std::uint8_t> bytes;
  if (!Write(merged, bytes, kMaxRequestSize)) return false;
  properties = std::move(merged);
  return true;
}

}  // namespace rt::net
