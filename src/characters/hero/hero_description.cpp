// The properties that a hero's template can set, and the functions that its animation clips can call.

#include "characters/hero/hero.h"
#include "engine/components/trigger_actions.h"
#include "engine/effects/auto_effect.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/physics/collider.h"
#include "runtime/render/particle_system.h"
#include "stage/auto_effect_rpg.h"
#include "stage/lights/simple_light.h"
#include "world/effects/damage_triggers.h"

RT_DESCRIBE_NESTED(rpg::gameobject::Hero, WeaponEffect) {
  type.editor("_Name", &WeaponEffect::_Name)
      .editor("_Effect", &WeaponEffect::_Effect)
      .editor("_EffectLong", &WeaponEffect::_EffectLong);
}

RT_DESCRIBE(rpg::gameobject::Hero) {
  type.editor("_Speed", &Hero::_Speed)
      .editor("_BlockSpeedMultiplier", &Hero::_BlockSpeedMultiplier)
      .editor("_CarrySpeedMultiplier", &Hero::_CarrySpeedMultiplier)
      .editor("_PushPullSpeedMultiplier", &Hero::_PushPullSpeedMultiplier)
      .editor("_RotationVelocity", &Hero::_RotationVelocity)
      .editor("_AttackInterval", &Hero::_AttackInterval)
      .editor("_MaxPlaceDistance", &Hero::_MaxPlaceDistance)
      .editor("_Agent", &Hero::_Agent)
      .editor("_Collider", &Hero::_Collider)
      .editor("_PickTrigger", &Hero::_PickTrigger)
      .editor("_PickTriggerActions", &Hero::_PickTriggerActions)
      .editor("_MeleeTriggerActions", &Hero::_MeleeTriggerActions)
      .editor("_HeroesTriggerActions", &Hero::_HeroesTriggerActions)
      .editor("_SpecialMeleeTrigger", &Hero::_SpecialMeleeTrigger)
      .editor("_Shadow", &Hero::_Shadow)
      .editor("_Light", &Hero::_Light)
      .editor("_LightCoop", &Hero::_LightCoop)
      .editor("_LightCouch", &Hero::_LightCouch)
      .editor("_LightDungeon", &Hero::_LightDungeon)
      .editor("_LightDungeonCoop", &Hero::_LightDungeonCoop)
      .editor("_LightDungeonCouch", &Hero::_LightDungeonCouch)
      .editor("_HighlightRenderers", &Hero::_HighlightRenderers)
      .editor("_HeroRenderer", &Hero::_HeroRenderer)
      .editor("_DamageHighlightColor", &Hero::_DamageHighlightColor)
      .editor("_HatPoint", &Hero::_HatPoint)
      .editor("_WeaponPoint", &Hero::_WeaponPoint)
      .editor("_ShieldPoint", &Hero::_ShieldPoint)
      .editor("_GlassesPoint", &Hero::_GlassesPoint)
      .editor("_MaskPoint", &Hero::_MaskPoint)
      .editor("_BackpackPoint", &Hero::_BackpackPoint)
      .editor("_DigShovelPoint", &Hero::_DigShovelPoint)
      .editor("_CarriedItemPoint", &Hero::_CarriedItemPoint)
      .editor("_StepsSound", &Hero::_StepsSound)
      .editor("_SwampStepsSound", &Hero::_SwampStepsSound)
      .editor("_TreasureStepsSound", &Hero::_TreasureStepsSound)
      .editor("_DiggingSound", &Hero::_DiggingSound)
      .editor("_DamageSounds", &Hero::_DamageSounds)
      .editor("_DrownDamageSound", &Hero::_DrownDamageSound)
      .editor("_DamageBlockedSound", &Hero::_DamageBlockedSound)
      .editor("_FireDamageSound", &Hero::_FireDamageSound)
      .editor("_FallSound", &Hero::_FallSound)
      .editor("_DropSound", &Hero::_DropSound)
      .editor("_GetUpSound", &Hero::_GetUpSound)
      .editor("_DeathSound", &Hero::_DeathSound)
      .editor("_DrownDeathSound", &Hero::_DrownDeathSound)
      .editor("_DeathMusic", &Hero::_DeathMusic)
      .editor("_DeathMusicDelay", &Hero::_DeathMusicDelay)
      .editor("_DiggingEffect", &Hero::_DiggingEffect)
      .editor("_SinkingEffect", &Hero::_SinkingEffect)
      .editor("_HealEffect", &Hero::_HealEffect)
      .editor("_HealEffectItems", &Hero::_HealEffectItems)
      .editor("_HealingEffect", &Hero::_HealingEffect)
      .editor("_PotionEffect", &Hero::_PotionEffect)
      .editor("_BlockEffect", &Hero::_BlockEffect)
      .editor("_KickedEffect", &Hero::_KickedEffect)
      .editor("_BackpackUpgradeEffect", &Hero::_BackpackUpgradeEffect)
      .editor("_ExperienceEffect", &Hero::_ExperienceEffect)
      .editor("_SwampWalkEffect", &Hero::_SwampWalkEffect)
      .editor("_WeaponEffects", &Hero::_WeaponEffects);

  type.call("Animation_Damage", &Hero::Animation_Damage)
      .call("Animation_Action", &Hero::Animation_Action)
      .call("Animation_AttackSound", &Hero::Animation_AttackSound)
      .call("Animation_AttackMove", &Hero::Animation_AttackMove)
      .call("Animation_DigParticles", &Hero::Animation_DigParticles)
      .call("Animation_Effect", &Hero::Animation_Effect)
      .call("OnAnimationSound", &Hero::OnAnimationSound);
}
