#include "engine/web/downloader.h"

#include <openssl/pem.h>
#include <openssl/ssl.h>

#include <csignal>
#include <thread>

#include "kit/kit.h"
#include "kit/web_server.h"

namespace {

using namespace std::chrono_literals;
using kit::WebServer;
using vald::engine::Downloader;

// A new key, and a certificate for one host that is signed with that very key.
class Identity {
 public:
  explicit Identity(const std::string& host) {
    X509* certificate = m_certificate.get();
    std::shared_ptr<X509_NAME> name(X509_NAME_new(), &X509_NAME_free);
    X509_NAME_add_entry_by_txt(name.get(), "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>(host.c_str()), -1,
                               -1, 0);
    X509_set_subject_name(certificate, name.get());
    X509_set_issuer_name(certificate, name.get());
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, m_key.get());
    X509_sign(certificate, m_key.get(), EVP_sha256());
    SSL_CTX_use_certificate(m_context.get(), certificate);
    SSL_CTX_use_PrivateKey(m_context.get(), m_key.get());
  }

  std::string certificate() const {
    std::shared_ptr<BIO> memory(BIO_new(BIO_s_mem()), &BIO_free);
    PEM_write_bio_X509(memory.get(), m_certificate.get());
    char* text = nullptr;
    const long size = BIO_get_mem_data(memory.get(), &text);
    return {text, std::size_t(size)};
  }

  WebServer Serve(const std::string& answer) const {
    std::signal(SIGPIPE, SIG_IGN);  // it may write to a caller that has hung up
    return WebServer("https", [this, answer](int caller) {
      std::shared_ptr<SSL> line(SSL_new(m_context.get()), &SSL_free);
      SSL_set_fd(line.get(), caller);
      char request[2048];
      if (SSL_accept(line.get()) == 1 && SSL_read(line.get(), request, sizeof request) > 0)
        SSL_write(line.get(), answer.data(), int(answer.size()));
    });
  }

 private:
  std::shared_ptr<EVP_PKEY> m_key{EVP_EC_gen("P-256"), &EVP_PKEY_free};
  std::shared_ptr<X509> m_certificate{X509_new(), &X509_free};
  std::shared_ptr<SSL_CTX> m_context{SSL_CTX_new(TLS_server_method()), &SSL_CTX_free};
};

struct DownloaderTest : kit::PeerTest {
  static std::string Outcome(const Downloader& download) {
    for (int i = 0; i < 10000 && !download.done(); ++i) std::this_thread::sleep_for(1ms);
    return !download.done() ? "waits" : (download.error() ? "error" : "text ") + download.text();
  }
};

TEST_F(DownloaderTest, OnlyCompleteSuccessfulResponsesAreReturned) {
  WebServer elsewhere("HTTP/1.1 200 OK\r\n\r\nmoved");
  const std::pair<std::string, std::string> cases[] = {
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n\xEF\xBB\xBF{}", "text {}"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n", "text "},
      {"HTTP/1.1 404 Not Found\r\n\r\nnothing", "error"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf", "error"},
      {"HTTP/1.1 200 OK\r\n\r\n" + std::string(101, 'x'), "error"},
      {"HTTP/1.1 302 Found\r\nLocation: " + elsewhere.url + "\r\n\r\n", "text moved"},
      {"HTTP/1.1 302 Found\r\nLocation: file:///proc/self/comm\r\n\r\n", "error"},
  };
  for (auto& [answer, outcome] : cases) {
    WebServer server(answer);
    EXPECT_EQ(Outcome(Downloader(server.url, {.bytes = 100})), outcome) << answer;
  }
}

TEST_F(DownloaderTest, HttpsRejectsUntrustedHostAndRedirectToHttp) {
  const Identity ours("127.0.0.1"), forged("127.0.0.1"), neighbour("127.0.0.2");
  const std::string good = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n{}";
  auto fetch = [&](const Identity& shown, std::string trusted) {
    WebServer server = shown.Serve(good);
    return Outcome(Downloader(server.url, {.authority = trusted}));
  };
  EXPECT_EQ(fetch(ours, ours.certificate()), "text {}");
  EXPECT_EQ(fetch(ours, ""), "error");
  EXPECT_EQ(fetch(forged, ours.certificate()), "error");
  EXPECT_EQ(fetch(neighbour, neighbour.certificate()), "error");

  for (std::string scheme : {"https", "HTTPS"})
    for (bool secure : {true, false}) {
      WebServer last = secure ? ours.Serve(good) : WebServer(good);
      WebServer first = ours.Serve("HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + last.url + "\r\n\r\n");
      EXPECT_EQ(Outcome(Downloader(scheme + first.url.substr(5), {.authority = ours.certificate()})),
                secure ? "text {}" : "error")
          << scheme;
    }
}

TEST_F(DownloaderTest, PostSendsWholeText) {
  std::string heard;
  {
    WebServer server("http", [&](int caller) {
      for (char letter = 0; letter != '}' && recv(caller, &letter, 1, 0) > 0;) heard += letter;
      const std::string_view answer = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok";
      send(caller, answer.data(), answer.size(), MSG_NOSIGNAL);
    });
    EXPECT_EQ(Outcome(Downloader(server.url, {}, R"({"geese":3})")), "text ok");
  }
  EXPECT_TRUE(heard.starts_with("POST ") && heard.ends_with("\r\n\r\n{\"geese\":3}")) << heard;
}

TEST_F(DownloaderTest, UnreachableOrSilentServerCausesError) {
  std::string closed = WebServer("").url;
  EXPECT_EQ(Outcome(Downloader(closed)), "error");
  EXPECT_EQ(Outcome(Downloader("file:///proc/self/comm")), "error");
  EXPECT_EQ(Outcome(Downloader("http://no address")), "error");
  EXPECT_TRUE(log.Has("downloading 'http://no address'"));

  WebServer silent("");
  EXPECT_EQ(Outcome(Downloader(silent.url, {.time = 50ms})), "error");
  Downloader brokenOff(silent.url);
  EXPECT_FALSE(brokenOff.done() || brokenOff.error());
  auto before = std::chrono::steady_clock::now();
  brokenOff.Dispose();
  brokenOff.Dispose();
  EXPECT_LT(std::chrono::steady_clock::now() - before, 10s);
  EXPECT_TRUE(brokenOff.done());
}

}  // namespace
