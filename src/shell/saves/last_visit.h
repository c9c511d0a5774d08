#pragma once

#include <string>
#include <string_view>

// A hero as it was before it last joined somebody else's game: strangers may have taken what it had. Kept until the
// next visit.
namespace App {

void KeepBeforeVisit(int saveIndex, std::string_view room);  // who comes back into the same room is still on that visit
int lastVisitor();                                           // its slot; -1: none that could go back
void UndoLastVisit();                                        // onto the disk

}  // namespace App
