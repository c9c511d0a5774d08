#pragma once

#include "world/interaction/hero_interaction_object.h"

class AutoEffect;
namespace rt {
class AudioClip;
class TreeAsset;
}  // namespace rt
namespace vald::engine {
class TriggerDetector;
}

// The kinds of interaction objects that add little to their base.
namespace rpg::gameobject {

// A checkpoint: heroes respawn at torches. Some levels count them.
class HIO_Torch : public HeroInteractionObject {
  RT_CLASS(HIO_Torch, HeroInteractionObject)
};

// A tomb. The game doesn't read its members: its location object decides what rises from it.
class HIO_Tomb : public HeroInteractionObject {
  RT_CLASS(HIO_Tomb, HeroInteractionObject)
 public:
  float _SpawnProbability = 0;
  rt::Ref<rt::Transform> _SpawnPoint;
  std::string _SpawnType;
};

// Runs a behaviour tree of its own.
class HIO_BehaviorTree : public HeroInteractionObject {
  RT_CLASS(HIO_BehaviorTree, HeroInteractionObject)
 public:
  rt::Ref<rt::TreeAsset> _Behavior;

 protected:
  void Init() override;
};

// Reports the GameItemObjects that enter and leave. Every peer sends these events, but only the master's take effect.
class HIO_Trigger : public HeroInteractionObject {
  RT_CLASS(HIO_Trigger, HeroInteractionObject)
 public:
  static void Report(const GameItemObject& trigger, const GameItemObject& visitor, bool inside);

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
};

// The door of a house. The master closes it again for all players when he sees nobody in front of it.
class HIO_LocationDoor : public HeroInteractionObject {
  RT_CLASS(HIO_LocationDoor, HeroInteractionObject)
 public:
  rt::Actions _CloseActions;
  rt::Ref<vald::engine::TriggerDetector> _Trigger;

  void Close();
  void OnUIClosed(const rt::Value& data);
  void OnUpdate() override;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  void OnInteraction(std::string_view actorID) override;

 private:
  bool m_open = false;
  double m_openedAt = 0;
};

// A resource deposit that yields its units one by one.
class HIO_GameResource : public HeroInteractionObject {
  RT_CLASS(HIO_GameResource, HeroInteractionObject)
 public:
  enum class ResourceType { Wood, Stone };
  RT_NESTED_ENUM(ResourceType, Wood, Stone)

  ResourceType _Type = ResourceType::Wood;
  int _Amount = 1;
  float _MinePower = 1;  // the mining power that one unit costs
  rt::Ref<rt::AudioClip> _MineSound;
  rt::Ref<AutoEffect> _MineEffect;
  rt::Ref<rt::SceneObject> _MinedResource;  // replaces the deposit when it is used up

  int Mine(float power);  // returns how many units came loose

 protected:
  void Init() override;

 private:
  int m_amount = 0;
  float m_powerDone = 0;
};

}  // namespace rpg::gameobject
