#include "whole_story.h"

namespace story {
namespace {

TEST_F(WholeStory, FirstChapterCanBeFinishedAlone) {
  BeginAlone();
  PlayTheFirstChapter();
}

TEST_F(WholeStory, LongBothEndingsAndArenaCanBeReached) {
  BeginAlone();
  PlayToTheEnding();
  PlayGloamfen();
  WinTheGraveyard();
  for (const char* deed :
       {"digTreasure", "questSmithHammer", "buyInnBill", "openGloamfen", "questSavePrincessFinal", "survivalGraveyard"})
    EXPECT_TRUE(App::social()->IsAchievementComplete(deed)) << deed;
}

TEST_F(WholeStory, LongCanBeFinishedWithMouseOnly) {
  unevenFrames = true;
  BeginAlone(Hands::MouseAlone);
  PlayToTheEnding();
  PlayGloamfen();
}

TEST_F(WholeStory, LongCanBeFinishedDespiteDoubleTaps) {
  BeginAlone();
  leader().tapsTwice = true;
  PlayToTheEnding();
  PlayGloamfen();
}

TEST_F(WholeStory, LongCanBeFinishedByTwoOnCouch) {
  BeginOnACouch();
  for (kit::Player* player : players) player->alert = true;  // nobody is asked to try again while a friend stands
  PlayToTheEnding();
}

TEST_F(WholeStory, LongCanBeFinishedOnline) {
  BeginOnline();
  for (kit::Player* player : players) player->alert = true;  // who falls online isn't asked to try again
  PlayToTheEnding();
}

}  // namespace
}  // namespace story
