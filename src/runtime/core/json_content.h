#pragma once

#include "runtime/core/json.h"

namespace rt {

// ReadRecord for a text that people write: also throws for a member that the record doesn't have, and names the line.
void ReadContent(const Type& type, void* value, std::string_view json);

}  // namespace rt
