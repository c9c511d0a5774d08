#pragma once

#include "quests/quest_system.h"
#include "quests/script/script_line.h"

// The language in which writers write a location's story: Locations/level_camp.script.
//
//   # A remark has a line of its own. What belongs to a line is indented under it, with blanks.
//   hammer:
//     talk npc_smith !
//       npc: Someone has filed my hammer. Under H.
//       ask: Will you look?
//         answer: What does it look like?
//           npc: Like the drawing in the dictionary.
//           again
//         leave: I'll look.
//     open level_woods
//     mutter npc_smith: Under H, I said.
//     quest npc_smith
//       task "Find the hammer": has item_quest_smithhammer
//     wait any(used anvil, var forge = "lit")
//     xp xp_quest_small
//
// THREADS. The lines of a thread run in order; all threads run side by side. A saved game goes on where it was.
//   name:                        starts at the first visit
//   later name:                  starts when a line says so
//   subquest name:               holds threads of its own, which start at its one "run name", further up
//   start name                   starts a thread of the same quest, and goes on
//   goto name                    goes on there instead; in a talk, it ends the talk first
//
// ANYWHERE. These don't wait, and what they change shows a step later. So a line that waits must stand between a "set",
// "give", "take" or "pay" and the "if" that asks about it: a spoken line, a "wait", or half a second of "sleep".
//   show OBJECT, hide OBJECT     use OBJECT                  state OBJECT = STATE        point [OBJECT]
//   give QUEST_ITEM              take QUEST_ITEM             set NAME = VALUE            xp REWARD
//   open LEVEL                   scene NAME                  cutscene NAME               music NAME
//   signal DECORATION_EVENT      achieve ACHIEVEMENT         close NPC (its tasks)       secret
//   if CONDITION                 with lines under it; "else" or "else if CONDITION" may follow
//
// OUTSIDE A TALK
//   wait CONDITION               sleep SECONDS               run SUBQUEST (doesn't wait)
//   talk NPC [!]                 waits until the dialogue under it is over; "!" puts a sign over the NPC
//   say NPC [hero]: text         waits until this one line has been heard
//   mutter NPC [hero]: text      doesn't wait: the line can be heard again and again, until the NPC has something new
//                                to say. All lines of an NPC who mutters stand in one quest or subquest
//   quest [NPC] [unmarked] [noarrow] [unlisted]      waits for up to three tasks; it is handed in to the NPC
//     task "text": CONDITION     task "text": use OBJECT     task "text" OBJECT: CONDITION (lost when that has fallen)
// An NPC has one thing to say at a time: a new one replaces the old, and a thread that waited for the old one ends.
//
// IN A TALK
//   npc: text                    hero: text                  pay ITEM [AMOUNT]           gift ITEM [AMOUNT][, ITEM ...]
//   ask [hero] [all] [wary]: text     up to six answers, each with what follows it; then the talk goes on below the
//                                "ask". The box shows the first three lines that are left to choose from
//     answer [if CONDITION]: text       can be chosen once in a game. Where none is left and there is no "leave", the
//                                       last without an "if" is offered again
//     same ID                           offers an earlier "answer as ID" of this talk here too, with what follows it
//     leave: text                       offered last, each time; with "all", only when no answer is left.
//                                       With "wary", first: a careless press then throws nothing away
//   again                        back to the question
//
// CONDITIONS
//   all(A, B, C)   any(A, B, C)   not A
//   has ITEM [< <= = > >=] [AMOUNT]      wears ITEM       var NAME = VALUE       mode Single|Coop|Couch
//   dead OBJECT    picked OBJECT    used OBJECT (ever)    uses OBJECT (once for each use)    state OBJECT = STATE
//   inside TRIGGER OBJECT|hero      holds TRIGGER ITEM    matches TRIGGER "PATTERN"
//   arrived    leaving [LEVEL]    event NAME   (these three are forgotten by a save)    after SECONDS (only in "wait")
// "has" does not see weapons, hats and shields, of which each has an id of its own.
//
// IDS. The third line of "hammer" has the id "hammer.3", unless "as ID" stands at its end or before its colon. Saves
// hold these ids: add to a released thread only at its end. Translations use them too, in level_camp.texts.csv;
// "./check content" prints the rows that it lacks. A row whose "en" is filled in still finds its line by that text when
// the line has moved, and is logged as an error when the text has changed.
//   text_id , en                                    , de
//   hammer.2, Someone has filed my hammer. Under H. , Jemand hat meinen Hammer abgeheftet. Unter H.
namespace rpg::questsystem {

struct Script {
  // The id of something in the game that a line names.
  struct Mention {
    int line;
    std::string member;  // the node's member: "itemID", "levelID", ...
    std::string id;
  };

  rt::OrderedMap<std::string, std::shared_ptr<QuestSystem>> graphs;  // by subquest id; "" is the location's own graph
  rt::OrderedMap<std::string, std::string> texts;                    // English, by line id
  rt::OrderedMap<std::string, int> lineNumbers;                      // by node id, for nodes that stand for a line
  std::vector<Mention> mentions;
  std::vector<ScriptMistake> mistakes;  // sorted by line; if there are any, ignore the other members

  static Script Translate(std::string_view locationID, std::string_view text);
  // The id of a line's text in the game, where the texts of all locations share one table.
  static std::string TextID(std::string_view locationID, std::string_view lineID);
};

}  // namespace rpg::questsystem
