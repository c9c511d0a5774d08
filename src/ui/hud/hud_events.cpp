#include "data/game_item_manager.h"
#include "data/localization.h"
#include "engine/android.h"
#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "net/coop.h"
#include "quests/nodes/task_nodes.h"
#include "quests/quest_system.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_clip.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/margin_note.h"
#include "stage/object_creator.h"
#include "stage/shop_params.h"
#include "ui/framework/text_format.h"
#include "ui/hud/hud.h"
#include "ui/hud/items/chest_window.h"
#include "ui/hud/notices/achievement_unlocked.h"
#include "ui/hud/results/death_windows.h"
#include "ui/hud/shop/shop_goods.h"
#include "ui/hud/shop/shop_window.h"

namespace rpg::ui {

using game::GameEvents;

namespace {

void PopHUDEvents(std::string_view name, const ClientEvents::EventHandler& handler) {
  ClientEvents::PopEvents(HUD::EVENT_HANDLER_NAME, name, handler);
}

// An event has its item either as an object or as an id.
std::shared_ptr<gameitem::GameItem> ItemOf(const auto& data) {
  return data.gameItem ? data.gameItem : gameitem::GameItemManager::CreateGameItem(data.itemID);
}

}  // namespace

// All these subscriptions end with the HUD.
void HUD::Subscribe() {
  ClientEvents::Subscribe(
      EVENT_HANDLER_NAME,
      {"notification", "answer", "open_shop", "open_storage", "show_survival_wave_window", "hide_survival_wave_window",
       "show_survival_wave_complete_window", "hide_survival_wave_complete_window", "show_survival_win_window",
       "show_gfcitadel_death_window", "appearGameHUD", "exitLocation"});

  GameEvents::Subscribe<&HUD::BeginDialog, &HUD::SetSpeech, &HUD::OnGiveItem, &HUD::OnDialogNext, &HUD::EndDialog,
                        &HUD::OnTaskGot, &HUD::OnTaskComplete, &HUD::OnTaskSetPointer, &HUD::OnCloseTasks,
                        &HUD::OnUpdateHeroHead, &HUD::OnDead, &HUD::OnHeroEntered, &HUD::OnHeroLeft, &HUD::OnDeathShown,
                        &HUD::OnExitLocation, &HUD::OnPlayCutscene, &HUD::OnPutToBackpack, &HUD::OnItemPicked,
                        &HUD::OnActivate, &HUD::OnSecretFound, &HUD::OnBackpackFull>(this);

  if (Social* social = App::social())
    social->onAchievementUnlocked.Add(this, [this](const std::string& id) { OnAchievementUnlocked(id); });
  if (Coop* coop = App::coop()) coop->onPlayerReady.Add(this, [this](const Coop::IPlayer&) { RebuildPlayers(); });
}

// --- requests from the level and its objects

void HUD::UpdateNotifications(float dt) {
  PopHUDEvents("notification", [this](const rt::Value& text) { AddNotification(text.text()); });
  PopHUDEvents("answer", [this](const rt::Value& text) {
    m_notifications.Add({.text = std::string(text.text()), .answer = true});
  });
  if (_Notification) m_notifications.ShowNext(*_Notification, dt, topWindow() != nullptr);
}

void HUD::PopRequests() {
  if (m_locationHasShops)
    PopHUDEvents("open_shop", [this](const rt::Value& data) {
      if (auto params = data.Shared<ShopParams>()) OpenShop(*params);
    });
  if (m_locationHasChests)
    PopHUDEvents("open_storage", [this](const rt::Value& heroID) {
      if (!topWindow()) OpenWindow(_ChestWindow, std::string(heroID.text()));
    });

  game::Game& game = *App::game();
  if (game.currentLocationSurvival()) {
    PopSurvivalRequests();
  } else if (game.currentLocationGFCitadel()) {
    PopHUDEvents("show_gfcitadel_death_window", [this](const rt::Value&) {
      m_openWindows.CloseAll();
      OpenForFirstHero(_DeathWindowGFCitadel);
    });
  } else if (game.currentLocationID() == game::Game::tutorialLocationID) {
    PopHUDEvents("appearGameHUD", [this](const rt::Value&) {
      if (!std::exchange(m_hudVisible, true) && _GameHUDAnimator) _GameHUDAnimator->Play("Appear");
    });
  }
}

void HUD::PopSurvivalRequests() {
  auto banner = [](Text show, Text hide, const Ref<SurvivalWaveWindow>& window) {
    if (!window) return;
    PopHUDEvents(show, [&window](const rt::Value& wave) {
      window->SetWaveNumber(wave.GetOr(0));
      window->OpenWindow();  // takes no input, so an open window keeps it
    });
    PopHUDEvents(hide, [&window](const rt::Value&) { window->CloseWindow(); });
  };
  banner("show_survival_wave_window", "hide_survival_wave_window", _SurvivalWaveWindow);
  banner("show_survival_wave_complete_window", "hide_survival_wave_complete_window", _SurvivalWaveCompleteWindow);
  PopHUDEvents("show_survival_win_window", [this](const rt::Value& thenLeave) {
    OpenForFirstHero(_SurvivalWinWindow);
    if (_SurvivalWinWindow && thenLeave.GetOr(false))
      _SurvivalWinWindow->onClose.Add(this, [this](Window&) {
        SaveBeforeLeaving();  // The points since the last wave count for the best score, too.
        App::LoadMainMenu();
      });
  });
}

void HUD::OpenShop(const ShopParams& params) {
  auto hero = App::game()->GetLocalHero(params.heroID);
  auto goods = ShopGoods(params.shopName, *App::game()->gameVariables());
  if (!hero || !goods || !_ShopWindow || topWindow()) return;
  _ShopWindow->Reset(hero, std::move(*goods), params);
  if (params.shopName == "worker") _ShopWindow->AddHeroBackpackUpgrade();
  OpenWindow(_ShopWindow, params.heroID);
}

// --- game events

void HUD::OnBackpackFull(const ev::S2S_BackpackFull& e) {
  const int player = App::game()->GetLocalHeroIndex(e.receiver());
  if (player < 0) return;
  const std::string text = App::isCouch() ? FormatText(Localization::GetUIText("notif_backpack_of"), player + 1)
                                          : Localization::GetUIText("notif_backpack_full");
  m_notifications.Add({.text = text, .answer = true});
}

void HUD::OnPlayCutscene(const ev::M2A_PlayCutscene&) {
  PauseGame(true);
  if (_GameHUDAnimator) _GameHUDAnimator->SetTrigger("Off");
  m_onCutscene = true;
  // Online, another player may have started the cutscene.
  m_openWindows.CloseAll();
  if (MarginNote* note = MarginNote::shown()) Show(note->_Card, false);
}

void HUD::OnPutToBackpack(const ev::S2S_OnPutToBackpack& e) {
  if (!App::game()->IsLocalHero(e.receiver())) return;
  if (e->itemID.starts_with("item_map_")) Show(m_mapButtonEffect, true);
  if (!e->byInteraction) return;
  AddResourceAnim(ItemOf(e.data()), e->amount, e.receiver());
  if (e->type == gameitem::Hero::BackpackType::CampChest)
    m_notifications.Add({.text = std::string(Localization::GetUIText("notif_in_chest")), .answer = true});
}

void HUD::OnItemPicked(const ev::M2P_ItemPicked& e) {
  if (e->showPickedItem && App::game()->IsLocalHero(e.receiver()))
    AddResourceAnim(ItemOf(e.data()), e->amount, e.receiver());
}

void HUD::OnActivate(const ev::M2A_Activate& e) {
  auto* object = e.data() && App::game()->onLocation() ? App::game()->location()->GetObject(e.receiver()) : nullptr;
  if (object && object->behaviorType() == location::BehaviorType::iTreasure) Show(m_mapButtonEffect, true);
}

void HUD::OnSecretFound(const ev::M2A_OnSecretFound&) {
  AddNotification(Localization::GetUIText("notif_secred_found"));
  Sound::Play2DSound(_SecretFoundSound.get());
}

void HUD::OnTaskGot(const ev::M2A_TaskGot& e) {
  AddNotification(Localization::GetLocationText(e.data()));
  m_tasks.AddTask(e.receiver());
}

void HUD::OnTaskComplete(const ev::M2A_TaskComplete& e) {
  if (!e.data().empty())
    m_notifications.Add({Localization::GetLocationText(e.data()), NotificationData::IconType::Task});
  else if (auto* lost =
               dynamic_cast<questsystem::TaskNode*>(App::game()->questSystem()->GetNodeInChildren(e.receiver())))
    AddNotification(
        FormatText(Localization::GetUIText("notif_task_lost"), Localization::GetLocationText(lost->taskDescriptionID)));
  m_tasks.OnTaskComplete(e.receiver());
}

void HUD::OnTaskSetPointer(const ev::M2A_TaskSetPointer& e) {
  m_tasks.pointerObjectID = e.data();
}

void HUD::OnCloseTasks(const ev::M2A_CloseTasks& e) {
  m_tasks.CloseAllCompletedTaskForNPC(e.data());
}

void HUD::OnAchievementUnlocked(Text id) {
  if (vald::engine::platforms::Android::googlePlayAutentificated()) return;  // the service has a pop-up of its own
  auto* popup = ObjectCreator::CreateAchievementUnlocked<AchievementUnlocked>();
  if (!popup) return;
  popup->transform().SetParent(_AchievementPoint.get(), false);
  popup->Init(id);
}

}  // namespace rpg::ui
