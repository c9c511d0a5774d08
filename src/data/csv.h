#pragma once

#include <functional>
#include <string_view>

#include "runtime/core/type.h"

namespace xlsdata {

// Reads a table as people write it:
//
//   # A remark. Empty lines mean nothing either.
//   id,         health, radius, drop
//   hp_barrel,      12,    0.4, drop_barrel
//   hp_boulder,     60
//
// The first line names the columns: whole numbers, reals and texts that `row` describes, in any order. Blanks around a
// cell don't count; a cell or column that is left out is 0 or empty. A text with a comma stands in double quotes;
// inside them "" is a quote and \n a line break. `addRow` gives the place for each further row, and `check` may throw
// std::runtime_error when it has been read. It gets the number of the row's line.
//
// A fault throws std::runtime_error, naming line and column.
void ReadCsv(
    std::string_view text, const rt::Type& row, const std::function<void*()>& addRow,
    const std::function<void(int)>& check = [](int) {});

}  // namespace xlsdata
