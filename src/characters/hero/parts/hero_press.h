#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

// What is a press of the action button for: this thing, this target, or the air? The prompt, the press, a click and the
// arm that strikes by itself all ask here. docs/house.md has the answer as a table, and tests/hero/press_test.cpp holds
// that row by row.
class HeroPress : public HeroPart {
 public:
  struct Purpose {  // neither: the air
    GameItemObject* thing = nullptr;
    SceneTarget target;
    const char* rule = "nothing is near";  // the one that applied, for --trace-presses

    std::string ToString() const;
  };

  using HeroPart::HeroPart;

  Purpose Settle() const;
  Purpose ForButton() const;                                       // as it was shown when the thumb went down
  void NoteOffer(GameItemObject& thing);                           // its prompt is up
  Purpose ForClick(std::span<GameItemObject* const> under) const;  // on all these, the nearest first
  SceneTarget Target() const;                                      // a foe, or else what can be smashed
  SceneTarget Foe() const;
  SceneTarget Opponent() const;  // whom a raised shield faces: he may be further off than a blow reaches
  bool fights() const;

 private:
  const char* FightingRule() const;  // why the press is an attack, whatever thing is near; null when it needn't be one
  bool goesOn() const;

  // What he looks at comes before what he doesn't, and of two in line the nearer.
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

  rt::Ref<GameItemObject> m_offered;  // the last whose prompt was up
  double m_offeredTime = 0;
};

}  // namespace rpg::gameobject
