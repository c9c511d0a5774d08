#pragma once

#include <fstream>
#include <mutex>
#include <string>

namespace rpg {

// Where this run keeps its saves, and its log as "log.txt".
class DataFolder {
 public:
  // Uses the folder `chosen`. Without one, uses the player's own; or for a trial, an empty folder that is deleted
  // together with this object.
  DataFolder(const std::string& chosen, bool isTemporary);
  ~DataFolder();

 private:
  std::string m_temporary;
  std::mutex m_lock;
  std::ofstream m_log;
  int m_logListener;
};

}  // namespace rpg
