#include "ui/menus/info/news_window.h"

#include "data/localization.h"
#include "engine/object_helper.h"
#include "foundation/url.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/text.h"
#include "shell/server_config.h"
#include "ui/framework/navigation_builder.h"

RT_DESCRIBE(rpg::ui::NewsWidget) {
  RT_EDITOR(_Text);
  RT_CALL(UI_OnClick);
}

RT_DESCRIBE(rpg::ui::NewsWindow) {
  RT_EDITOR(_WidgetTemplate, _News);
}

namespace rpg::ui {

void NewsWidget::Init(std::string text, std::string url) {
  _Text->SetText(std::move(text));
  m_url = std::move(url);
}

void NewsWidget::UI_OnClick() {
  if (!m_url.empty()) vald::Url::Open(m_url);
}

void NewsWindow::OnOpenWindow() {
  const auto& news = App::serverConfigData().news;
  if (!news) return;
  for (const auto& item : news->items) {
    auto found = item.localizations.find(Localization::currentLanguageShort());
    if (found == item.localizations.end()) found = item.localizations.find("en");
    if (found == item.localizations.end() || found->second.text.empty()) continue;
    rt::World::current().Copy(*_WidgetTemplate, _News.get())->Init(found->second.text, found->second.url);
  }
  NavigationBuilder::Create(&_News->object())
      .BuildNavigation(NavigationBuilder::NavigationMode::Vertical, 0)
      .SelectFirst();
}

void NewsWindow::OnCloseWindow() {
  while (_News->childCount() > 0) vald::engine::ObjectHelper::DestroyImmediate(_News->children().back());
}

}  // namespace rpg::ui
