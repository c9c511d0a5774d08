#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// Sounds that are made louder and softer together. An asset of its own, so that sources in content can name it.
class AudioGroup : public Asset {
  RT_CLASS(AudioGroup, Asset)
 public:
  std::string name;
  Ref<AudioGroup> parent;
  float volume = 0;       // dB; -80 and less is silence
  float balance = 0;      // dB beside it: the game's own, whatever the players' volumes are
  std::string parameter;  // under which the mixer exposes the volume

  std::string fullName() const;  // "Master/Sound"
  float gain() const;            // the factor of this group and all above it

 private:
  void Check();
};

class AudioMixer : public Asset {
  RT_CLASS(AudioMixer, Asset)
 public:
  std::vector<Ref<AudioGroup>> groups;

  AudioGroup* FindGroup(std::string_view fullName) const;  // the first
  // In dB. None and false for a parameter that no group exposes.
  std::optional<float> GetFloat(std::string_view parameter) const;
  bool SetFloat(std::string_view parameter, float value);

 private:
  AudioGroup* Exposing(std::string_view parameter) const;
};

}  // namespace rt
