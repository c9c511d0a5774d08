#include "app/data_folder.h"

#include <cstdlib>
#include <filesystem>

#include "runtime/core/files.h"
#include "runtime/core/log.h"

namespace rpg {

namespace fs = std::filesystem;

DataFolder::DataFolder(const std::string& chosen, bool isTemporary) {
  if (!chosen.empty()) rt::SetDataFolder(fs::absolute(chosen));
  else if (isTemporary) {
    m_temporary = fs::temp_directory_path() / "thornquill-XXXXXX";
    if (!mkdtemp(m_temporary.data())) throw std::system_error(errno, std::generic_category(), m_temporary);
    rt::SetDataFolder(m_temporary);
  }

  std::string file = rt::dataFolder() + "/log.txt";
  std::error_code none;
  fs::rename(file, rt::PreviousFilePath(file), none);  // keeps the previous log: after a crash, that one matters
  m_log.open(file);
  m_logListener = rt::LogSink::Listen([this](rt::Severity, std::string_view text, std::string_view stack) {
    // The most bytes in the log: an error in every frame mustn't fill the disk, which the saves need.
    constexpr std::streamoff kMaxLogBytes = 16 << 20;
    std::lock_guard guard(m_lock);
    if (m_log.tellp() < kMaxLogBytes) m_log << text << stack << std::endl;
  });
}

DataFolder::~DataFolder() {
  rt::LogSink::Unlisten(m_logListener);
  std::error_code none;
  if (!m_temporary.empty()) fs::remove_all(m_temporary, none);
}

}  // namespace rpg
