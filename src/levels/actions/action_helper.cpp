#include "levels/actions/action_helper.h"

#include "characters/hero/hero.h"
#include "data/game_item_manager.h"
#include "engine/effects/auto_effect.h"
#include "engine/platform_store.h"
#include "engine/sound/music_manager.h"
#include "engine/sound/sound.h"
#include "foundation/url.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "levels/gameplay/gameplay.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/scene/world.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/build_settings.h"
#include "shell/client_events.h"
#include "stage/auto_effect_rpg.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/ui.h"
#include "world/interaction/hio_state_machine.h"

namespace {

// The name of the function, and the key of the page's address in the build settings.
constexpr std::pair<std::string_view, std::string_view> kPages[] = {
    {"OpenThornquillSite", "TQ_SITE_URL"},
    {"OpenThornquillSubscribeForNews", "TQ_SUBSCRIBE_FOR_NEWS_URL"},
    {"OpenThornquillNews", "TQ_SUBSCRIBE_FOR_NEWS_URL"},
    {"OpenThornquillForum", "TQ_SUBSCRIBE_FOR_NEWS_URL"},
    {"OpenThornquillStore", "TQ_IOS_STORE_URL"},
    {"OpenThornquillSteamPage", "TQ_STEAM_STORE_URL"},
    {"OpenValdrinSite", "_VALDRIN_SITE_URL"},
    {"OpenValdrinVKPage", "_VALDRIN_VK_URL"},
    {"OpenValdrinFacebookPage", "_VALDRIN_FACEBOOK_URL"},
    {"OpenValdrinInstagramPage", "_VALDRIN_INSTAGRAM_URL"},
    {"OpenValdrinTwitterPage", "_VALDRIN_TWITTER_URL"},
    {"OpenValdrinYouTubePage", "_VALDRIN_YOUTUBE_URL"},
    {"OpenValdrinDiscord", "_VALDRIN_DISCORD_URL"},
    {"OpenValdrinPrivacy", "_VALDRIN_PRIVACY_URL"},
    {"OpenValdrinTerms", "_VALDRIN_TERMS_URL"},
};

}  // namespace

template <std::size_t kPage>
void rpg::ActionHelper::OpenPage() {
  GameHelpers::OpenPage(kPages[kPage].second);
}

RT_DESCRIBE(rpg::ActionHelper) {
  RT_CALL(CreateEffect, CreateEffectLocal, Destroy, Play3DSound, PlayMusic, OverrideLightsPoint, Path_MoveToPoint,
          GetUpHero, CreateGameItem, DeleteFromLocation, SetSMState, SendQuestEvent, SendGameEvent_Damage,
          SetClientEventParam, SendClientEvent, LoadTutorial, LoadTavern, SetAlphaForChildren, BuildNavigation_Vertical,
          SelectControl, OpenAchievements, OpenURL, OpenUrl, OpenThornquillRateUsPage);
  type.call("OpenThornquillPromoPage", &ActionHelper::OpenThornquillRateUsPage);
  RT_CALL(MailUs);
  [&]<std::size_t... kPage>(std::index_sequence<kPage...>) {
    (type.call(kPages[kPage].first, &ActionHelper::OpenPage<kPage>), ...);
  }
  (std::make_index_sequence<std::size(kPages)>());
}

