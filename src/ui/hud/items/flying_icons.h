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
  float _TimeScale = 3;            // how fast the icon wobbles
  float _Time = 1;                 // seconds of a flight at full speed
  float _Delay = 0.02f;            // seconds between two starts
  float _TimePhase = 0.2f;         // the speed varies between this and 1
  float _TimePhaseScale = 1.5f;    // how fast the speed varies
  float _ResourceSpinTime = 0.5f;  // seconds in which a counter adds the amount of one icon
  rt::Ref<rt::AudioClip> _Sound;   // once for each frame in which icons arrive
};

// Icons of an item that wobble across the screen. Each carries a share of the amount.
class FlyingIcons {
 public:
  using Landed = std::function<void(const std::string& itemID, int amount)>;

  // How many icons fly for an amount: of picked up items, and of bought, sold or paid ones.
  static int IconCountForPickUp(int amount);
  static int IconCountForTrade(int amount);

  explicit FlyingIcons(const ResourceAnimParams& params) : m_params(params) {}

  // Lets icons of the item fly from one world position to another, as children of `parent`. Does nothing for an item
  // without an icon.
  void Launch(const gameitem::GameItem& item, int amount, int count, rt::Vec3 from, rt::Vec3 to, rt::Transform& parent);
  void Update(float dt, const Landed& landed = {});
  void Clear();  // removes all icons, without calling `landed`
  bool empty() const { return m_anims.empty(); }

 private:
  struct ResourceAnim {
    rt::Ref<rt::Transform> obj;
    rt::Vec3 fromPos, to, ampDir;
    float t = 0;  // below 0: hasn't started yet
    float phase = 0, timePhase = 0, amp = 0;
    std::string resourceID;
    int resourceAmount = 0;
  };
  void Move(ResourceAnim& anim, float dt) const;

  const ResourceAnimParams& m_params;
  std::vector<ResourceAnim> m_anims;
};

}  // namespace rpg::ui
