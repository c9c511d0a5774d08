#include "data/localization.h"

#include "foundation/record_json.h"
#include "kit/kit.h"
#include "runtime/scene/world.h"
#include "runtime/ui/font.h"

namespace text_test {

class Label : public rt::Component, public rt::ITextComponent {
  RT_CLASS(Label, rt::Component)
 public:
  std::string shown;
  rt::Font* font = nullptr;

  const std::string& text() const override { return shown; }
  void SetText(std::string text) override { shown = text; }
  void SetFont(rt::Font* newFont) override { font = newFont; }
};

}  // namespace text_test

RT_DESCRIBE(text_test::Label) {}

namespace {

using rpg::Localization;
using Lines = std::vector<std::string>;

class LocalizationTest : public kit::PeerTest {
 protected:
  LocalizationTest() {
    AddFile("Core/Localization.object.json", R"({"name": "L",
        "rpg.Localization": {"_UIs": ["first", null, "second"], "_Substitutions": ["names"]}})");
    AddFile("first.texts.csv", R"(text_id, en, de, ru, zh, hk
                                  column, en, de, ru, zh, hk
                                  greet, Hi [hero]!, Hallo [hero]!, , 好！[hero]。
                                  quit, Quit [hero]
                                  , nobody)");
    AddFile("second.texts.csv", "text_id, en, de\n column, late, spät\n play, Play, Spielen\n smith, Forge");
    AddFile("names.texts.csv", R"(text_id, en, de, ru, zh, hk
                                  hero, Ann, Anna, Аня, 安，娜, 安
                                  echo, [hero], [hero]
                                  smith, Bob
                                  cook, Sue)");
  }
  void Speak(std::string language, rt::Font* font = nullptr) {
    Localization::Init(language, {{"uk", "ru"}, {"zh-HK", "hk"}}, font);
  }
};

TEST_F(LocalizationTest, LanguageCodeSelectsItsColumn) {
  const std::array<const char*, 3> cases[] = {
      {"de", "de", "de"},       {"de-DE", "de-DE", "de"},  {"zh-HK", "zh-HK", "hk"},
      {"zh-CN", "zh-CN", "zh"}, {"uk-UA", "uk-UA", "ru"},  {"ko-KR", "ko-KR", "en"},
      {"de_DE", "en-US", "en"}, {"German", "en-US", "en"}, {"", "en-US", "en"},
  };
  for (auto [given, kept, column] : cases) {
    log.Clear();
    Speak(given);
    EXPECT_EQ(Localization::currentLanguage(), kept);
    EXPECT_EQ(Localization::GetUIText("column"), column) << given;
    EXPECT_EQ(log.lines(), Lines{std::string("<0> Localization language set=") + kept});
  }
}

TEST_F(LocalizationTest, MissingTextFallsBackToEnglishThenId) {
  EXPECT_EQ(Localization::GetUIText2("play"), "play");  // before Init
  Speak("de-DE");
  EXPECT_EQ(Localization::GetUIText("play"), "Spielen");
  EXPECT_EQ(Localization::GetUIText2("greet"), "Hallo Anna!");
  EXPECT_EQ(Localization::GetUIText("quit"), "Quit Anna");
  EXPECT_EQ(Localization::GetNPCName("smith"), "Bob");
  EXPECT_EQ(Localization::heroName(), "Anna");

  std::string name;
  EXPECT_TRUE(Localization::GetSubstitution("cook", name) && name == "Sue");
  EXPECT_FALSE(Localization::GetSubstitution("what", name));
  EXPECT_EQ(Localization::GetUIText("what"), "");
  EXPECT_EQ(Localization::GetUIText2("what"), "what");
  EXPECT_EQ(Localization::GetUIText(""), "");
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(LocalizationTest, PlaceholdersAreReplacedOnceInCurrentLanguage) {
  Speak("de");
  const std::pair<const char*, const char*> cases[] = {
      {"a [hero] b [hero]", "a Anna b Anna"}, {"[][hero]", "[]Anna"}, {"] [hero", "] [hero"}, {"[echo]", "[hero]"},
      {"[smith] [hero]", "[smith] Anna"},
  };
  for (auto [text, expected] : cases) EXPECT_EQ(Localization::Substitute(text), expected);
  EXPECT_EQ(log.errors(), Lines{"<0> Localization.Substitute: unable to find substitution for 'smith'"});
}

TEST_F(LocalizationTest, OnlyChinesePunctuationGetsSpaces) {
  Speak("zh-CN");
  EXPECT_EQ(Localization::GetUIText("greet"), "好！ 安， 娜。 ");
  EXPECT_EQ(Localization::Substitute("？？"), "？ ？ ");
  EXPECT_EQ(Localization::GetSubstitution("hero"), "安，娜");
  Speak("ja");
  EXPECT_EQ(Localization::Substitute("？？"), "？？");
}

TEST_F(LocalizationTest, LoadedLocationTextsRemainUntilLanguageChanges) {
  Lines asked;
  auto load = [&](rt::OrderedMap<std::string, std::string> files) {
    Localization::LoadLocationTexts([&](const std::string& language) {
      asked.push_back(language);
      return vald::FromJSON<Localization::Texts>(files[language]);
    });
  };
  Speak("uk-UA");
  load({{"ru", R"({"data": {"a": "old", "b": "[hero]?"}})"}, {"en", R"({"data": {"b": "B", "c": "C"}})"}});
  EXPECT_EQ(asked, (Lines{"uk-UA", "ru", "en-US", "en"}));
  load({{"uk", R"({"data": {"a": "new"}})"}});
  load({});
  log.Clear();

  const std::pair<const char*, const char*> cases[] = {{"a", "new"}, {"b", "Аня?"}, {"c", "C"},
                                                       {"@a", "a"},  {"", ""},      {"d", ""}};
  for (auto [id, text] : cases) EXPECT_EQ(Localization::GetLocationText(id), text) << id;
  EXPECT_EQ(log.lines(), Lines{"<0> Localization.GetLocationText: text 'd' not found"});
  EXPECT_EQ(log.errors(), Lines());

  Speak("de");
  EXPECT_EQ(Localization::GetLocationText("a") + Localization::GetLocationText("c"), "");
}

TEST_F(LocalizationTest, LabelsAreTranslatedEvenWhileHidden) {
  rt::Font font;
  Speak("de", &font);
  rt::SceneObject& window = rt::World::current().Create("window");
  const std::pair<const char*, const char*> cases[] = {{"play", "Spielen"}, {"@play", "play"}, {"smith", "Forge"},
                                                       {"cook", "Sue"},     {"what", ""},      {"", ""}};
  for (auto [id, text] : cases) {
    auto& label = rt::World::current().Create("label", &window.transform()).Add<text_test::Label>();
    label.object().SetActive(false);
    label.shown = id;
    Localization::LocalizeUI(&window);
    EXPECT_EQ(label.shown, text);
    EXPECT_EQ(label.font, *id ? &font : nullptr);
    rt::World::current().DestroyImmediate(&label.object());
  }
  Localization::LocalizeUI(nullptr);
}

}  // namespace
