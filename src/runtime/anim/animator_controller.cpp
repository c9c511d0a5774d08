/*
 * Prepares a controller after reading, so that Animator works with indexes and hashes instead of
 * names. Prepare first hashes the names of parameters and states, because every later lookup
 * compares hashes. It then resolves each state's speed parameter, and Link turns each transition's
 * names, conditions and trigger into indexes. Anything that can't be resolved there throws, except
 * a speed factor.
 */
#include "runtime/anim/animator_controller.h"

#include <sstream>
#include <stdexcept>

namespace rt {

RT_DESCRIBE(rt::StateBehaviour) {}

RT_DESCRIBE_NESTED(rt::AnimatorController, Parameter) {
  RT_EDITOR(name, type, value);
}

// The hashes and speedParameter are left out: Prepare derives them.
RT_DESCRIBE_NESTED(rt::AnimatorController, State) {
  RT_EDITOR(name, tag, clip, speed, speedFactor, behaviours);
}

RT_DESCRIBE_NESTED(rt::AnimatorController, Transition) {
  RT_EDITOR(name, from, to, trigger, when, atEnd, restarts, duration);
}

RT_DESCRIBE(rt::AnimatorController) {
  RT_EDITOR(parameters, states, transitions, behaviours);
  type.afterRead(&AnimatorController::Prepare);
}

bool AnimatorController::Condition::Holds(double now) const {
  if (test == Test::Less) return now < value;
  if (test == Test::Greater) return now > value;
  // For NotEqual the right side is false, so the condition holds when the values differ.
  return (now == value) == (test == Test::Equal);
}

template <class Named>
static std::optional<std::size_t> IndexOf(const std::vector<Named>& all, NameHash name) {
  auto found = std::ranges::find(all, name, &Named::nameHash);
  return found == all.end() ? std::nullopt : std::optional(std::size_t(found - all.begin()));
}

std::optional<std::size_t> AnimatorController::FindParameter(NameHash name) const {
  return IndexOf(parameters, name);
}

std::optional<std::size_t> AnimatorController::FindState(NameHash name) const {
  return IndexOf(states, name);
}

template <class Named>
static void HashNames(std::vector<Named>& all) {
  for (Named& named : all) {
    // Entries not yet reached still have the hash 0, the hash of an empty name. One search thus
    // finds both an empty name and one that an earlier entry has.
    if (IndexOf(all, HashName(named.name)))
      throw std::runtime_error("the name \"" + named.name + "\" is empty or taken");
    named.nameHash = HashName(named.name);
  }
}

void AnimatorController::Prepare() {
  if (states.empty()) throw std::runtime_error("a controller needs a state");
  HashNames(parameters);
  HashNames(states);
  for (State& state : states) {
    // Animator divides by the speed.
    if (state.speed <= 0) throw std::runtime_error("the speed of " + state.name + " must be above 0");
    state.tagHash = HashName(state.tag);
    // Stays unset if no parameter has this name; then `speed` alone applies.
    state.speedParameter = FindParameter(HashName(state.speedFactor));
  }
  for (Transition& transition : transitions) Link(transition);
}

void AnimatorController::Link(Transition& transition) {
  auto state = [&](const std::string& name) {
    if (auto index = FindState(HashName(name))) return *index;
    throw std::runtime_error("there is no state \"" + name + "\"");
  };
  // Without `from`, fromState stays unset, which stands for any state.
  if (!transition.from.empty()) transition.fromState = state(transition.from);
  transition.toState = state(transition.to);
  for (const std::string& text : transition.when) transition.conditions.push_back(ReadCondition(text));

  NameHash trigger = HashName(transition.trigger);
  if (!trigger) {
    transition.restarts = false;  // otherwise the transition would restart its state in every frame
    return;
  }
  // Declares the trigger on its first use; later transitions find it and share it. Conditions hold
  // indexes, which stay valid when this list grows.
  if (!FindParameter(trigger)) parameters.push_back({.name = transition.trigger, .nameHash = trigger});
  std::size_t index = *FindParameter(trigger);
  if (parameters[index].type != Parameter::Kind::Trigger)
    throw std::runtime_error(transition.trigger + " is no trigger");
  // A trigger is a condition like the others: it holds while its value isn't 0.
  transition.conditions.push_back({index, Condition::Test::NotEqual, 0});
}

AnimatorController::Condition AnimatorController::ReadCondition(const std::string& text) const {
  using enum Condition::Test;
  static const OrderedMap<std::string, Condition::Test> kTests{
      {"==", Equal}, {"!=", NotEqual}, {"<", Less}, {">", Greater}};
  // "!back" becomes back == 0, "back" becomes back != 0, and "pace > 0.5" keeps its sign and
  // number.
  bool negated = text.starts_with('!');
  std::istringstream words(text.substr(negated));
  std::string name, sign;
  // Words are split at spaces: "pace>0.5" would be looked up as a single name.
  words >> name >> sign;
  auto parameter = FindParameter(HashName(name));
  if (!parameter) throw std::runtime_error("there is no parameter \"" + name + "\"");
  if (sign.empty()) return {*parameter, negated ? Equal : NotEqual, 0};

  double value = 0;
  // "!" goes only with a lone name. The number must end the text, so even a space after it is
  // rejected.
  if (negated || !kTests.contains(sign) || !(words >> value) || !words.eof())
    throw std::runtime_error("\"" + text + "\" is no condition");
  bool isFloat = parameters[*parameter].type == Parameter::Kind::Float;
  // Rounded like the game's value, so that both can be equal.
  return {*parameter, *kTests.Get(sign), isFloat ? float(value) : value};
}

}  // namespace rt
