#include "app/notice_board.h"

#include "data/localization.h"
#include "foundation/log.h"
#include "runtime/ui/text.h"
#include "shell/app_data.h"
#include "stage/object_creator.h"
#include "ui/framework/text_format.h"

RT_DESCRIBE(rpg::NoticeBoard) {
  RT_EDITOR(_Text, _Seconds);
}

namespace rpg {

static std::string TextOf(const std::string& textID) {
  const std::string* value = App::data().noticeValues.Get(textID);
  return ui::FormatText(Localization::GetUIText2(textID), value ? *value : "");
}

void NoticeBoard::ShowNext() {
  std::vector<std::string>& notices = App::data().notices;
  if (notices.empty() || !rt::World::current().All<NoticeBoard>().empty()) return;
  vald::LOG::Warning(TextOf(notices.front()));
  if (auto* board = ObjectCreator::CreateNoticeBoard<NoticeBoard>()) board->Start(board->Show(notices.front()));
  else notices.clear();
}

rt::Routine NoticeBoard::Show(std::string textID) {
  rt::World::current().KeepAlive(object());
  _Text->SetText(TextOf(textID));
  co_await rt::RealSeconds(_Seconds);
  std::erase(App::data().notices, textID);  // only now, so that the same text isn't queued again while it is shown
  rt::Destroy(&object());
}

}  // namespace rpg
