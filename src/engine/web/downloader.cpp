/*
 * Runs one HTTP transfer on a thread of its own and lets the owner poll for the outcome. The
 * Downloader constructor builds a WebRequest, which sets up the libcurl handles and then starts
 * the thread; Run drives the transfer while Receive collects the reply in `body`. The two sides
 * meet in the atomics `result` and `sent`: `result` is written last, and text() reads `body` only
 * after it has changed. A Downloader without a request, after a failed start or Dispose, counts as
 * done with an error.
 */
#include "engine/web/downloader.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include <atomic>
#include <thread>

#include "foundation/log.h"
#include "runtime/core/text.h"

namespace vald::engine {

// Loaded with the first download: with the libraries that it needs it takes four megabytes, and most sessions download
// nothing.
struct CurlLibrary {
  // Must stay the first member: the initializers below run in declaration order and look their
  // functions up in it. If the library is missing, the first lookup throws.
  void* library = dlopen("libcurl.so.4", RTLD_NOW);

#define CURL_FUNCTION(name) decltype(&curl_##name) name = Find<decltype(&curl_##name)>("curl_" #name);
  CURL_FUNCTION(global_init)
  CURL_FUNCTION(url)
  CURL_FUNCTION(url_set)
  CURL_FUNCTION(url_strerror)
  CURL_FUNCTION(url_cleanup)
  CURL_FUNCTION(easy_init)
  CURL_FUNCTION(easy_setopt)
  CURL_FUNCTION(easy_strerror)
  CURL_FUNCTION(easy_getinfo)
  CURL_FUNCTION(easy_cleanup)
  CURL_FUNCTION(strnequal)
  CURL_FUNCTION(slist_append)
  CURL_FUNCTION(slist_free_all)
  CURL_FUNCTION(multi_init)
  CURL_FUNCTION(multi_wakeup)
  CURL_FUNCTION(multi_add_handle)
  CURL_FUNCTION(multi_perform)
  CURL_FUNCTION(multi_poll)
  CURL_FUNCTION(multi_info_read)
  CURL_FUNCTION(multi_remove_handle)
  CURL_FUNCTION(multi_cleanup)
#undef CURL_FUNCTION

 private:
  template <class Function>
  Function Find(const char* name) const {
    void* found = library ? dlsym(library, name) : nullptr;
    if (!found) throw std::runtime_error("there is no way to download");
    return reinterpret_cast<Function>(found);
  }
};

// If loading throws, the static stays uninitialized, so the next download tries again.
static const CurlLibrary& Curl() {
  static const CurlLibrary s_library;
  return s_library;
}

// Until `result` has changed, only the thread may use the members, except `sent`.
struct WebRequest {
  enum class Result { InProgress, Success, Failed };

  WebRequest(const std::string& url, const Downloader::Limits& limits, std::string json);
  void Run(const std::stop_token& stop);
  static std::size_t Receive(char* bytes, std::size_t, std::size_t count, WebRequest* request);

  template <auto Release>
  struct CurlDeleter {
    void operator()(auto* owned) const { (Curl().*Release)(owned); }
  };
  template <class T, auto Release>
  using CurlPtr = std::unique_ptr<T, CurlDeleter<Release>>;
  // CURLOPT_POSTFIELDS keeps only a pointer to this text, so it must not change while the transfer
  // exists.
  std::string postData;
  std::atomic<float> sent = 0;  // any thread may read it
  // Members are destroyed in reverse order, so the transfer is freed before the address and
  // headers it refers to.
  CurlPtr<curl_slist, &CurlLibrary::slist_free_all> headers;
  CurlPtr<CURLU, &CurlLibrary::url_cleanup> address;
  CurlPtr<CURL, &CurlLibrary::easy_cleanup> transfer;
  CurlPtr<CURLM, &CurlLibrary::multi_cleanup>
      multiHandle;  // the "multi" interface, since a single transfer can't be woken up
  std::size_t maxBytes;
  std::string body;
  std::atomic<Result> result = Result::InProgress;
  std::jthread thread;  // the last member, so that the thread has ended before the other members are destroyed
};

WebRequest::WebRequest(const std::string& url, const Downloader::Limits& limits, std::string json)
    : postData(std::move(json)), maxBytes(limits.bytes) {
  static const bool ready = Curl().global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
  address.reset(Curl().url());
  transfer.reset(Curl().easy_init());
  multiHandle.reset(Curl().multi_init());
  if (!ready || !address || !transfer || !multiHandle) throw std::runtime_error("there is no way to download");
  if (CURLUcode fault = Curl().url_set(address.get(), CURLUPART_URL, url.c_str(), 0))
    throw std::runtime_error(Curl().url_strerror(fault));

  auto set = [&](CURLoption option, auto value) {
    if (CURLcode fault = Curl().easy_setopt(transfer.get(), option, value))
      throw std::runtime_error(Curl().easy_strerror(fault));
  };
  set(CURLOPT_CURLU, address.get());
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_FOLLOWLOCATION, 1L);
  set(CURLOPT_MAXREDIRS, 8L);
  // An https address must not be redirected down to plain http; the comparison ignores case, so
  // "HTTPS:" counts too.
  if (Curl().strnequal(url.c_str(), "https:", 6)) set(CURLOPT_REDIR_PROTOCOLS_STR, "https");
  set(CURLOPT_SSL_VERIFYPEER, 1L);
  set(CURLOPT_SSL_VERIFYHOST, 2L);
  if (std::string text = limits.authority; !text.empty()) {
    curl_blob authority{text.data(), text.size(), CURL_BLOB_COPY};
    set(CURLOPT_CAINFO_BLOB, &authority);
    set(CURLOPT_CAPATH, static_cast<char*>(nullptr));
  }
  if (!postData.empty()) {
    headers.reset(Curl().slist_append(nullptr, "Content-Type: application/json"));
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_POSTFIELDS, postData.c_str());
    set(CURLOPT_FOLLOWLOCATION, 0L);  // posts to this address only, without following redirects
  }
  set(CURLOPT_FAILONERROR, 1L);
  set(CURLOPT_TIMEOUT_MS, long(limits.time.count()));
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_QUICK_EXIT, 1L);  // cancelling doesn't wait for a name server
  set(CURLOPT_WRITEFUNCTION, &Receive);
  set(CURLOPT_WRITEDATA, this);
  // Started last, because Run uses the handles and options set above.
  thread = std::jthread([this](std::stop_token stop) { Run(stop); });
}

