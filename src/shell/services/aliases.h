#pragma once

#include "runtime/core/type.h"

namespace rpg {

// The asset Core/Aliases: a character who stands in several places has an id in each, and one name and one page of the
// journal under the id that they all lead to.
class Aliases : public rt::Record {
  RT_CLASS(Aliases, rt::Record)
 public:
  rt::OrderedMap<std::string, std::string> aliases;

  std::string GetID(std::string_view alias) const;  // what is no alias is its own id
};

}  // namespace rpg
