#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// How far an object is from its rest: the place that it had before a clip took hold of it.
struct Pose {
  Vec3 position;  // added
  Quat rotation;  // about the parent's axes
  Vec3 scale = kOne;
  std::optional<bool> active;
  float alpha = 1;  // of its group in the interface
};

// A movement and the calls that go with it. Poses count from the rest, so one clip serves figures of any build, and
// objects that a figure lacks are passed over.
//
//   {"class": "rt.AnimationClip", "length": 0.6, "loop": false,
//    "tracks": {"Body/Arm": {"rotation": [[0, 0, 0, 0], [0.3, -90, 0, 0]], "active": [[0, true], [0.5, false]]}},
//    "events": [{"time": 0.3, "call": "Hit"}, {"time": 0.4, "call": "Lunge", "argument": 1.0}]}
//
// An argument is a text, a whole number, a float (written with a fraction) or {"class": "rt.AudioClip", "path": ...}.
//
// With "base": "Animations/Hero/run" a clip also has those tracks of another that it doesn't name itself, but none of
// its events. A base is just as long, or it is a pose, without length.
class AnimationClip : public Asset {
  RT_CLASS(AnimationClip, Asset)
 public:
  struct Key {
    RT_STRUCT(Key)
    float time = 0, x = 0, y = 0, z = 0;
  };
  struct Switch {
    RT_STRUCT(Switch)
    float time = 0;
    bool active = true;
  };
  struct Fade {
    RT_STRUCT(Fade)
    float time = 0, alpha = 1;
  };
  struct Track {
    RT_STRUCT(Track)
    std::vector<Key> position, rotation, scale;  // rotations in degrees, also beyond a full turn
    std::vector<Switch> active;
    std::vector<Fade> alpha;  // for an object with a group of the interface
    bool linear = false;      // at an even pace, in place of easing from key to key

    Pose At(float time) const;
  };
  struct Event {
    RT_STRUCT(Event)
    float time = 0;
    std::string call;  // a described operation of any component on the player's object
    Value argument;
  };

  float length = 0;                       // seconds
  bool loop = false;                      // then the last key leads on to the first
  OrderedMap<std::string, Track> tracks;  // by path below the player's object; "" is that object itself
  std::vector<Event> events;              // by time

 private:
  void Prepare();

  Ref<AnimationClip> m_base;
};

}  // namespace rt
