/*
 * Checks how log lines are put together, how exceptions are unrolled and how the copy of the log
 * is kept within limits. The captured log gives separate lines, whereas LOG::GetLog joins them
 * without breaks.
 */
#include "foundation/log.h"

#include <thread>

#include "kit/kit.h"
#include "runtime/core/log_limits.h"

namespace {

using vald::LOG;
using Lines = std::vector<std::string>;
using LogTest = kit::PeerTest;

enum class Mood { Calm, Angry };
RT_ENUM(Mood, Calm, Angry)

TEST_F(LogTest, LogLinesStartWithFrameNumber) {
  LOG::Log("{0} stays");
  LOG::SetCurrentFrame(12);
  // Inserted text is not searched for placeholders again, so "{0}" survives. A value without an
  // enumerator prints as its number.
  LOG::LogF("{1} is {0}, {2}", Mood::Angry, "{0}", Mood(7));
  LOG::Warning("careful");
  LOG::ErrorJoined(1, nullptr, "a");
  LOG::ErrorJoined();
  LOG::Error(static_cast<char*>(nullptr));
  EXPECT_EQ(log.lines(),
            (Lines{"<0> {0} stays", "<12> {0} is Angry, 7", "<12> careful", "<12> 1nulla", "<12> null", "<12> null"}));
  EXPECT_EQ(log.errors(), (Lines{"<12> 1nulla", "<12> null", "<12> null"}));
}

TEST_F(LogTest, NestedExceptionsAreLoggedOutermostFirst) {
  LOG::Exception("alone", nullptr);
  try {
    try {
      throw std::runtime_error("disk full");
    } catch (...) {
      // This has to happen inside the handler, where the current exception can be attached to the
      // new one.
      std::throw_with_nested(std::runtime_error("not written"));
    }
  } catch (...) {
    LOG::Exception("SAVE");
  }
  EXPECT_EQ(log.errors(),
            (Lines{"<0> alone", "<0> SAVE\nEXCEPTION: not written\nSTACK: \nEXCEPTION: disk full\nSTACK: "}));
}

TEST_F(LogTest, GetLogReturnsLinesOfEveryThread) {
  // The copy may already hold lines of earlier tests, so only what follows this size is compared.
  // Joining the thread fixes the order. Its line goes straight to the sink and so has no frame
  // number.
  std::size_t before = LOG::GetLog().size();
  LOG::Log("one");
  std::thread([] { rt::LogSink::Write(rt::Severity::Error, "two", "[stack]"); }).join();
  LOG::Log("three");
  EXPECT_EQ(LOG::GetLog().substr(before), "<0> onetwo[stack]<0> three");
}

TEST_F(LogTest, LoggerAddsItsPrefix) {
  vald::Logger logger("NetServer");
  logger.Log("up");
  logger.ErrorWMN("gone", "OnLeftRoom");
  logger.LogWMN("here");
  EXPECT_EQ(log.lines(),
            (Lines{"<0> NetServer: up", "<0> NetServer[OnLeftRoom]:gone", "<0> NetServer[TestBody]:here"}));
}

}  // namespace

TEST(LogCopy, OverlongLinesAreCutAndOldestDropped) {
  kit::CapturedLog log;
  // The sign takes three bytes, so a cut at a fixed size could fall inside it; finding it whole
  // before the dots rules that out.
  std::string text;
  while (text.size() < 100'000) text += "€";
  vald::LOG::Log("the oldest");
  for (int i = 0; i < 700; ++i) vald::LOG::Log(text);
  vald::LOG::Log("the newest");

  std::string line = log.lines().at(10), copy = vald::LOG::GetLog();
  // The 30 bytes leave room for the frame number and the note about the cut.
  EXPECT_LT(line.size(), rt::kMaxLogLineSize + 30);
  EXPECT_NE(line.find("€... ("), line.npos);
  EXPECT_LE(copy.size(), 4u << 20);
  EXPECT_EQ(copy.find("the oldest"), copy.npos);
  EXPECT_TRUE(copy.ends_with("the newest"));
}
