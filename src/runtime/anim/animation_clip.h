#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// An object's offset from its rest pose: from the place that it had before a clip began to animate it.
struct Pose {
  Vec3 position;  // added
  Quat rotation;  // about the parent's axes
  Vec3 scale = kOne;
  std::optional<bool> active;
  float alpha = 1;  // opacity of the object's Group in the interface
};

// An animation, and the calls that it makes. Poses are relative to the rest pose, so one clip fits figures of any
// build. Objects that a figure lacks are ignored.
//
//   {"class": "rt.AnimationClip", "length": 0.6, "loop": false,
//    "tracks": {"Body/Arm": {"rotation": [[0, 0, 0, 0], [0.3, -90, 0, 0]], "active": [[0, true], [0.5, false]]}},
//    "events": [{"time": 0.3, "call": "Hit"}, {"time": 0.4, "call": "Lunge", "argument": 1.0}]}
//
// An argument is a text, a whole number, a float (written with a fraction) or {"class": "rt.AudioClip", "path": ...}.
//
// With "base": "Animations/Hero/run" a clip inherits another clip's tracks, except for objects of which it has tracks
// itself, but not its events. A base has the same length, or none: then it is a pose.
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
    std::vector<Fade> alpha;  // for an object with a Group of the interface
    bool linear = false;      // linear interpolation, instead of easing in and out between keys

    Pose At(float time) const;
  };
  struct Event {
    RT_STRUCT(Event)
    float time = 0;
    std::string call;  // an operation of any component on the AnimationPlayer's object
    Value argument;
  };

  float length = 0;                       // seconds
  bool loop = false;                      // then the last key is interpolated on to the first
  OrderedMap<std::string, Track> tracks;  // by path below the AnimationPlayer's object; "" is that object itself
  std::vector<Event> events;              // sorted by time

 private:
  void Prepare();

  Ref<AnimationClip> m_base;
};

}  // namespace rt
