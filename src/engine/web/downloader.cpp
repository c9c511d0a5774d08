#include "engine/web/downloader.h"

#include <curl/curl.h>

#include <atomic>
#include <thread>

#include "foundation/log.h"
#include "runtime/core/text.h"

namespace vald::engine {

// Until `result` has changed, all of it belongs to the thread.
struct WebRequest {
  enum class Result { InProgress, Success, Failed };

  WebRequest(const std::string& url, const Downloader::Limits& limits, std::string json);
  void Run(const std::stop_token& stop);
  static std::size_t Receive(char* bytes, std::size_t, std::size_t count, WebRequest* request);

  template <class T, auto Release>
  using Owned = std::unique_ptr<T, std::integral_constant<decltype(Release), Release>>;
  std::string posted;
  std::atomic<float> sent = 0;  // anybody may read it
  Owned<curl_slist, &curl_slist_free_all> headers;
  Owned<CURLU, &curl_url_cleanup> address;
  Owned<CURL, &curl_easy_cleanup> transfer;
  Owned<CURLM, &curl_multi_cleanup> driver;  // unlike a transfer alone, it can be woken
  std::size_t mostBytes;
  std::string body;
  std::atomic<Result> result = Result::InProgress;
  std::jthread thread;  // last: it has ended before the rest goes
};

WebRequest::WebRequest(const std::string& url, const Downloader::Limits& limits, std::string json)
    : posted(std::move(json)), mostBytes(limits.bytes) {
  static const bool ready = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
  address.reset(curl_url());
  transfer.reset(curl_easy_init());
  driver.reset(curl_multi_init());
  if (!ready || !address || !transfer || !driver) throw std::runtime_error("there is no way to download");
  if (CURLUcode fault = curl_url_set(address.get(), CURLUPART_URL, url.c_str(), 0))
    throw std::runtime_error(curl_url_strerror(fault));

  auto set = [&](CURLoption option, auto value) {
    if (CURLcode fault = curl_easy_setopt(transfer.get(), option, value))
      throw std::runtime_error(curl_easy_strerror(fault));
  };
  set(CURLOPT_CURLU, address.get());
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_FOLLOWLOCATION, 1L);
  set(CURLOPT_MAXREDIRS, 8L);
  if (curl_strnequal(url.c_str(), "https:", 6)) set(CURLOPT_REDIR_PROTOCOLS_STR, "https");
  set(CURLOPT_SSL_VERIFYPEER, 1L);
  set(CURLOPT_SSL_VERIFYHOST, 2L);
  if (std::string text = limits.authority; !text.empty()) {
    curl_blob authority{text.data(), text.size(), CURL_BLOB_COPY};
    set(CURLOPT_CAINFO_BLOB, &authority);
    set(CURLOPT_CAPATH, static_cast<char*>(nullptr));
  }
  if (!posted.empty()) {
    headers.reset(curl_slist_append(nullptr, "Content-Type: application/json"));
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_POSTFIELDS, posted.c_str());
    set(CURLOPT_FOLLOWLOCATION, 0L);  // it goes to this address, and to no other
  }
  set(CURLOPT_FAILONERROR, 1L);
  set(CURLOPT_TIMEOUT_MS, long(limits.time.count()));
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_QUICK_EXIT, 1L);  // breaking off doesn't wait for a name server
  set(CURLOPT_WRITEFUNCTION, &Receive);
  set(CURLOPT_WRITEDATA, this);
  thread = std::jthread([this](std::stop_token stop) { Run(stop); });
}

void WebRequest::Run(const std::stop_token& stop) {
  CURLM* multi = driver.get();
  std::stop_callback wake(stop, [multi] { curl_multi_wakeup(multi); });
  curl_multi_add_handle(multi, transfer.get());
  int running = 0, waiting = 0;
  while (!stop.stop_requested() && curl_multi_perform(multi, &running) == CURLM_OK && running) {
    curl_multi_poll(multi, nullptr, 0, 1000, nullptr);
    if (curl_off_t bytes = 0; !posted.empty() && !curl_easy_getinfo(transfer.get(), CURLINFO_SIZE_UPLOAD_T, &bytes))
      sent = float(bytes) / float(posted.size());
  }
  const CURLMsg* end = curl_multi_info_read(multi, &waiting);
  bool succeeded = end && end->data.result == CURLE_OK;
  curl_multi_remove_handle(multi, transfer.get());
  result = succeeded ? Result::Success : Result::Failed;
}

std::size_t WebRequest::Receive(char* bytes, std::size_t, std::size_t count, WebRequest* request) {
  if (count > request->mostBytes - request->body.size()) return 0;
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
  m_webRequest.reset();
}

}  // namespace vald::engine
