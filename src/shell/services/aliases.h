#pragma once

#include "runtime/core/type.h"

namespace rpg {

// The asset Core/Aliases. A character who appears in several places has an id in each of them. These ids all lead to
// one main id, which has the character's name and journal page.
class Aliases : public rt::Record {
  RT_CLASS(Aliases, rt::Record)
 public:
  rt::OrderedMap<std::string, std::string> aliases;

  std::string GetID(std::string_view alias) const;  // returns the id itself if it is no alias
};

}  // namespace rpg
