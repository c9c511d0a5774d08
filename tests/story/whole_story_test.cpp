// From the first start, in one save, with nothing but keys and buttons.

#include "visit.h"

namespace story {
namespace {

class WholeStory : public Party {
 protected:
  void BeginAlone() {
    players = {&Launch()};
    PressEach({"_Single/New", "Next", "Done"});
  }

  void BeginOnACouch() {
    players = {&Launch()};
    players.push_back(&AddPlayer(machine(), Hands::Gamepad, 1));
    PressEach({"_ButtonCouch", "_Couch/New", "Next"});
    for (Player* player : players) {
      player->Tap(ControlType::Submit);
      for (const char* path : {"_SelectHeroWindow/New", "Done"}) Frames(3), player->Press(path);
      Frames(3);
    }
    for (Player* player : players) player->Tap(ControlType::Submit);
    Until("the countdown's end", App::isCouch);
  }

  void PlayTheFirstChapter() {
    UntilShown();
    leader().Press("Intro/_SkipButton");
    UntilShown();
    Walk({&kDitch, &kCamp, &kWoods, &kArchive, &kCampWithTheHammer, &kTollYard});
    EXPECT_NEAR(leader().hero().level(), 5, 1);
  }

  void Walk(std::initializer_list<const Visit*> visits) {
    for (const Visit* visit : visits) {
      SCOPED_TRACE(visit->place);
      if (leader().onMap()) {
        if (quits) Continue();
        leader().Travel(visit->place);
      }
      if (quits && visit != &kDitch) Continue();  // there is nothing to continue yet
      ASSERT_EQ(leader().locationID(), visit->place);
      Regroup();
      visit->walk(*this);
    }
  }

  bool quits = false;  // at every change of location
};

TEST_F(WholeStory, TheFirstChapterAlone) {
  BeginAlone();
  PlayTheFirstChapter();
}

TEST_F(WholeStory, LongQuitAndContinuedAtEveryChangeOfLocation) {
  quits = true;
  BeginAlone();
  PlayTheFirstChapter();
}

TEST_F(WholeStory, LongWithTwoOnACouch) {
  BeginOnACouch();
  PlayTheFirstChapter();
}

}  // namespace
}  // namespace story
