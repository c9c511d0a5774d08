#pragma once

#include "game/events/tq_event_records.h"

namespace rt {
class AudioClip;
class SceneObject;
}  // namespace rt

namespace rpg {

class Gameplay;
namespace gameobject {
class GameItemObject;
}

// The part of Gameplay that makes drops fly to a place where heroes can pick them up, and lets items float up from the
// hero who loses them.
//
//   a drop: hidden -> a frame later, its landing place is chosen -> it waits its turn -> flies -> can be picked up
class FlyingItems {
 public:
  using DropParams = game::TQEvents::DropItemParams;

  // seconds and metres to the top of the flight
  static constexpr float BONUS_DROP_HALF_FLY_TIME = 0.4f, BONUS_DROP_DROP_FLY_HEIGHT = 2;
  static constexpr float BONUS_DROP_SEQUENCE_DELAY = 0.1f, ITEM_LOOSE_SEQUENCE_DELAY = 0.12f;  // seconds
  static constexpr int BONUS_DROP_SEEK_TRY = 8;
  static constexpr float BONUS_DROP_SEEK_AREA = 2, BONUS_DROP_MAX_PATH_LENGTH = 5;  // metres
  static constexpr float BONUS_DROP_MIN_DISTANCE = 1, BONUS_DROP_MAX_DISTANCE = 1.5f, BONUS_DROP_POS_RANDOM = 0.1f;

  void OnDropEvent(const std::string& loid, const DropParams& p);
  void OnLooseItem(rt::Vec3 heroPos, const game::TQEvents::ItemLoosedParams& p);
  void TakeNewDrops(const Gameplay& gameplay);  // chooses their landing places, and tells the others
  void Update(float dt);

 private:
  // An object in flight. It is hidden until `startDelay` is over.
  struct Flight {
    rt::Ref<rt::SceneObject> gameObject;
    rt::Vec3 startPos, startVelocity;
    float g = 0, duration = 0, startDelay = 0, time = 0;
    rt::Ref<rt::AudioClip> sound;
    bool onDrop = false;

    void Advance(float dt);
    bool isOver() const { return onDrop && time >= duration; }
  };
  using LoosedItem = Flight;
  struct BonusDrop : Flight {
    rt::Ref<gameobject::GameItemObject> item;
    rt::Vec3 downPos;

    void SetPickable(bool pickable) const;
  };
  using DropEvent = std::pair<std::string, DropParams>;

  void DropGameItem(const Gameplay& gameplay, const std::string& loid, const DropParams& p);
  BonusDrop& Drop(const Gameplay& gameplay, gameobject::GameItemObject& item, rt::Vec3 dropPos, rt::Vec3 dropDir,
                  DropParams::DropType dropType, float distanceMultiplier, rt::Vec3 downPos);
  void ProcessBonuses(float dt);
  void ProcessLooses(float dt);

  std::vector<DropEvent> m_dropEvents, m_dropEvents2;  // events for this frame, and for the next one
  std::vector<BonusDrop> m_bonuses;
  std::vector<LoosedItem> m_loosedItems;
};

}  // namespace rpg
