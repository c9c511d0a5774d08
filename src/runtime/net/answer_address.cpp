#include "runtime/net/answer_address.h"

#include <netinet/in.h>

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <unordered_map>

namespace rt::net {

namespace {

constexpr std::size_t kMaxAskedAddresses = 10'000;  // strangers can forge as many senders as they like

// This machine's address and network card at which each client's first datagram has arrived. Later ones change nothing:
// a stranger can forge them.
thread_local std::unordered_map<std::uint64_t, in_pktinfo> t_askedAddresses;

std::uint64_t KeyOf(const sockaddr_in& client) {
  return std::uint64_t(client.sin_addr.s_addr) << 16 | client.sin_port;
}

}  // namespace

void AnswerFromAskedAddress(ENetSocket socket) {
  const int on = 1;
  setsockopt(socket, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);  // datagrams arrive with their in_pktinfo
}

}  // namespace rt::net

// ENet sends and receives with the two functions below, and can't choose the address that a datagram is sent from. The
// linker prefers these versions to the library's.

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
  if (message.msg_flags & MSG_TRUNC) return -1;
  if (from) *from = {sender.sin_addr.s_addr, ntohs(sender.sin_port)};
  if (const cmsghdr* header = CMSG_FIRSTHDR(&message)) {
    if (t_askedAddresses.size() >= kMaxAskedAddresses) t_askedAddresses.clear();
    in_pktinfo asked;
    std::memcpy(&asked, CMSG_DATA(header), sizeof asked);
    t_askedAddresses.try_emplace(KeyOf(sender), asked);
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
  const auto asked = t_askedAddresses.find(KeyOf(receiver));
  if (asked != t_askedAddresses.end()) {
    message.msg_control = info;
    message.msg_controllen = sizeof info;
    cmsghdr& header = *CMSG_FIRSTHDR(&message);
    header = {.cmsg_len = CMSG_LEN(sizeof(in_pktinfo)), .cmsg_level = IPPROTO_IP, .cmsg_type = IP_PKTINFO};
    std::memcpy(CMSG_DATA(&header), &asked->second, sizeof(in_pktinfo));
  }
  ssize_t size = sendmsg(socket, &message, MSG_NOSIGNAL);
  if (size < 0 && errno != EWOULDBLOCK && message.msg_control) {  // the address is gone
    t_askedAddresses.erase(asked);
    message.msg_control = nullptr;
    message.msg_controllen = 0;
    size = sendmsg(socket, &message, MSG_NOSIGNAL);
  }
  if (size < 0) return errno == EWOULDBLOCK ? 0 : -1;
  return int(size);
}
