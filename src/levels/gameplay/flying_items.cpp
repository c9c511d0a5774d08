#include "levels/gameplay/flying_items.h"

#include "characters/hero/hero.h"
#include "data/game_item_manager.h"
#include "engine/random_extension.h"
#include "engine/sound/sound.h"
#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/location/markers.h"
#include "levels/gameplay/gameplay.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"
#include "stage/object_creator.h"
#include "world/drops/drop_object.h"
#include "world/effects/loosed_item.h"
#include "world/interaction/hero_interaction_object.h"

namespace rpg {

using gameobject::DropObject;
using gameobject::GameItemObject;
using rt::Vec3;
using vald::math::Random;
using DropType = FlyingItems::DropParams::DropType;
using Heroes = std::span<const Gameplay::HeroData>;

namespace {

constexpr float kRiseSeconds = FlyingItems::BONUS_DROP_HALF_FLY_TIME,
                kFlightHeight = FlyingItems::BONUS_DROP_DROP_FLY_HEIGHT;
constexpr float kGravity = -2 * kFlightHeight / (kRiseSeconds * kRiseSeconds),
                kStartSpeed = 2 * kFlightHeight / kRiseSeconds;

bool IsShortPath(Vec3 from, Vec3 to) {
  return NavMeshHelpers::IsPathExist(from, to, NavMeshAreas::heroWalkableMask(),
                                     FlyingItems::BONUS_DROP_MAX_PATH_LENGTH);
}

bool AnyHero(Heroes heroes, auto test) {
  return std::ranges::any_of(heroes, [&](const Gameplay::HeroData& hd) { return hd.valid() && test(*hd.hero); });
}

// Asks for the item inside the drop: the drops themselves all have the same item id.
bool HoldsQuestItem(const GameItemObject& item) {
  const location::Drop* drop = item.behavior() ? item.behavior()->asDrop() : nullptr;
  return drop && drop->dropItem && game::Game::IsQuestItem(drop->dropItem->itemID());
}

// Quest items land at the nearest living hero of this machine, so that nobody misses them. If none lives, they land
// where they are dropped: then a guest has opened the chest, and stands there.
Vec3 FindQuestItemPlace(Heroes heroes, Vec3 dropPos) {
  Vec3 place = dropPos;
  float nearest = INFINITY;
  for (const Gameplay::HeroData& hd : heroes) {
    float distance = hd.valid() && hd.hero->alive() ? (hd.transform->position() - dropPos).LengthSquared() : INFINITY;
    if (distance < nearest) nearest = distance, place = hd.transform->position();
  }
  return place;
}

// Prefers a place that a hero can walk to, but where no hero would pick up the drop before the player has seen it.
Vec3 FindPlace(Heroes heroes, const DropObject* drop, Vec3 dropPos, Vec3 dropDir, DropType dropType, float multiplier) {
  struct DropTry {
    bool actual = false;
    Vec3 pos;
    bool pickable = false, hasPath = false;
  };
  auto heroReaches = [&](Vec3 place) {
    return AnyHero(heroes,
                   [&](const gameobject::Hero& hero) { return IsShortPath(hero.transform().position(), place); });
  };
  const bool reachable = dropType == DropType::Chest || heroReaches(dropPos);
  const Vec3 ahead = Vec3{dropDir.x, 0, dropDir.z}.Normalized();
  const float baseAngle = Random::Default.NextSym(ahead == Vec3{} ? 30.0f : 15.0f);

  std::array<DropTry, FlyingItems::BONUS_DROP_SEEK_TRY> tries;
  for (int i = 0; i < std::ssize(tries); ++i) {
    const int eighthTurns = i % 2 == 0 ? i / 2 : -(i + 1) / 2;
    float distance = Random::Default.Next(FlyingItems::BONUS_DROP_MIN_DISTANCE, FlyingItems::BONUS_DROP_MAX_DISTANCE);
    Vec3 candidate =
        dropPos + rt::Quat::Euler(0, baseAngle + 45.0f * float(eighthTurns), 0) * ahead * distance * multiplier;
    rt::NavHit hit;
    if (!rt::Navigation::FindGround(candidate, FlyingItems::BONUS_DROP_SEEK_AREA, NavMeshAreas::heroWalkableMask(),
                                    hit))
      continue;
    auto picks = [&](const gameobject::Hero& hero) {
      return hero.IsPickable(hit.position, drop->_PickTrigger->radius());
    };
    DropTry& attempt = tries[std::size_t(i)];
    attempt = {.actual = true,
               .pos = hit.position,
               .pickable = drop && drop->_PickTrigger && AnyHero(heroes, picks),
               .hasPath = reachable ? heroReaches(hit.position) : IsShortPath(dropPos, hit.position)};
    if (attempt.hasPath && !attempt.pickable) return attempt.pos;
  }
  for (bool DropTry::*virtue : {&DropTry::pickable, &DropTry::hasPath, &DropTry::actual})
    if (auto found = std::ranges::find(tries, true, virtue); found != tries.end()) return found->pos;
  return dropPos;
}

// Sends the landing place, so that the drop lands in the same place for everybody.
void SyncLandingPlace(const GameItemObject& item, const FlyingItems::DropParams& p, Vec3 downPos) {
  using Params = game::TQEvents::ItemDroppedParams;
  location::Drop* drop = item.behavior() ? item.behavior()->asDrop() : nullptr;
  if (!drop) return;
  App::game()->OnDropSent(item.loid());
  Params dropped{.amount = drop->dropAmount,
                 .position = p.position,
                 .downPos = game::Position(downPos),
                 .dropSequenceIndex = p.dropSequenceIndex};
  game::TQEvents::SetGameItemParameter(drop->dropItem, dropped.gameItem, dropped.itemID);
  if (p.playSound) dropped.flags |= Params::PlaySound;
  if (p.dropType == DropType::Chest) dropped.flags |= Params::Chest;
  if (!drop->meantFor.empty()) dropped.flags |= Params::Gift;
  game::TQEvents::SendA2O_ItemDropped(item.loid(), std::move(dropped));
}

}  // namespace

void FlyingItems::TakeNewDrops(const Gameplay& gameplay) {
  for (const auto& [loid, params] : m_dropEvents) DropGameItem(gameplay, loid, params);
  m_dropEvents.clear();
  m_dropEvents.swap(m_dropEvents2);
}

void FlyingItems::Update(float dt) {
  ProcessBonuses(dt);
  ProcessLooses(dt);
}

void FlyingItems::Flight::Advance(float dt) {
  if (startDelay > 0 && (startDelay -= dt) > 0) return;
  if (!std::exchange(onDrop, true)) {
    gameObject->SetActive(true);
    Sound::PlaySoundAtPoint(sound.get(), startPos);
  }
  time += dt;
  if (gameObject)
    gameObject->transform().SetPosition(startPos + startVelocity * time + rt::kUp * (g * time * time / 2));
}

// --- drops

void FlyingItems::OnDropEvent(const std::string& loid, const DropParams& p) {
  GameItemObject* item = GameItemObject::GetByLOID(loid);
  if (!item) return;
  item->object().SetActive(false);
  m_dropEvents2.emplace_back(loid, p);
}

void FlyingItems::DropGameItem(const Gameplay& gameplay, const std::string& loid, const DropParams& p) {
  Vec3 direction = p.dropDir.isZero() ? vald::engine::RandomExtension::NextDir3(Random::Default) : p.dropDir.asVector();
  const bool fromChest = p.dropType == DropType::Chest;
  const float multiplier = fromChest ? 1.7f : p.dropType == DropType::HeroDrop ? 1.5f : 1;
  GameItemObject* item = GameItemObject::GetByLOID(loid);
  if (!item) return;
  item->object().SetActive(true);  // an object that has never been active initialises itself only now

  BonusDrop& b = Drop(gameplay, *item, p.position.asVector(), direction, p.dropType, multiplier, p.downPos.asVector());
  b.startDelay = (fromChest ? 0.5f : 0) + float(p.dropSequenceIndex) * BONUS_DROP_SEQUENCE_DELAY;
  if (p.playSound) b.sound = GlobalParams::game().dropSound;
  if (p.sendOther && App::isCoop()) SyncLandingPlace(*item, p, b.downPos);
}

auto FlyingItems::Drop(const Gameplay& gameplay, GameItemObject& item, Vec3 dropPos, Vec3 dropDir, DropType dropType,
                       float distanceMultiplier, Vec3 downPos) -> BonusDrop& {
  const bool chosen = downPos != Vec3{};  // the peer that dropped the item has chosen the place
  if (!chosen && HoldsQuestItem(item)) downPos = FindQuestItemPlace(gameplay.localHeroes(), dropPos);
  else if (!chosen) {
    downPos = FindPlace(gameplay.localHeroes(), item.Get<DropObject>(), dropPos, dropDir, dropType, distanceMultiplier);
    downPos.x += Random::Default.NextSym(BONUS_DROP_POS_RANDOM);
    downPos.z += Random::Default.NextSym(BONUS_DROP_POS_RANDOM);
  }

  BonusDrop& b = m_bonuses.emplace_back();
  b.item = &item;
  b.gameObject = &item.object();
  b.startPos = dropPos;
  b.downPos = downPos;
  b.g = kGravity;
  b.duration = kRiseSeconds + std::sqrt(std::abs(2 * (dropPos.y + kFlightHeight - downPos.y) / kGravity));
  b.startVelocity = {(downPos.x - dropPos.x) / b.duration, kStartSpeed, (downPos.z - dropPos.z) / b.duration};
  item.transform().SetPosition(downPos);
  item.UpdatePosition();  // The model has the drop at its landing place at once: late joiners don't see the flight.
  item.transform().SetPosition(dropPos);
  b.SetPickable(false);
  item.object().SetActive(false);
  return b;
}

void FlyingItems::BonusDrop::SetPickable(bool pickable) const {
  if (auto* drop = item->Get<DropObject>()) drop->SetPickable(pickable);
  if (auto* hio = item->Get<gameobject::HeroInteractionObject>()) hio->SetSelectable(pickable);
}

void FlyingItems::ProcessBonuses(float dt) {
  for (BonusDrop& b : m_bonuses) {
    if (b.item) b.Advance(dt);
    if (!b.item || !b.isOver()) continue;
    b.item->transform().SetPosition(b.downPos);
    b.item->UpdatePosition();
    b.SetPickable(true);
  }
  std::erase_if(m_bonuses, [](const BonusDrop& b) { return !b.item || b.isOver(); });
}

// --- losses

void FlyingItems::OnLooseItem(Vec3 heroPos, const game::TQEvents::ItemLoosedParams& p) {
  constexpr float kDuration = 0.5f;  // seconds
  constexpr std::size_t kMaxLoosedItems = 200;
  if (m_loosedItems.size() >= kMaxLoosedItems) return;
  auto item = gameitem::GameItemManager::CreateGameItem(p.itemID);
  auto* effect = item ? ObjectCreator::CreateLoosedItem<gameobject::LoosedItem>() : nullptr;
  if (!effect) return;
  m_loosedItems.push_back({.gameObject = &effect->object(),
                           .startPos = heroPos,
                           .startVelocity = {0, 8, 0},
                           .g = 1,
                           .duration = kDuration,
                           .startDelay = float(p.sequenceIndex) * ITEM_LOOSE_SEQUENCE_DELAY,
                           .sound = p.playSound ? GlobalParams::game().dropSound : nullptr});
  effect->object().SetActive(false);
  effect->SetItem(item.get(), p.amount, kDuration * 0.9f);
  effect->transform().SetPosition(heroPos);
}

void FlyingItems::ProcessLooses(float dt) {
  for (LoosedItem& lost : m_loosedItems) {
    if (lost.gameObject) lost.Advance(dt);
    if (lost.isOver()) rt::Destroy(lost.gameObject.get());
  }
  std::erase_if(m_loosedItems, [](const LoosedItem& lost) { return !lost.gameObject || lost.isOver(); });
}

}  // namespace rpg
