#pragma once

#include <string>
#include <string_view>

// Reads and writes whole files. An error throws std::runtime_error with the system's reason.
namespace rt {

bool IsFile(const std::string& path);  // false for a folder
std::string ReadFile(const std::string& path);

// Creates or replaces a file in an existing folder, atomically. The new bytes are written to a second file and flushed,
// which is then renamed: if the program is killed or the write fails, the file has all of its old content or all of the
// new. Two programs that write into the same folder take turns. If the path is a link, all this happens to the file
// that it points to.
enum class Previous {
  Keep,  // the old content remains as PreviousFilePath(path)
  Drop,
};
void WriteFile(const std::string& path, std::string_view bytes, Previous previous = Previous::Drop);
std::string PreviousFilePath(const std::string& path);
// Gives the file a second name, which it keeps when WriteFile replaces it under the first one. Makes a copy on disks
// without hard links. Replaces any other file of that name.
void BackUpFile(const std::string& path, const std::string& secondName);

// A lock file that one owner at a time can hold, among all programs. The lock is released with its owner, also when the
// program is killed.
class FileLock {
 public:
  explicit FileLock(const std::string& path);  // makes the file; never waits or throws
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;
  bool isHeldByAnother() const { return m_heldByAnother; }

 private:
  int m_file;
  bool m_heldByAnother;
};

// The folder for the running peer's saves, settings and other lasting data, without "/" at its end. Created at the
// first call. By default it is `application` in the user's data folder.
void SetApplicationName(std::string application);
void SetDataFolder(std::string folder);
const std::string& dataFolder();

// True for a path without "..", "\", drive, leading "/" or control character: it stays inside the folder that it is
// joined to.
bool IsSafePath(std::string_view path);
std::string_view BaseName(std::string_view path);  // behind the last "/"

}  // namespace rt
