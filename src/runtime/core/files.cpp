#include "runtime/core/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <system_error>

#include "runtime/core/peer.h"

namespace rt {

namespace fs = std::filesystem;

namespace {

[[noreturn]] void Fail(const std::string& path) {
  throw std::system_error(errno, std::generic_category(), path);
}

class OpenFile {
 public:
  OpenFile(const std::string& path, int flags) : m_descriptor(open(path.c_str(), flags | O_CLOEXEC, 0666)) {
    if (m_descriptor < 0) Fail(path);
  }
  ~OpenFile() { close(m_descriptor); }
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;
  operator int() const { return m_descriptor; }

 private:
  int m_descriptor;
};

// The file that the path leads to through any links, also if it doesn't exist yet.
std::string ResolveLinks(std::string path) {
  constexpr int kMaxLinks = 40;  // a limit, since links can lead in a circle
  std::error_code none;
  for (int links = 0; links < kMaxLinks && fs::is_symlink(path, none); ++links)
    path = fs::path(path).parent_path() / fs::read_symlink(path);
  return path;
}

void WriteAndFlush(const std::string& path, std::string_view bytes) {
  OpenFile file(path, O_WRONLY | O_CREAT | O_TRUNC);
  while (!bytes.empty()) {
    ssize_t written = write(file, bytes.data(), bytes.size());
    if (written >= 0) bytes.remove_prefix(std::size_t(written));
    else if (errno != EINTR) Fail(path);
  }
  if (fsync(file) != 0) Fail(path);
}

struct Folders {
  std::string applicationName = "game";
  std::string data;
};
PerPeer<Folders> s_folders;

fs::path UserDataFolder() {
  if (const char* chosen = std::getenv("XDG_DATA_HOME"); chosen && *chosen == '/') return chosen;
  const char* home = std::getenv("HOME");
  return fs::path(home ? home : ".") / ".local/share";
}

}  // namespace

bool IsFile(const std::string& path) {
  std::error_code none;
  return fs::is_regular_file(path, none);
}

std::string ReadFile(const std::string& path) {
  OpenFile file(path, O_RDONLY);
  std::string bytes;
  char piece[16384];
  while (ssize_t count = read(file, piece, sizeof piece)) {
    if (count > 0) bytes.append(piece, std::size_t(count));
    else if (errno != EINTR) Fail(path);
  }
  return bytes;
}

void WriteFile(const std::string& name, std::string_view bytes, Previous previous) {
  const std::string path = ResolveLinks(name);  // renaming a file over a link would replace the link
  OpenFile folder(fs::absolute(path).parent_path(), O_RDONLY | O_DIRECTORY);
  flock(folder, LOCK_EX);  // released when the folder is closed; on a disk without locks, writes all the same
  std::string temporaryFile = path + ".new";
  try {
    WriteAndFlush(temporaryFile, bytes);
    if (previous == Previous::Keep && IsFile(path)) BackUpFile(path, PreviousFilePath(path));
    fs::rename(temporaryFile, path);
  } catch (...) {
    unlink(temporaryFile.c_str());
    throw;
  }
  fsync(folder);  // makes the new name survive a power cut, too
}

std::string PreviousFilePath(const std::string& path) {
  return ResolveLinks(path) + ".previous";
}

void BackUpFile(const std::string& name, const std::string& secondName) {
  const std::string path = ResolveLinks(name), temporaryFile = secondName + ".new";
  unlink(temporaryFile.c_str());
  if (link(path.c_str(), temporaryFile.c_str()) != 0) WriteAndFlush(temporaryFile, ReadFile(path));
  fs::rename(temporaryFile, secondName);
  unlink(temporaryFile.c_str());  // rename leaves it when both names already belong to the same file
}

FileLock::FileLock(const std::string& path)
    : m_file(open(path.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0666)),
      m_heldByAnother(m_file >= 0 && flock(m_file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {}

FileLock::~FileLock() {
  if (m_file >= 0) close(m_file);
}

void SetApplicationName(std::string applicationName) {
  s_folders->applicationName = std::move(applicationName);
}

void SetDataFolder(std::string folder) {
  s_folders->data = std::move(folder);
}

const std::string& dataFolder() {
  std::string& folder = s_folders->data;
  if (folder.empty()) folder = UserDataFolder() / s_folders->applicationName;
  std::error_code none;  // an error is ignored here: the first write into the folder reports it
  fs::create_directories(folder, none);
  return folder;
}

std::string_view BaseName(std::string_view path) {
  return path.substr(path.rfind('/') + 1);
}

bool IsSafePath(std::string_view path) {
  if (path.empty() || path.front() == '/' || path.find("..") != path.npos) return false;
  return std::ranges::none_of(path, [](unsigned char c) { return c < 32 || c == '\\' || c == ':'; });
}

}  // namespace rt
