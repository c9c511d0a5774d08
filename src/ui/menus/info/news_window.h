#pragma once

#include <string>

#include "ui/framework/window.h"

namespace rt {
class Text;
}

namespace rpg::ui {

// One piece of news, UI/Menus/NewsWidget.
class NewsWidget : public rt::Component {
  RT_CLASS(NewsWidget, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;

  void Init(std::string text, std::string url);
  void UI_OnClick();

 private:
  std::string m_url;  // a web address, or empty: the configuration reader drops anything else
};

// UI/Menus/News: the news from the configuration server, in the player's language, or else in English.
class NewsWindow : public Window {
  RT_CLASS(NewsWindow, Window)
 public:
  rt::Ref<NewsWidget> _WidgetTemplate;
  rt::Ref<rt::Transform> _News;

 private:
  void OnOpenWindow() override;
  void OnCloseWindow() override;
};

}  // namespace rpg::ui
