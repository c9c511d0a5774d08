#include <array>
#include <functional>
#include <span>

#include "engine/object_helper.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/bosses.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "levels/gameplay/gameplay.h"
#include "net/net_server.h"
#include "runtime/render/camera.h"
#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/joystick.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/game_item_object.h"
#include "stage/margin_note.h"
#include "ui/hud/hud.h"
#include "ui/hud/items/quick_panel.h"
#include "ui/hud/players/fading.h"
#include "ui/hud/players/outcry.h"
#include "ui/hud/players/party.h"
#include "ui/hud/players/player.h"
#include "ui/hud/tasks/fight_line.h"
#include "ui/menus/hero_customisation_textures.h"
#include "world/interaction/hio_npc.h"

namespace rpg::ui {

using vald::engine::ObjectHelper;

namespace {

// The screen positions of heroes and nearby creatures: feet, middle and head. For a boss also the shoulders, and the
// stars above him.
struct FighterPixels {
  std::array<rt::Vec3, GlobalParams::MAX_PLAYERS> heroes;
  std::array<rt::Vec2, 96> pixels;  // enough for 32 fighters; in a larger crowd the rest doesn't matter
  std::size_t heroCount = 0, count = 0;

  explicit FighterPixels(const rt::Camera& camera) {
    for (const auto& hero : App::game()->localHeroes())
      if (auto* figure = hero->alive() ? gameobject::GameItemObject::GetByLOID(hero->instanceID()) : nullptr)
        if (heroCount < heroes.size()) Add(camera, heroes[heroCount++] = figure->transform().position());
    auto addCreature = [&](gameobject::GameItemObject& object) {
      if (!object.itemID().starts_with("enemy_") || !object.object().activeInHierarchy()) return;
      const rt::Vec3 at = object.transform().position();
      const bool boss = location::IsBoss(object.gameItem().get());
      if (!IsNearHero(at, boss ? kBossNearDistance : kNearDistance)) return;
      Add(camera, at);
      if (boss)
        for (const rt::Vec3& part : {rt::Vec3{-0.8f, 0, 0}, {0.8f, 0, 0}, {0, 1.6f, 0}}) Add(camera, at + part);
    };
    gameobject::GameItemObject::EnumAllGIOs(std::ref(addCreature));
  }

  std::span<const rt::Vec2> all() const { return {pixels.data(), count}; }

 private:
  static constexpr float kNearDistance = 6, kBossNearDistance = 12;  // metres

