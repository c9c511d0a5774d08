#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

// The action button. Decides what a press does: use this thing, attack this target, or strike the air. The prompt, the
// press, clicks and auto-attacks all ask here. docs/reference.md has the rules as a table, and
// tests/hero/press_test.cpp checks them row by row.
class HeroActionButton : public HeroPart {
 public:
  struct Purpose {  // neither is set: strikes the air
    GameItemObject* thing = nullptr;
    SceneTarget target;
    const char* rule = "nothing is near";  // the one that applied, for --trace-presses

    std::string ToString() const;
  };

  using HeroPart::HeroPart;

  void SetDown(bool down, bool changed);  // call it in every frame; Press() follows when the button goes down
  void Press();

  Purpose DecidePurpose() const;
  Purpose PurposeForButton() const;        // like DecidePurpose, but a prompt that was up until just now still counts
  void NotePrompt(GameItemObject& thing);  // call it while the thing's prompt is up
  // `under`: the objects under the cursor, as TouchRaycastTarget::FindObjects returns them
  Purpose PurposeForClick(std::span<GameItemObject* const> under) const;
  SceneTarget Target() const;  // a foe, or else something that can be smashed
  SceneTarget FindFoe() const;
  SceneTarget ShieldTarget() const;  // the foe that a raised shield faces; may be out of attack range
  bool isFighting() const;

 private:
  // why the press is an attack, whatever thing is near; null when it needn't be one
  const char* ReasonToAttack() const;
  bool isAttackingInReach() const;

  // Sorts by the angle from where the hero looks, then by distance: the smallest is the best.
  struct ViewOffset {
    float asideDegrees, gapMetres;
    auto operator<=>(const ViewOffset&) const = default;
  };

  ViewOffset ViewOffsetTo(rt::Vec3 place, float radius) const;
  ViewOffset ViewOffsetTo(const SceneTarget& target) const {
    return ViewOffsetTo(target.GetPosition(), target.radius());
  }
  ViewOffset ViewOffsetTo(const GameItemObject& thing) const;
  SceneTarget FindBestNearby(bool (*wanted)(const SceneTarget&)) const;
  SceneTarget TowerInTheWay() const;
  GameItemObject* FindThing() const;
  bool HelpsInFight(const GameItemObject& thing) const;
  bool MayShowPrompt(const GameItemObject& thing) const;
  bool IsUsableByClick(const GameItemObject& thing) const;

  rt::Ref<GameItemObject> m_promptedThing;  // the last thing whose prompt was up
  double m_promptTime = 0;
  bool m_onActionState = false;  // the button is down
  double m_firstTapTime = -1;
  bool m_handsFullAtPress = false;  // the hands were full when the button was last pressed
};

}  // namespace rpg::gameobject
