#pragma once

#include <string>
#include <string_view>

// Whole files. What fails throws std::runtime_error with the system's reason.
namespace rt {

bool IsFile(const std::string& path);  // a folder is none
std::string ReadFile(const std::string& path);

// Creates or replaces a file in a folder that exists. The new bytes are written beside it and flushed, and only then
// take its name: whenever the program is killed or the write fails, the name leads to all of the old content or all of
// the new. Two programs that write into one folder take turns.
enum class Previous {
  Keep,  // the old content stays, under PreviousFile(path)
  Drop,
};
void WriteFile(const std::string& path, std::string_view bytes, Previous previous = Previous::Drop);
std::string PreviousFile(const std::string& path);

// Held by one owner at a time, among all programs; it ends with its owner, also with one that is killed.
class FileLock {
 public:
  explicit FileLock(const std::string& path);  // makes the file; never waits or throws
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;
  bool heldByAnother() const { return m_heldByAnother; }

 private:
  int m_file;
  bool m_heldByAnother;
};

// The folder for what the running peer keeps from one start to the next, made at the first call; no "/" at its end.
// By default the user's data folder and `application` below it.
void SetApplicationName(std::string application);
void SetDataFolder(std::string folder);
const std::string& dataFolder();

// No "..", "\", drive, leading "/" or control character: stays below the root that it is joined to.
bool IsSafePath(std::string_view path);
std::string_view LastName(std::string_view path);  // behind the last "/"

}  // namespace rt
