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
  RT_EDITOR(_Name, _Effect, _EffectLong);
}

RT_DESCRIBE(rpg::gameobject::Hero) {
  RT_EDITOR(_Speed, _BlockSpeedMultiplier, _CarrySpeedMultiplier, _PushPullSpeedMultiplier, _RotationVelocity,
            _AttackInterval, _MaxPlaceDistance);
  RT_EDITOR(_Agent, _Collider, _PickTrigger, _PickTriggerActions, _MeleeTriggerActions, _HeroesTriggerActions,
            _SpecialMeleeTrigger);
  RT_EDITOR(_Shadow, _Light, _LightCoop, _LightCouch, _LightDungeon, _LightDungeonCoop, _LightDungeonCouch,
            _HighlightRenderers, _HeroRenderer, _DamageHighlightColor, _HatPoint, _WeaponPoint, _ShieldPoint,
            _GlassesPoint, _MaskPoint, _BackpackPoint, _DigShovelPoint, _CarriedItemPoint);
  RT_EDITOR(_StepsSound, _SwampStepsSound, _TreasureStepsSound, _DiggingSound, _DamageSounds, _DrownDamageSound,
            _DamageBlockedSound, _FireDamageSound, _FallSound, _DropSound, _GetUpSound, _DeathSound, _DrownDeathSound,
            _DeathMusic, _DeathMusicDelay);
  RT_EDITOR(_DiggingEffect, _SinkingEffect, _HealEffect, _HealEffectItems, _HealingEffect, _PotionEffect, _BlockEffect,
            _KickedEffect, _BackpackUpgradeEffect, _ExperienceEffect, _SwampWalkEffect, _WeaponEffects);

  RT_CALL(Animation_Damage, Animation_Action, Animation_AttackSound, Animation_AttackMove, Animation_DigParticles,
          Animation_Effect, OnAnimationSound);
}