  bool IsNearHero(rt::Vec3 at, float near) const {
    return std::ranges::any_of(std::span(heroes.data(), heroCount),
                               [&](rt::Vec3 hero) { return rt::Distance(hero, at) < near; });
  }
  void Add(const rt::Camera& camera, rt::Vec3 feet) {
    for (float height : {0.0f, 0.7f, 1.4f}) {
      if (count == pixels.size()) return;
      const rt::Vec3 pixel = camera.WorldToScreen(feet + rt::kUp * height);
      pixels[count++] = {pixel.x, pixel.y};
    }
  }
};

// The screen positions of characters with a quest sign, from the feet up to the sign.
std::vector<rt::Vec2> QuestSignPixels(const rt::Camera& camera) {
  std::vector<rt::Vec2> pixels;
  for (const gameobject::HIO_NPC* npc : rt::World::current().All<gameobject::HIO_NPC>()) {
    if (!npc->needInteraction()) continue;
    for (float height : {0.0f, 0.7f, 1.4f, 2.1f, 2.7f}) {
      const rt::Vec3 pixel = camera.WorldToScreen(npc->transform().position() + rt::kUp * height);
      pixels.push_back({pixel.x, pixel.y});
    }
  }
  return pixels;
}

// Keeps the note below the portraits. More players may join while it is visible.
void PlaceUnder(rt::Rect& portraits, rt::Rect& note) {
  constexpr float kGap = 20;  // units
  const float under = portraits.size().y + kGap;
  if (note._Margin.y < under) note.SetPlace(note._Place, {note._Margin.x, under});
}

}  // namespace

void HUD::InitMobileControls() {
  if (App::isTouchMode() && !App::isCouch())
    m_mobileControls = vald::engine::Platform::iPad() ? &_MobileControlsTablet : &_MobileControls;
  for (MobileControls* layout : {&_MobileControls, &_MobileControlsTablet})
    if (!m_mobileControls || layout->_Root != m_mobileControls->_Root) ObjectHelper::DestroyImmediate(layout->_Root);
  if (!m_mobileControls) return;

  MobileControls& controls = *m_mobileControls;
  // Scales up the boxes of dialogues, and keeps their lower edge in place.
  if (auto* boxes = _DialogsObject ? _DialogsObject->Get<rt::Rect>() : nullptr) {
    boxes->transform().SetLocalScale({controls._Scale, controls._Scale, 1});
    boxes->SetPlace(boxes->_Place, boxes->_Margin + rt::Vec2{0, boxes->size().y * (controls._Scale - 1) / 2});
  }
  Show(controls._Root, true);
  if (controls._Joystick)
    controls._Joystick->onChange.Add(this, [this](rt::Vec2 direction) {
      if (m_game) m_game->OnJoystick(direction);
    });
  controls.ApplySettings();
  if (_PauseWindow) _PauseWindow->onClose.Add(this, [&controls](Window&) { controls.ApplySettings(); });

  Player& first = *_Players.at(0);
  first.gamepadQuickPanel = std::exchange(first._QuickPanel, controls._QuickPanel);
  Show(first.gamepadQuickPanel, false);

  if (!App::isCoop()) ObjectHelper::DestroyImmediate(controls._SocialButtons);
  // These buttons stay visible when the other controls are hidden.
  if (const Element& buttons = controls._SocialButtons)
    buttons->transform().SetParent(buttons->transform().parent()->parent());
}

void HUD::InitPlayers() {
  m_fightLine = object().GetInChildren<FightLine>();
  bool couch = App::isCouch();
  ObjectHelper::DestroyImmediate(couch ? _DefaultGameHUD : _CounchGameHUD);
  Show(couch ? _CounchGameHUD : _DefaultGameHUD, true);
  m_mapButtonEffect = couch ? _CouchMapButtonEffect : _MapButtonEffect;
  m_players = couch ? _CouchPlayers : _Players;
  for (std::size_t i = 0; i < App::game()->localHeroes().size(); ++i) {
    Player& player = *m_players.at(i);
    for (const Ref<QuickPanel>& panel : {player._QuickPanel, player.gamepadQuickPanel}) {
      if (!panel) continue;
      // On a couch, only the slots of the player with the mouse accept clicks.
      const IInputActions* input = GameInput::GetPlayerInput(int(i));
      panel->_NotInteractable |= couch && input && input->mode() == InputActionsMode::ControllerOnly;
      panel->Init();
      panel->onPressSkill = [this, &player](int index) { m_game->UseSkill(index, player.hero->instanceID()); };
    }
  }
  RebuildPlayers();
}

void HUD::RebuildPlayers() {
  auto party = PartyInOrder();
  for (std::size_t i = 0; i < m_players.size(); ++i)
    if (i < party.size()) m_players[i]->Setup(int(i), party[i], _CoopIndicators);
    else m_players[i]->Clear();
}

void HUD::UpdatePlayers(float dt) {
  // A hero leaves the game model only when all earlier events of his player have been processed.
  auto hasLeft = [](const Ref<Player>& player) {
    return player->hero && !App::game()->GetHero(player->hero->instanceID());
  };
  if (App::isCoop() && std::ranges::any_of(m_players, hasLeft)) RebuildPlayers();

  if (m_badConnectionTimer) {
    Show(_BadConnection, App::server().badConnection());
    m_badConnectionTimer.Reset(1);
  }
  if (m_mobileControls)
    m_mobileControls->Update(m_touchProcessor.touchCount() > 0, GameInput::isGamepadPresent(), dt,
                             m_players[0]->gamepadQuickPanel);

  const auto& outcries = rt::World::current().All<Outcry>();
  const bool bossNear = m_fightLine && m_fightLine->shown();
  if (heroCamera() && (App::isCouch() || !outcries.empty() || bossNear)) {
    const FighterPixels fighters(*heroCamera());
    for (Outcry* cry : outcries) cry->FadeOverFighters(fighters.all(), dt);
    if (bossNear) m_fightLine->FadeOverFighters(fighters.all(), dt);
    if (App::isCouch()) FadeCouchPanels(fighters.all(), dt);
  }
  if (App::isCoop() && heroCamera()) {
    const std::vector<rt::Vec2> questSigns = QuestSignPixels(*heroCamera());
    for (const Ref<Player>& partner : std::span(m_players).subspan(1))
      if (partner->hero) FadeOver(partner->object(), questSigns, dt);
  }
  if (MarginNote* note = MarginNote::shown(); note && !App::isCouch())
    PlaceUnder(*m_players[0]->transform().parent()->Get<rt::Rect>(), *note->_Card->Get<rt::Rect>());

  for (const Ref<Player>& player : m_players) {
    if (!player->hero || !player->Refresh() || player->hero->alive()) continue;
    if (!App::isCoop() || player->hero == App::game()->firstHero()) CloseHeroWindows();
  }
}

void HUD::FadeCouchPanels(std::span<const rt::Vec2> fighters, float dt) {
  constexpr int kPanelsShownInDialog = 2;  // panels that stay visible during a dialogue, which covers the lower ones
  for (int i = 0; const Ref<Player>& player : m_players)
    if (i++ >= kPanelsShownInDialog && state() == State::Dialog) FadeTo(0, player->object(), dt);
    else if (player->hero) FadeOver(player->object(), fighters, dt);
  if (MarginNote* note = MarginNote::shown()) FadeOver(*note->_Card, fighters, dt);
}

HUD::Player* HUD::GetPlayer(Text heroID) const {
  for (const Ref<Player>& player : m_players)
    if (player->hero && player->hero->instanceID() == heroID) return player.get();
  return nullptr;
}

// Lets the item's icon fly from above the hero's head to the portrait.
void HUD::AddResourceAnim(const std::shared_ptr<gameitem::GameItem>& item, int amount, Text heroID) {
  Player* player = GetPlayer(heroID);
  auto* hero = App::game()->onLocation() ? App::game()->location()->GetObject(heroID) : nullptr;
  if (!item || !player || !player->_ItemFlyPoint || !hero || !heroCamera()) return;
  rt::Vec3 pixel = heroCamera()->WorldToScreen(hero->transform().position.asVector() + rt::kUp);
  _Canvas->rect().LayOut();
  m_itemAnims.Launch(*item, amount, FlyingIcons::IconCountForPickUp(amount), _Canvas->ScreenToWorld({pixel.x, pixel.y}),
                     player->_ItemFlyPoint->position(), _Canvas->transform());
}

void HUD::OnUpdateHeroHead(const ev::M2A_UpdateHeroHead&) {
  HeroCustomisationTextures::Heroes heroes;
  for (const Ref<Player>& player : m_players)
    if (player->hero) heroes.emplace_back(player->hero, player->playerIndex);
  HeroCustomisationTextures::ReinitForHeroes(heroes, App::game()->heroHeadIndex());
  for (const Ref<Player>& player : m_players) player->UpdateIcon();
}

void HUD::OnDead(const ev::S2S_Dead& e) {
  if (Player* player = GetPlayer(e.receiver()); player && App::isCouch()) player->ShowDead(true);
}

void HUD::OnHeroEntered(const ev::M2A_OnTriggerEnter& e) {
  if (Player* player = GetPlayer(e->loid)) player->OnTrigger(e.receiver(), true);
}

void HUD::OnHeroLeft(const ev::M2A_OnTriggerExit& e) {
  if (Player* player = GetPlayer(e->loid)) player->OnTrigger(e.receiver(), false);
}

void HUD::OnAction(bool on) {
  m_game->OnAction(on);
}

void HUD::UI_Block(bool on) {
  m_game->Block(on);
}

void HUD::Dig() {
  m_game->Dig();
}

}  // namespace rpg::ui
