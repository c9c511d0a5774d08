#pragma once

#include <fmt/core.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

namespace kit {

// Gives one answer on 127.0.0.1. With none, it takes the call and is silent.
class WebServer {
 public:
  explicit WebServer(std::string answer) {
    setenv("no_proxy", "127.0.0.1", 1);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* general = reinterpret_cast<sockaddr*>(&address);
    if (bind(m_socket, general, size) || listen(m_socket, 1) || getsockname(m_socket, general, &size))
      throw std::runtime_error("no port");
    url = fmt::format("http://127.0.0.1:{}/config", ntohs(address.sin_port));
    if (answer.empty()) return;
    m_thread = std::thread([this, answer] {
      int caller = accept(m_socket, nullptr, nullptr);
      char request[2048];
      if (recv(caller, request, sizeof request, 0) > 0) send(caller, answer.data(), answer.size(), MSG_NOSIGNAL);
      close(caller);
    });
  }
  ~WebServer() {
    shutdown(m_socket, SHUT_RDWR);
    if (m_thread.joinable()) m_thread.join();
    close(m_socket);
  }

  std::string url;

 private:
  int m_socket = socket(AF_INET, SOCK_STREAM, 0);
  std::thread m_thread;
};

}  // namespace kit
