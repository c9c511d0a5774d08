/*
 * Works out the device's language once and keeps it for each peer. Init asks a callback, by
 * default SystemLocale, which reads the environment. The answer is normalized to a tag such as
 * "pt-BR", and its first two letters become the short code. An unusable answer or an exception
 * ends in the default language.
 */
#include "foundation/locale.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "foundation/log.h"
#include "runtime/core/peer.h"

namespace vald::utils {

namespace {

struct LocaleState {
  std::string languageFull, language;
};
rt::PerPeer<LocaleState> s_locale;

constexpr std::string_view kLanguages[] = {"af", "ar", "eu", "be", "bg", "ca", "zh", "cs", "da", "nl",
                                           "en", "et", "fo", "fi", "fr", "de", "el", "he", "hu", "is",
                                           "id", "it", "ja", "ko", "lv", "lt", "no", "pl", "pt", "ro",
                                           "ru", "sr", "sk", "sl", "es", "sv", "th", "tr", "uk", "vi"};
// Maps other codes to those in the list above, so "iw" is found as "he". Only tags that
// KnownLanguage has to shorten get here.
constexpr std::pair<std::string_view, std::string_view> kOtherCodes[] = {{"iw", "he"}, {"in", "id"}, {"nb", "no"},
                                                                         {"nn", "no"}, {"hr", "sr"}, {"sh", "sr"}};

// The language code of a tag that is too long to be used, or the default one when the game doesn't know it. Chinese
// with a script ("zh-Hans") has no code of its own.
std::string_view KnownLanguage(std::string_view tag) {
  // Without a hyphen the whole tag is the code.
  std::string_view code = tag.substr(0, tag.find('-'));
  if (code == "zh" && tag.find("Han") != tag.npos) return Locale::DEFAULT_LANGUAGE;
  for (auto [other, ours] : kOtherCodes)
    if (code == other) return ours;
  auto known = std::ranges::find(kLanguages, code);
  return known != std::end(kLanguages) ? *known : Locale::DEFAULT_LANGUAGE;
}

std::string GetSystemLanguage(const std::function<std::string()>& askDevice) {
  try {
    std::string tag = askDevice();
    std::ranges::replace(tag, '_', '-');
    // Tags of two to five characters stay as they are, even if the list lacks them. Others are
    // reduced: "sr-Latn-RS" becomes "sr", and an empty tag "en-US".
    return tag.size() >= 2 && tag.size() <= 5 ? tag : std::string(KnownLanguage(tag));
  } catch (...) {
    // Must be called inside the catch block, where the error is taken from the current exception.
    // An empty callback ends here as well, since calling it throws.
    LOG::Exception("Localization");
    return std::string(Locale::DEFAULT_LANGUAGE);
  }
}

}  // namespace

void Locale::Init(const std::function<std::string()>& askDevice) {
  s_locale->languageFull = GetSystemLanguage(askDevice);
  s_locale->language = s_locale->languageFull.substr(0, 2);
  // The cast is needed because tolower is undefined for negative char values. The full tag keeps
  // its case.
  for (char& letter : s_locale->language) letter = char(std::tolower(static_cast<unsigned char>(letter)));
}

const std::string& Locale::languageFull() {
  return s_locale->languageFull;
}

const std::string& Locale::language() {
  return s_locale->language;
}

std::string Locale::SystemLocale() {
  // The first variable that is set and not empty decides; later ones aren't read.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(variable);
    if (!value || !*value) continue;
    std::string_view name = value;
    name = name.substr(0, name.find_first_of(".@"));  // "de_DE.UTF-8@euro"
    // Compared after the cut, so "C.UTF-8" counts as "C", too. The empty result makes Init fall
    // back to the default language.
    return name == "C" || name == "POSIX" ? std::string() : std::string(name);
  }
  return {};
}

}  // namespace vald::utils
