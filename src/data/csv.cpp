#include "data/csv.h"

#include <charconv>
#include <stdexcept>

#include "runtime/core/text.h"

namespace xlsdata {

namespace {

using Columns = std::vector<const rt::Member*>;

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

// Cuts `text` after the next `end`, and returns what stood before that.
std::string_view TakeUntil(std::string_view& text, char end) {
  std::string_view taken = text.substr(0, text.find(end));
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return Trimmed(taken);
}

std::string TakeCell(std::string_view& line) {
  line = Trimmed(line);
  if (!line.starts_with('"')) return std::string(TakeUntil(line, ','));
  std::string cell;
  line.remove_prefix(1);
  while (!line.empty()) {
    bool escaped = line.starts_with("\"\"") || line.starts_with("\\n");
    if (!escaped && line[0] == '"') {
      if (TakeUntil(line, ',') != "\"") throw std::runtime_error("the text goes on behind its closing quote");
      return cell;
    }
    cell += escaped && line[0] == '\\' ? '\n' : line[0];
    line.remove_prefix(escaped ? 2 : 1);
  }
  throw std::runtime_error("the closing quote is missing");
}

template <class T>
void ReadNumber(const std::string& cell, void* value, std::string_view wanted) {
  T& number = *static_cast<T*>(value);
  auto [end, error] = std::from_chars(cell.data(), cell.data() + cell.size(), number);
  if (error == std::errc() && end == cell.data() + cell.size() && std::isfinite(number)) return;
  throw std::runtime_error(fmt::format("expected {}, not \"{}\"", wanted, cell));
}

void ReadCell(std::string cell, const rt::Member& column, void* row) {
  if (cell.empty()) return;
  void* value = static_cast<char*>(row) + column.offset;
  switch (column.type->kind) {
    case rt::Kind::Int32: return ReadNumber<int>(cell, value, "a whole number");
    case rt::Kind::Float: return ReadNumber<float>(cell, value, "a number");
    case rt::Kind::Text: *static_cast<std::string*>(value) = std::move(cell); return;
    default: throw std::runtime_error("a table can't hold this kind of value");
  }
}

const rt::Member* NewColumn(const std::string& name, const rt::Type& row, const Columns& before) {
  const rt::Member* column = row.FindMember(name);
  if (!column) throw std::runtime_error(fmt::format("this table has no column \"{}\"", name));
  if (std::ranges::count(before, column)) throw std::runtime_error(fmt::format("\"{}\" is named twice", name));
  return column;
}

}  // namespace

void ReadCsv(std::string_view text, const rt::Type& row, const std::function<void*()>& addRow,
             const std::function<void(int)>& check) {
  Columns columns;
  text = rt::WithoutByteOrderMark(text);
  for (int number = 1; !text.empty(); ++number) {
    std::string_view line = TakeUntil(text, '\n');
    if (line.empty() || line.starts_with('#')) continue;
    void* place = columns.empty() ? nullptr : addRow();
    for (std::size_t i = 0; !line.empty(); ++i) {
      try {
        if (!place) columns.push_back(NewColumn(TakeCell(line), row, columns));
        else if (i < columns.size()) ReadCell(TakeCell(line), *columns[i], place);
        else throw std::runtime_error("more cells than columns; a text with a comma needs quotes");
      } catch (const std::runtime_error& fault) {
        std::string column = i < columns.size() ? columns[i]->name : std::to_string(i + 1);
        throw std::runtime_error(fmt::format("line {}, column {}: {}", number, column, fault.what()));
      }
    }
    try {
      if (place) check(number);
    } catch (const std::runtime_error& fault) {
      throw std::runtime_error(fmt::format("line {}, {}", number, fault.what()));
    }
  }
}

}  // namespace xlsdata
