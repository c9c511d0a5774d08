#include "kit/kit.h"

#include <filesystem>

#include "foundation/log.h"
#include "runtime/core/files.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace kit {

CapturedLog::CapturedLog() {
  rt::LogSink::SetQuiet(true);
  m_listener = rt::LogSink::Listen([this](rt::Severity severity, std::string_view text, std::string_view) {
    std::lock_guard guard(m_lock);
    m_lines.emplace_back(severity, text);
  });
}

CapturedLog::~CapturedLog() {
  rt::LogSink::Unlisten(m_listener);
  rt::LogSink::SetQuiet(false);
}

std::vector<std::string> CapturedLog::lines() const {
  std::lock_guard guard(m_lock);
  std::vector<std::string> result;
  for (auto& [severity, text] : m_lines) result.push_back(text);
  return result;
}

std::vector<std::string> CapturedLog::errors() const {
  std::lock_guard guard(m_lock);
  std::vector<std::string> result;
  for (auto& [severity, text] : m_lines)
    if (severity == rt::Severity::Error) result.push_back(text);
  return result;
}

bool CapturedLog::Has(std::string_view part) const {
  for (const std::string& line : lines())
    if (line.find(part) != std::string::npos) return true;
  return false;
}

void CapturedLog::Clear() {
  std::lock_guard guard(m_lock);
  m_lines.clear();
}

TemporaryFolder::TemporaryFolder() : m_path(testing::TempDir() + "thornquill-XXXXXX") {
  if (!mkdtemp(m_path.data())) throw std::runtime_error("there is no room for " + m_path);
}

TemporaryFolder::~TemporaryFolder() {
  std::filesystem::remove_all(m_path);
}

PeerTest::PeerTest() {
  rt::SetDataFolder(folder.path());
  rt::SeedRandom(1);
  vald::LOG::SetCurrentFrame(0);
  log.Clear();  // the line that the log begins with
}

void PeerTest::AddFile(std::string file, std::string bytes) {
  rt::Resources::AddFile(std::move(file), std::move(bytes));
}

void PeerTest::Step(int frames, float seconds) {
  while (frames-- > 0) rt::World::current().Frame(seconds);
}

}  // namespace kit

int main(int argc, char** argv) {
  setenv("LC_ALL", "C", 1);  // the tests read English texts, whatever their developer speaks
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
