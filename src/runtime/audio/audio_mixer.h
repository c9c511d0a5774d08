#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// A group of sounds with a common volume. It is an asset of its own, so that sources in content can refer to it.
class AudioGroup : public Asset {
  RT_CLASS(AudioGroup, Asset)
 public:
  std::string name;
  Ref<AudioGroup> parent;
  float volume = 0;  // dB; -80 and less is silence
  float duckingDecibels =
      0;  // dB, added to the volume: with it the game ducks sounds, whatever volumes the player has chosen
  std::string parameter;  // the name by which AudioMixer::SetFloat changes the volume

  std::string fullName() const;  // "Master/Sound"
  float gain() const;            // the factor of this group and all above it

 private:
  void CheckForCycle();
};

class AudioMixer : public Asset {
  RT_CLASS(AudioMixer, Asset)
 public:
  std::vector<Ref<AudioGroup>> groups;

  AudioGroup* FindGroup(std::string_view fullName) const;  // the first one of this name, or null
  // In dB. When no group has this parameter, GetFloat returns nothing, and SetFloat false.
  std::optional<float> GetFloat(std::string_view parameter) const;
  bool SetFloat(std::string_view parameter, float value);

 private:
  AudioGroup* FindByParameter(std::string_view parameter) const;
};

}  // namespace rt
