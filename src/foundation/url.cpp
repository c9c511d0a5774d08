/*
 * Escapes text for use in addresses and opens addresses, either through an opener set for the
 * running peer or through SDL. The scheme check comes before both, so an opener too gets only
 * texts that pass it.
 */
#include "foundation/url.h"

#include <SDL2/SDL.h>

#include <algorithm>

#include "foundation/log.h"
#include "runtime/core/peer.h"

namespace vald {

namespace {

rt::PerPeer<std::function<void(const std::string&)>> s_opener;

bool IsLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool IsLetterDigitOr(std::string_view others, char c) {
  return IsLetter(c) || (c >= '0' && c <= '9') || others.find(c) != others.npos;
}

bool HasScheme(std::string_view url) {
  auto end = std::ranges::find_if_not(url, [](char c) { return IsLetterDigitOr("+-.", c); });
  // For an empty text the first comparison already fails, so front is not reached.
  return end != url.end() && *end == ':' && IsLetter(url.front());
}

}  // namespace

std::string Url::EscapeURL(std::string_view url) {
  std::string escaped;
  for (char c : url) {
    // Works on single bytes, so a UTF-8 "é" becomes "%C3%A9". The cast keeps bytes above 127 from
    // being formatted as negative numbers.
    if (IsLetterDigitOr("-_.~", c)) escaped += c;
    else escaped += fmt::format("%{:02X}", std::uint8_t(c));
  }
  return escaped;
}

void Url::Open(const std::string& url) {
  if (!HasScheme(url)) LOG::ErrorF("unable to open '{0}': it is no address", url);
  else if (*s_opener) (*s_opener)(url);
  else if (SDL_OpenURL(url.c_str()) != 0) LOG::ErrorF("unable to open '{0}': {1}", url, SDL_GetError());
}

void Url::OpenFacebookPage(const std::string&, const std::string& webUrl) {
  Open(webUrl);
}

void Url::SetOpener(std::function<void(const std::string&)> opener) {
  *s_opener = std::move(opener);
}

}  // namespace vald
