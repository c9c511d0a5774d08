// A creature's death. Every peer runs these tasks, and removes its own copy of the creature from its location.

#include "ai/tasks/creature_task.h"
#include "characters/creatures/new_creatures.h"
#include "engine/sound/sound.h"
#include "game/events/fights.h"
#include "game/location/location_object.h"
#include "runtime/physics/physics.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "stage/object_creator.h"

using namespace rt::tree;

namespace rpg::bt {

class DeathTask : public CreatureAction {
 protected:
  Status Vanish(float destroyDelay) {
    rt::Physics::DisableColliders(object());
    game::TQEvents::SendS2S_DeathShown(host().loid(), game::DamageType::Unknown);
    tree().SendEvent(TreeEvents::onDeathDestroy);
    rt::Destroy(&object(), destroyDelay);
    return Status::Success;
  }
};

// Plays the death clip, or puts a dead body in the creature's place.
class EnemyDeath : public DeathTask {
  RT_CLASS(EnemyDeath, Action)
 public:
  SharedBool _DeathByExplosion;  // has no effect
  SharedObject _DeadBody, _FrozenDeadBody;
  SharedFloat _DeadBodyDelay;  // seconds for which the body lies there
  SharedFloat _DestroyDelay;   // seconds after that until the scene object is destroyed

  void OnStart() override {
    CreatureHost& own = host();
    Halt();
    if (own.agent()) {
      FindGround();
      agent().SetEnabled(false);
    }
    rt::Physics::DisableColliders(object());

    const rt::SceneObject* body = (own.frozen() && *_FrozenDeadBody ? _FrozenDeadBody : _DeadBody)->get();
    m_isDeathClipPlaying = !body && own.animator();
    if (body) {
      ObjectCreator::CoverWithInk(object());
      for (auto* renderer : object().GetAllInChildren<rt::Renderer>()) renderer->SetEnabled(false);
      rt::World::current().Copy(*body, here(), transform().rotation());
    } else if (m_isDeathClipPlaying) {
      Play(Names::DieHash);
      own.animator()->_Speed = 1;
    }
    if (own.sounds() && !(body && own.frozen()))  // the sound may outlast the creature
      Sound::PlaySoundAtPoint(own.sounds()->GetSound(SoundType::Death), here());
  }

  Status OnUpdate() override {
    if (m_height > 0) Drop(GameTime::gameDeltaTime());
    if (m_isDeathClipPlaying) m_isDeathClipPlaying = !IsPlayingState(Names::DeadHash);
    else if ((m_time += GameTime::gameDeltaTime()) >= *_DeadBodyDelay) return Vanish(*_DestroyDelay);
    return Status::Running;
  }

 private:
  // Finds the ground below the creature, which may have been killed in the middle of a leap.
  void FindGround() {
    const rt::Vec3 place = here();
    agent().Warp(place);
    m_height = place.y - here().y;
    transform().SetPosition(place);
  }
  void Drop(float seconds) {
    constexpr float kGravity = 10;  // metres per second, each second
    m_fallSpeed += kGravity * seconds;
    const float drop = std::min(m_fallSpeed * seconds, m_height);
    m_height -= drop;
    transform().SetPosition(here() - rt::kUp * drop);
  }

  bool m_isDeathClipPlaying = false;  // the death clip is still playing
  float m_time = 0;
  float m_height = 0, m_fallSpeed = 0;  // height above the ground, and speed of the fall
};
RT_DESCRIBE(rpg::bt::EnemyDeath) {
  RT_EDITOR(_DeathByExplosion, _DeadBody, _FrozenDeadBody, _DeadBodyDelay, _DestroyDelay);
}

// Replaces the creature with two new ones, which take over its target. Fails if it is frozen.
class EnemySlugDeath : public DeathTask {
  RT_CLASS(EnemySlugDeath, Action)
 public:
  SharedText _SpawnSlugID;
  SharedSceneTarget _Target;

  Status OnUpdate() override {
    if (host().frozen()) return Status::Failure;
    if (App::isMaster()) {
      if (!SpawnSlug()) return Status::Failure;
      SpawnSlug();
    }
    if (host().sounds()) Sound::PlaySoundAtPoint(host().sounds()->GetSound(SoundType::Death), here());
    return Vanish(0);
  }

 private:
  bool SpawnSlug() {
    const float radius = host().stats().radius;
    const rt::Vec3 shift{Random::Default.NextSym(radius), 0, Random::Default.NextSym(radius)};
    const location::LocationObject* half =
        gameobject::AddCreature(*_SpawnSlugID, {here() + shift, {}}, {}, host().loid());
    if (half && TargetOf(_Target)) game::TQEvents::SendS2S_SetTarget(half->loid(), TargetOf(_Target).loid());
    return half;
  }
};
RT_DESCRIBE(rpg::bt::EnemySlugDeath) {
  RT_EDITOR(_SpawnSlugID, _Target);
}

}  // namespace rpg::bt
