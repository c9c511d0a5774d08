#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vald {

class Url {
 public:
  static std::string EscapeURL(std::string_view url);  // all but letters, digits and "-_.~"; a blank is "%20"

  // Opens an address with the program that the user has chosen for addresses of this kind; no shell sees the text. A
  // text that doesn't begin with a scheme ("https:", "mailto:") would be taken for a file or an option: it is refused,
  // and logged as an error.
  static void Open(const std::string& url);
  // Opens the web page: the app's address would need a phone's own code.
  static void OpenFacebookPage(const std::string& appUrl, const std::string& webUrl);

  static void SetOpener(std::function<void(const std::string& url)> opener);  // in place of the system's
};

}  // namespace vald
