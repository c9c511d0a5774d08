/*
 * Feeds device locales to Locale::Init, by callback or environment, and checks the full tag and
 * the bare language that result. What can't be used ends as "en-US".
 */
#include "foundation/locale.h"

#include "kit/kit.h"

namespace {

using vald::utils::Locale;
using LocaleTest = kit::PeerTest;

TEST_F(LocaleTest, OverlongLanguageTagsBecomeKnownLanguageOrEnglish) {
  struct Case {
    std::string device, full, language;
  };
  // Tags of up to five characters keep their region, with '-' for '_'. Longer ones are cut to a
  // known language: "es_419" becomes "es" and "nb_NO_x" becomes "no". The bare language is two
  // letters long, so "fil" gives "fi".
  for (const Case& c : {Case{"pt_BR", "pt-BR", "pt"},
                        {"DE", "DE", "de"},
                        {"fil", "fil", "fi"},
                        {"es_419", "es", "es"},
                        {"sr_Latn_RS", "sr", "sr"},
                        {"nb_NO_x", "no", "no"},
                        {"zh_CN_x", "zh", "zh"},
                        {"zh_CN_#Hans", "en-US", "en"},
                        {"fil_PH", "en-US", "en"},
                        {"", "en-US", "en"}}) {
    Locale::Init([&] { return c.device; });
    EXPECT_EQ(Locale::languageFull(), c.full) << c.device;
    EXPECT_EQ(Locale::language(), c.language) << c.device;
  }
  EXPECT_TRUE(log.lines().empty());
}

TEST_F(LocaleTest, FailedLocaleQueryFallsBackToEnglish) {
  Locale::Init([]() -> std::string { throw std::runtime_error("no answer"); });
  EXPECT_EQ(Locale::languageFull(), "en-US");
  EXPECT_TRUE(log.Has("Localization\nEXCEPTION: no answer"));
}

TEST_F(LocaleTest, EncodingIsStrippedFromSystemLocale) {
  for (auto [value, full] :
       {std::pair{"de_DE.UTF-8", "de-DE"}, {"fr_FR@euro", "fr-FR"}, {"C.UTF-8", "en-US"}, {"POSIX", "en-US"}}) {
    // LC_ALL outranks the other locale variables, so the settings of the machine don't matter.
    setenv("LC_ALL", value, true);
    Locale::Init();
    EXPECT_EQ(Locale::languageFull(), full);
  }
  unsetenv("LC_ALL");
}

}  // namespace
