#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

// Decides what a press of the action button does: use this thing, attack this target, or strike the air. The prompt,
// the press, clicks and auto-attacks all ask here. docs/house.md has the rules as a table, and
// tests/hero/press_test.cpp checks them row by row.
class HeroPress : public HeroPart {
 public:
  struct Purpose {  // neither is set: strikes the air
    GameItemObject* thing = nullptr;
    SceneTarget target;
    const char* rule = "nothing is near";  // the one that applied, for --trace-presses

    std::string ToString() const;
  };

  using HeroPart::HeroPart;

  Purpose Settle() const;
  Purpose ForButton() const;              // like Settle, but a prompt that was up until just now still counts
  void NoteOffer(GameItemObject& thing);  // call it while the thing's prompt is up
  // `under`: everything under the cursor, the nearest first
  Purpose ForClick(std::span<GameItemObject* const> under) const;
  SceneTarget Target() const;  // a foe, or else something that can be smashed
  SceneTarget Foe() const;
  SceneTarget Opponent() const;  // the foe that a raised shield faces; may be out of attack range
  bool fights() const;

 private:
  const char* FightingRule() const;  // why the press is an attack, whatever thing is near; null when it needn't be one
  bool goesOn() const;

  // Sorts by the angle from where the hero looks, then by distance: the smallest is the best.
  struct Sight {
    float asideDegrees, gapMetres;
    auto operator<=>(const Sight&) const = default;
  };

  Sight SightOf(rt::Vec3 place, float radius) const;
  Sight SightOf(const SceneTarget& target) const { return SightOf(target.GetPosition(), target.radius()); }
  Sight SightOf(const GameItemObject& thing) const;
  SceneTarget BestOfThoseNear(bool (*wanted)(const SceneTarget&)) const;
  SceneTarget TowerInTheWay() const;
  GameItemObject* Thing() const;
  bool HelpsInFight(const GameItemObject& thing) const;
  bool IsOffered(const GameItemObject& thing) const;

  rt::Ref<GameItemObject> m_offered;  // the last thing whose prompt was up
  double m_offeredTime = 0;
};

}  // namespace rpg::gameobject
