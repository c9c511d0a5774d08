#pragma once

#include "runtime/core/type.h"

namespace rt {
class AudioClip;
class Transform;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
}

namespace rpg::ui {

struct ResourceAnimParams {
  RT_STRUCT(ResourceAnimParams)
  float _Amp = 100;                // the widest wobble, in units
  float _TimeScale = 3;            // how fast it wobbles
  float _Time = 1;                 // of a flight at full speed, in seconds
  float _Delay = 0.02f;            // between two starts
  float _TimePhase = 0.2f;         // the speed pulses between this and 1
  float _TimePhaseScale = 1.5f;    // so fast
  float _ResourceSpinTime = 0.5f;  // in which a counter takes up what one icon has brought
  rt::Ref<rt::AudioClip> _Sound;   // once in every frame in which some arrive
};

// Flocks of an item's icon that wobble across the screen. The icons share the amount among them.
class FlyingIcons {
 public:
  using Landed = std::function<void(const std::string& itemID, int amount)>;

  // How many icons an amount gets: when it is picked up, and when it is bought or paid.
  static int CountOfPicked(int amount);
  static int CountOfTraded(int amount);

  explicit FlyingIcons(const ResourceAnimParams& params) : m_params(params) {}

  // Between two points of the world, as children of `parent`. Nothing flies for an item without an icon.
  void Launch(const gameitem::GameItem& item, int amount, int count, rt::Vec3 from, rt::Vec3 to, rt::Transform& parent);
  void Update(float dt, const Landed& landed = {});
  void Clear();  // they never arrive
  bool empty() const { return m_anims.empty(); }

 private:
  struct ResourceAnim {
    rt::Ref<rt::Transform> obj;
    rt::Vec3 fromPos, to, ampDir;
    float t = 0;  // below 0 it waits
    float phase = 0, timePhase = 0, amp = 0;
    std::string resourceID;
    int resourceAmount = 0;
  };
  void Move(ResourceAnim& anim, float dt) const;

  const ResourceAnimParams& m_params;
  std::vector<ResourceAnim> m_anims;
};

}  // namespace rpg::ui