void WebRequest::Run(const std::stop_token& stop) {
  CURLM* multi = multiHandle.get();
  // Interrupts the poll below at once when a stop is requested; otherwise cancelling could take up
  // to the full second.
  std::stop_callback wake(stop, [multi] { Curl().multi_wakeup(multi); });
  Curl().multi_add_handle(multi, transfer.get());
  int running = 0, waiting = 0;
  while (!stop.stop_requested() && Curl().multi_perform(multi, &running) == CURLM_OK && running) {
    Curl().multi_poll(multi, nullptr, 0, 1000, nullptr);
    // easy_getinfo returns 0 on success, hence the negation. With 512 of 2048 bytes sent, the
    // share becomes 0.25.
    if (curl_off_t bytes = 0; !postData.empty() && !Curl().easy_getinfo(transfer.get(), CURLINFO_SIZE_UPLOAD_T, &bytes))
      sent = float(bytes) / float(postData.size());
  }
  // A transfer stopped early has left no message, so cancelling it ends as Failed.
  const CURLMsg* end = Curl().multi_info_read(multi, &waiting);
  bool succeeded = end && end->data.result == CURLE_OK;
  Curl().multi_remove_handle(multi, transfer.get());
  // Stored last: this hands `body` over to the reading thread.
  result = succeeded ? Result::Success : Result::Failed;
}

std::size_t WebRequest::Receive(char* bytes, std::size_t, std::size_t count, WebRequest* request) {
  // Returning fewer bytes than were offered makes libcurl fail the transfer. The subtraction can't
  // wrap, as `body` never exceeds the limit: with a limit of 10 and 8 received, 3 more are
  // refused.
  if (count > request->maxBytes - request->body.size()) return 0;
  request->body.append(bytes, count);
  return count;
}

Downloader::Downloader(const std::string& url) : Downloader(url, Limits()) {}

Downloader::Downloader(const std::string& url, const Limits& limits, std::string json) {
  try {
    m_webRequest = std::make_unique<WebRequest>(url, limits, std::move(json));
  } catch (const std::exception&) {
    LOG::Exception("downloading '" + url + "'");
  }
}

Downloader::~Downloader() = default;

bool Downloader::done() const {
  return !m_webRequest || m_webRequest->result != WebRequest::Result::InProgress;
}

float Downloader::sent() const {
  // A success reports 1 even if the last sample was lower; a failure keeps the last share.
  return !m_webRequest ? 0 : done() && !error() ? 1 : m_webRequest->sent.load();
}

bool Downloader::error() const {
  return !m_webRequest || HasError(m_webRequest.get());
}

bool Downloader::HasError(const WebRequest* w) {
  return w && w->result == WebRequest::Result::Failed;
}

std::string Downloader::text() const {
  return done() && !error() ? std::string(rt::WithoutByteOrderMark(m_webRequest->body)) : "";
}

void Downloader::Dispose() {
  // The jthread's destructor requests a stop and joins, so this returns only when Run has ended.
  m_webRequest.reset();
}

}  // namespace vald::engine
