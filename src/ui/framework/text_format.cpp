#include "ui/framework/text_format.h"

namespace rpg::ui {

std::string FillPlaceholders(std::string_view text, std::initializer_list<std::string> values) {
  std::string result;
  while (!text.empty()) {
    const bool isPlaceholder = text.size() >= 3 && text[0] == '{' && text[1] >= '0' && text[1] <= '9' && text[2] == '}';
    const bool filled = isPlaceholder && std::size_t(text[1] - '0') < values.size();
    if (filled) result += values.begin()[text[1] - '0'];
    else result += text[0];
    text.remove_prefix(filled ? 3 : 1);
  }
  return result;
}

}  // namespace rpg::ui
