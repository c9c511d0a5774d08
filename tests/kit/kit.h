#pragma once

#include <gtest/gtest.h>

#include <mutex>

#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"

namespace kit {

// Log lines of the test, in place of the screen.
class CapturedLog {
 public:
  CapturedLog();
  ~CapturedLog();
  std::vector<std::string> lines() const;   // all severities
  std::vector<std::string> errors() const;  // errors only
  bool Has(std::string_view part) const;    // some line contains it
  void Clear();

 private:
  mutable std::mutex m_lock;
  std::vector<std::pair<rt::Severity, std::string>> m_lines;
  int m_listener;
};

// An empty folder that goes with this object.
class TemporaryFolder {
 public:
  TemporaryFolder();
  ~TemporaryFolder();
  const std::string& path() const { return m_path; }

 private:
  std::string m_path;
};

// A test of one game: a fresh peer that is running, a clock stepped by hand, chance that repeats, and a data folder of
// its own.
class PeerTest : public testing::Test {
 protected:
  PeerTest();

  // Content that only this test knows, in front of the folder's: AddFile("Things/box.object.json", R"({...})").
  static void AddFile(std::string file, std::string bytes);
  static void Step(int frames = 1, float seconds = 0.02f);  // whole frames of the running peer

  CapturedLog log;
  TemporaryFolder folder;
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
};

}  // namespace kit
