/*
 * Listens on a loopback port that the system picks, and puts it into url for the test. A thread
 * accepts one caller, hands the socket to the speaker and closes it afterwards.
 */
#pragma once

#include <fmt/format.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <thread>

namespace kit {

// Gives one answer on 127.0.0.1. With none, it takes the call and is silent.
class WebServer {
 public:
  using Speaker = std::function<void(int caller)>;

  // The answer is sent as it stands, so it must hold its own status line and headers. An empty one
  // starts no thread: callers connect to the backlog and hear nothing.
  explicit WebServer(const std::string& answer)
      : WebServer(
            "http", answer.empty() ? Speaker() : [answer](int caller) {
              char request[2048];
              if (recv(caller, request, sizeof request, 0) > 0)
                send(caller, answer.data(), answer.size(), MSG_NOSIGNAL);
            }) {}

  // For a test that speaks on the caller's socket itself.
  WebServer(std::string_view scheme, Speaker speak) {
    setenv("no_proxy", "127.0.0.1", 1);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* general = reinterpret_cast<sockaddr*>(&address);
    // Port 0 asks for a free one; getsockname then writes the real number into address.
    if (bind(m_socket, general, size) || listen(m_socket, 1) || getsockname(m_socket, general, &size))
      throw std::runtime_error("no port");
    url = fmt::format("{}://127.0.0.1:{}/config", scheme, ntohs(address.sin_port));
    if (!speak) return;
    m_thread = std::thread([this, speak] {
      int caller = accept(m_socket, nullptr, nullptr);
      if (caller < 0) return;
      speak(caller);
      close(caller);
    });
  }
  ~WebServer() {
    // Wakes an accept that is still waiting, without which join would hang when nobody called.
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
