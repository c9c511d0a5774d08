#include "runtime/audio/audio_mixer.h"

#include <stdexcept>

namespace rt {

RT_DESCRIBE(rt::AudioGroup) {
  RT_EDITOR(name, parent, volume, parameter);
  type.afterRead(&AudioGroup::CheckForCycle);
}

RT_DESCRIBE(rt::AudioMixer) {
  RT_EDITOR(groups);
}

void AudioGroup::CheckForCycle() {
  for (AudioGroup* above = parent.get(); above; above = above->parent.get())
    if (above == this) throw std::runtime_error("the group lies below itself");
}

std::string AudioGroup::fullName() const {
  return parent ? parent->fullName() + "/" + name : name;
}

float AudioGroup::gain() const {
  float own = volume > -80 ? std::pow(10.0f, (volume + duckingDecibels) / 20) : 0;
  return parent ? own * parent->gain() : own;
}

AudioGroup* AudioMixer::FindGroup(std::string_view fullName) const {
  for (auto& group : groups)
    if (group && group->fullName() == fullName) return group.get();
  return nullptr;
}

AudioGroup* AudioMixer::FindByParameter(std::string_view parameter) const {
  for (auto& group : groups)
    if (group && !parameter.empty() && group->parameter == parameter) return group.get();
  return nullptr;
}

std::optional<float> AudioMixer::GetFloat(std::string_view parameter) const {
  AudioGroup* group = FindByParameter(parameter);
  return group ? std::optional(group->volume) : std::nullopt;
}

bool AudioMixer::SetFloat(std::string_view parameter, float value) {
  AudioGroup* group = FindByParameter(parameter);
  if (group) group->volume = value;
  return group;
}

}  // namespace rt
