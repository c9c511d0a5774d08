#include "ui/menus/scenes/final.h"

#include "characters/hero/hero_avatar.h"
#include "data/localization.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "engine/sound/music_manager.h"
#include "game/game.h"
#include "levels/shaders.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/peer.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "stage/lights/simple_light.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::Final) {
  RT_EDITOR(_HeroAvatars, _Princess, _Ship, _Ambient, _LightingPoint, _Music, _SkipButton, _SkipButtonXbox,
            _PromoButton);
  RT_CALL(UI_LoadMainMenu);
}

namespace rpg::ui {

std::optional<App::StoryCompleteData>& Final::overrideStoryData() {
  static rt::PerPeer<std::optional<App::StoryCompleteData>> data;
  return *data;
}

void Final::OnStart() {
  Localization::LocalizeUI(&object());
  MusicManager::PlayMusic(_Music.get(), 0, 0, true);
  Shaders::SetAmbientColor(_Ambient);
  const bool console = vald::engine::Platform::console();
  Show(_SkipButton, !console);
  Show(_SkipButtonXbox, console);
  UI::Select(console ? _SkipButtonXbox : _SkipButton);

  const bool saved = DressHeroes();
  Show(_Princess, saved);
  _Ship->SetActive(_Princess && !saved);

  m_lightManager.Reinit();
  for (SimpleLight* light : rt::World::current().All<SimpleLight>()) m_lightManager.AddLight(light);
}

bool Final::DressHeroes() {
  const auto story = std::exchange(overrideStoryData(), {});
  m_isReplay = story.has_value();
  const game::Game* game = App::game();
  const std::size_t count = story ? story->heroes.size() : game ? game->heroes().size() : 0;
  for (std::size_t i = 0; i < _HeroAvatars.size(); ++i) {
    if (i >= count) {
      _HeroAvatars[i]->object().SetActive(false);
    } else if (story) {
      const auto& hero = story->heroes[i];
      _HeroAvatars[i]->Setup(hero.hat, hero.weapon, hero.shield, hero.customisation, hero.backpackUpgradeIndex);
    } else {
      _HeroAvatars[i]->Setup(game->heroes()[i].get());
    }
  }
  return story ? story->princessSaved
               : game && game->gameVariables()->GetGlobalQuestVariable_Bool("princess_protected");
}

void Final::OnUpdate() {
  UI::Update();
  m_lightManager.ManualUpdate(_LightingPoint->position());
}

void Final::UI_LoadMainMenu() {
  if (App::state() != App::State::NonGameScene) return;
  if (!m_isReplay) App::Save();  // stores that the ending has been seen: otherwise it would be shown again
  App::LoadMainMenu();
}

}  // namespace rpg::ui
