#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vald {

class Url {
 public:
  static std::string EscapeURL(std::string_view url);  // all but letters, digits and "-_.~"; a blank is "%20"

  // With the program that the user has chosen for such addresses; no shell sees it. What doesn't begin with a scheme
  // ("https:", "mailto:") would be taken for a file or an option, and is refused with an error line.
  static void Open(const std::string& url);
  // The web page: the app's address needs a phone's own code to open it.
  static void OpenFacebookPage(const std::string& appUrl, const std::string& webUrl);

  static void SetOpener(std::function<void(const std::string& url)> opener);  // in place of the system's
};

}  // namespace vald
