/*
 * Passes whole-file reads and writes on to an installed storage provider and turns its failures
 * into return values. Init must come before any access that reaches the provider, and Deinit ends
 * this. The public overloads for text and bytes share the templates Read, Write, ReadAsync and
 * WriteAsync; the first two catch and log exceptions, the asynchronous ones let them through.
 * DefaultProvider, the choice of the plain Init, maps the calls to the ordinary file system.
 */
#include "foundation/file_utils.h"

#include <filesystem>

#include "foundation/log.h"
#include "runtime/core/files.h"
#include "runtime/core/peer.h"
#include "runtime/core/text.h"
#include "runtime/scene/resources.h"

namespace vald::engine {

namespace {

rt::PerPeer<std::unique_ptr<FileUtils::IProvider>> s_provider;

FileUtils::IProvider& provider() {
  // Inside Read and Write this exception is caught and logged, so there a missing Init shows up as
  // a failed operation; elsewhere it reaches the caller.
  if (!*s_provider) throw std::logic_error("FileUtils is not initialized");
  return **s_provider;
}

template <class T>
bool Read(const std::string& fileName, T& data) {
  try {
    // Exists comes first, so that an absent file is told apart from a failed read and isn't
    // logged.
    if (FileUtils::Exists(fileName) && provider().ReadFile(fileName, data)) return true;
  } catch (const std::exception& error) {
    LOG::ErrorF("unable to read file '{0}'. error: {1}", fileName, error.what());
  }
  // Also drops what a failed read may have left in `data`.
  data.clear();
  return false;
}

template <class T>
bool Write(const std::string& fileName, T data) {
  try {
    return !fileName.empty() && provider().WriteFile(fileName, data);
  } catch (const std::exception& error) {
    LOG::ErrorF("unable to write file '{0}'. error: {1}", fileName, error.what());
    return false;
  }
}

template <class T>
void ReadAsync(const std::string& fileName, FileUtils::FileOpCallback<T> handler) {
  if (!handler) return;
  // Here the handler runs before this call returns.
  if (fileName.empty()) handler(false, {});
  else provider().ReadFileAsync(fileName, std::move(handler));
}

// `data` is a view: a provider that writes later needs its own copy.
template <class T>
void WriteAsync(const std::string& fileName, T data, FileUtils::WriteFileHandler handler) {
  if (!handler) return;
  if (fileName.empty()) handler(false);
  else provider().WriteFileAsync(fileName, data, std::move(handler));
}

}  // namespace

void FileUtils::Init() {
  Init(std::make_unique<DefaultProvider>());
}

void FileUtils::Init(std::unique_ptr<IProvider> chosen) {
  *s_provider = std::move(chosen);
  // The provider is stored first, since provider() looks it up there.
  provider().Init(MOUNT_NAME);
}

void FileUtils::Deinit() {
  // Moving it out first empties the slot, so a second Deinit does nothing.
  if (auto last = std::move(*s_provider)) last->Deinit();
}

std::string FileUtils::persistentDataFolder() {
  return rt::dataFolder() + '/';
}

std::string FileUtils::documentFolder() {
  return rt::Resources::root() + '/';
}

std::string FileUtils::MakeDataFolderPath(std::string_view path) {
  return std::filesystem::path(persistentDataFolder()) / path;
}

bool FileUtils::Exists(const std::string& filePath) {
  return !filePath.empty() && provider().Exists(filePath);
}

bool FileUtils::ReadFile(const std::string& fileName, std::string& text) {
  return Read(fileName, text);
}

bool FileUtils::ReadFile(const std::string& fileName, Bytes& bytes) {
  return Read(fileName, bytes);
}

std::string FileUtils::ReadTextFile(const std::string& fileName) {
  std::string text;
  Read(fileName, text);
  return text;
}

bool FileUtils::WriteFile(const std::string& fileName, std::string_view text) {
  return Write(fileName, text);
}

bool FileUtils::WriteFile(const std::string& fileName, ByteView bytes) {
  return Write(fileName, bytes);
}

void FileUtils::ReadFileAsync(const std::string& fileName, FileOpCallback<std::string> handler) {
  ReadAsync(fileName, std::move(handler));
}

void FileUtils::ReadFileAsync(const std::string& fileName, FileOpCallback<Bytes> handler) {
  ReadAsync(fileName, std::move(handler));
}

void FileUtils::WriteFileAsync(const std::string& fileName, std::string_view text, WriteFileHandler handler) {
  WriteAsync(fileName, text, std::move(handler));
}

void FileUtils::WriteFileAsync(const std::string& fileName, ByteView bytes, WriteFileHandler handler) {
  WriteAsync(fileName, bytes, std::move(handler));
}

bool FileUtils::DefaultProvider::Exists(const std::string& filePath) {
  try {
    // A folder or an absent path gives false; other failures, such as a denied permission, throw.
    return std::filesystem::is_regular_file(filePath);
  } catch (const std::exception& error) {
    LOG::ErrorF("unable to check is '{0}' file exist. error:{1}", filePath, error.what());
    return false;
  }
}

bool FileUtils::DefaultProvider::ReadFile(const std::string& fileName, std::string& text) {
  text = rt::DecodeText(rt::ReadFile(fileName));
  // A failure can only leave as an exception, which Read catches.
  return true;
}

bool FileUtils::DefaultProvider::ReadFile(const std::string& fileName, Bytes& bytes) {
  std::string read = rt::ReadFile(fileName);
  // Taken over byte for byte, without the decoding that texts get.
  bytes.assign(read.begin(), read.end());
  return true;
}

bool FileUtils::DefaultProvider::WriteFile(const std::string& fileName, std::string_view text) {
  rt::WriteFile(fileName, text);
  return true;
}

bool FileUtils::DefaultProvider::WriteFile(const std::string& fileName, ByteView bytes) {
  rt::WriteFile(fileName, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  return true;
}

void NativeFileBrowser::Open(std::string_view path) {
  if (!path.empty()) LOG::Log("NativeFiileBrowser is not implemented for this platform");
}

}  // namespace vald::engine
