#include "runtime/net/answer_address.h"

#include <netinet/in.h>

#include <cerrno>
#include <cstring>
#include <map>
#include <mutex>
#include <optional>
#include <tuple>

namespace rt::net {

namespace {

// This machine's address and network card at which a client's latest datagram has arrived.
struct AskedAddress {
  in_pktinfo address;
  enet_uint32 time;  // milliseconds
};
using Client = std::tuple<ENetSocket, in_addr_t, in_port_t>;  // the relay's socket, and the client's address

std::map<Client, AskedAddress> s_askedAddresses;
std::mutex s_mutex;  // for s_askedAddresses: a relay in a game runs on its own thread

void SaveAskedAddress(const Client& client, const in_pktinfo& address) {
  constexpr std::size_t kMaxClients = 10'000;  // strangers can forge as many senders as they like
  const std::lock_guard lock(s_mutex);
  if (s_askedAddresses.size() >= kMaxClients) s_askedAddresses.clear();
  s_askedAddresses[client] = {address, enet_time_get()};
}

// None after a second of silence: the card may have lost its connection, and still have its address.
std::optional<in_pktinfo> FindAskedAddress(const Client& client) {
  const std::lock_guard lock(s_mutex);
  const auto asked = s_askedAddresses.find(client);
  if (asked == s_askedAddresses.end() || enet_time_get() - asked->second.time > 1000) return {};
  return asked->second.address;
}

}  // namespace

void AnswerFromAskedAddress(ENetSocket socket) {
  const int on = 1;
  setsockopt(socket, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);  // datagrams arrive with their in_pktinfo
}

}  // namespace rt::net

// ENet sends and receives with the two functions below, and can't choose the address that a datagram is sent from. The
// linker prefers these versions to the library's. An ENet library that was linked with -Bsymbolic-functions, as on some
// systems, still calls its own: there the system chooses the address, and RelayAnswersFromAddressThatWasAsked fails.

extern "C" int enet_socket_receive(ENetSocket socket, ENetAddress* from, ENetBuffer* buffers, std::size_t count) {
  using namespace rt::net;
  sockaddr_in sender{};
  alignas(cmsghdr) char info[CMSG_SPACE(sizeof(in_pktinfo))];
  msghdr message{.msg_name = &sender,
                 .msg_namelen = sizeof sender,
                 .msg_iov = reinterpret_cast<iovec*>(buffers),
                 .msg_iovlen = count,
                 .msg_control = info,
                 .msg_controllen = sizeof info};
  const ssize_t size = recvmsg(socket, &message, MSG_NOSIGNAL);
  if (size < 0) return errno == EWOULDBLOCK ? 0 : -1;
  if (from) *from = {sender.sin_addr.s_addr, ntohs(sender.sin_port)};
  if (const cmsghdr* header = CMSG_FIRSTHDR(&message)) {
    in_pktinfo asked;
    std::memcpy(&asked, CMSG_DATA(header), sizeof asked);
    SaveAskedAddress({socket, sender.sin_addr.s_addr, sender.sin_port}, asked);
  }
  return int(size);
}

extern "C" int enet_socket_send(ENetSocket socket, const ENetAddress* to, const ENetBuffer* buffers,
                                std::size_t count) {
  using namespace rt::net;
  sockaddr_in receiver{.sin_family = AF_INET, .sin_port = htons(to->port), .sin_addr = {to->host}};
  msghdr message{.msg_name = &receiver,
                 .msg_namelen = sizeof receiver,
                 .msg_iov = reinterpret_cast<iovec*>(const_cast<ENetBuffer*>(buffers)),
                 .msg_iovlen = count};
  alignas(cmsghdr) char info[CMSG_SPACE(sizeof(in_pktinfo))]{};
  if (const auto asked = FindAskedAddress({socket, receiver.sin_addr.s_addr, receiver.sin_port})) {
    message.msg_control = info;
    message.msg_controllen = sizeof info;
    cmsghdr& header = *CMSG_FIRSTHDR(&message);
    header = {.cmsg_len = CMSG_LEN(sizeof(in_pktinfo)), .cmsg_level = IPPROTO_IP, .cmsg_type = IP_PKTINFO};
    std::memcpy(CMSG_DATA(&header), &*asked, sizeof *asked);
  }
  const ssize_t size = sendmsg(socket, &message, MSG_NOSIGNAL);
  if (size < 0) return errno == EWOULDBLOCK ? 0 : -1;
  return int(size);
}
