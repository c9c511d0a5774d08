#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vald::utils {

// The language of the device, as it was at Init; empty before. What the player chooses lives in the settings.
class Locale {
 public:
  static constexpr std::string_view DEFAULT_LANGUAGE = "en-US";

  static void Init(const std::function<std::string()>& askDevice = SystemLocale);
  static const std::string& languageFull();  // "pt-BR", "de"
  static const std::string& language();      // "pt", "de"

  static std::string SystemLocale();  // "pt_BR"; empty when the user has chosen none
};

}  // namespace vald::utils
