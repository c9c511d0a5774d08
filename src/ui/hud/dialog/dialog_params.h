#pragma once

#include "game/events/tq_event_records.h"
#include "game/journal.h"
#include "ui/hud/hud.h"

namespace rpg::ui {

// The running dialogue. The master controls it; every peer only shows it.
//
//   a speech: its box is current -> the player continues: it is the previous one, still visible -> the next speech
struct HUD::DialogParams {
  game::TQEvents::StartDialogParams data;
  std::string senderID;  // the node to ask for the next speech
  Ref<Dialog> currentDialog, prevDialog;
  std::shared_ptr<game::Journal::Conversation> converastion;                  // null: isn't written to the journal
  std::vector<std::pair<std::shared_ptr<gameitem::GameItem>, int>> gotItems;  // shown with the next speech
  bool initialized = false;                                                   // a box has been opened

  void CloseBoxes() const;
};

}  // namespace rpg::ui