namespace rpg {

namespace TQEvents = game::TQEvents;
using gameobject::GameItemObject;

// --- the scene

void ActionHelper::CreateEffect(const rt::Ref<rt::SceneObject>& effect) {
  if (!effect) return;
  if (auto* labelled = effect->Get<AutoEffectRPG>()) AutoEffectRPG::Create(labelled, &transform());
  else AutoEffect::Create(effect->Get<AutoEffect>(), &transform());
}

void ActionHelper::CreateEffectLocal(const rt::Ref<rt::SceneObject>& effect) {
  if (effect) AutoEffect::CreateParented(effect->Get<AutoEffect>(), &transform());
}

void ActionHelper::Destroy(const rt::Value& argument) {
  if (auto* other = argument.GetIf<rt::Ref<rt::Object>>()) rt::Destroy(other->get());
  else rt::Destroy(&object(), argument.GetOr(0.0f));
}

void ActionHelper::Play3DSound(const rt::Ref<rt::AudioClip>& clip) {
  Sound::PlaySoundAtPoint(clip.get(), transform().position());
}

void ActionHelper::PlayMusic(const rt::Ref<rt::AudioClip>& clip) {
  MusicManager::PlayMusic(clip.get(), 1, 1, true);
}

void ActionHelper::OverrideLightsPoint(const rt::Ref<rt::Transform>& point) {
  for (Gameplay* gameplay : rt::World::current().All<Gameplay>()) gameplay->OverrideLightsPoint(point);
}

void ActionHelper::Path_MoveToPoint(const rt::Ref<rt::Transform>& t) {
  auto* agent = Get<rt::NavAgent>();
  if (rt::NavPath path; agent && t && agent->FindPath(t->position(), path)) {
    agent->SetPath(path);
    agent->SetStopped(false);
  }
}

void ActionHelper::GetUpHero() {
  if (auto* hero = App::game() ? GameItemObject::GetByLOID<gameobject::Hero>(App::game()->firstHeroID()) : nullptr)
    hero->GetUp();
}

// --- the game

void ActionHelper::CreateGameItem(Text itemID) {
  auto item = gameitem::GameItemManager::CreateGameItem(itemID);
  if (!item || !App::game() || !App::game()->onLocation()) return;
  game::Game::SendGameItemAdded(App::game()->location()->AddRuntimeObject(item, game::Transformation(transform())));
}

void ActionHelper::DeleteFromLocation(const rt::Ref<GameItemObject>& gio) {
  if (App::isMaster() && gio && App::game()) App::game()->RemoveFromLocation(gio->loid());
}

void ActionHelper::SetSMState(Text state) {
  if (auto* machine = Get<gameobject::HIO_StateMachine>(); machine && App::isMaster())
    TQEvents::SendM2M_SMSetState(machine->loid(), state);
}

void ActionHelper::SendQuestEvent(Text eventName) {
  TQEvents::SendM2M_QuestEvent(eventName);
}

void ActionHelper::SendGameEvent_Damage(float) {
  if (auto* gio = Get<GameItemObject>()) TQEvents::SendA2A_Die(gio->loid(), game::DamageType::Hit);
}

void ActionHelper::SendClientEvent(Text eventName) {
  std::string param = std::exchange(m_param, {});
  ClientEvents::SendEvent(eventName, param.empty() ? rt::Value() : rt::Value(param));
}

void ActionHelper::LoadTutorial() {
  App::LoadTutorial();
}

void ActionHelper::LoadTavern() {
  App::LoadTavern(true);
}

// --- the screen

void ActionHelper::SetAlphaForChildren(float alpha) {
  for (auto* image : object().GetAllInChildren<rt::Image>(false)) image->_Color.a = alpha;
  for (auto* text : object().GetAllInChildren<rt::Text>(false)) {
    rt::Color color = text->color();
    color.a = alpha;
    text->SetColor(color);
  }
}

void ActionHelper::BuildNavigation_Vertical(const rt::Ref<rt::SceneObject>& go) {
  ui::NavigationBuilder::BuildNavigation(go, ui::NavigationBuilder::NavigationMode::Vertical, false);
}

void ActionHelper::SelectControl(const rt::Ref<rt::Control>& s) {
  if (s) ui::UI::Select(rt::Ref<rt::SceneObject>(&s->object()));
}

void ActionHelper::OpenAchievements() {
  GameHelpers::OpenAchievements();
}

// --- outside the game

void ActionHelper::OpenURL(Text url) {
  vald::Url::Open(std::string(url));
}

// Escapes all characters except those that separate the parts of an address: with an escaped ":" behind the scheme, the
// address couldn't be opened.
void ActionHelper::OpenUrl(Text url) {
  std::string escaped;
  for (char sign : url)
    escaped += Text(":/?#&=@").find(sign) == Text::npos ? vald::Url::EscapeURL({&sign, 1}) : std::string(1, sign);
  vald::Url::Open(escaped);
}

void ActionHelper::OpenThornquillRateUsPage() {
  vald::utils::PlatformStore::RequestStoreReview();
}

void ActionHelper::MailUs() {
  vald::Url::Open(fmt::format("mailto:{}?subject={}", BuildSettings::Get("SUPPORT_EMAIL"),
                              vald::Url::EscapeURL(GlobalParams::gameName)));
}

}  // namespace rpg
