#pragma once

// Analytics. No back end receives these events on any platform.

#include <variant>

#include "runtime/core/type.h"

namespace vald::stat {

// One named value of an event. A getter for another type than the value's gives "", 0 or false.
class EventProperty {
 public:
  enum class ValueType { None, String, Float, Int, Bool };
  using Value = std::variant<std::monostate, std::string, float, int, bool>;

  EventProperty() = default;
  EventProperty(std::string name, Value value) : m_name(std::move(name)), m_value(std::move(value)) {}

  const std::string& name() const { return m_name; }
  ValueType valueType() const { return ValueType(m_value.index()); }
  std::string stringValue() const { return As<std::string>(); }
  float floatValue() const { return As<float>(); }
  int intValue() const { return As<int>(); }
  bool boolValue() const { return As<bool>(); }
  std::string GetValueAsString() const;

 private:
  template <class T>
  T As() const {
    return std::holds_alternative<T>(m_value) ? std::get<T>(m_value) : T();
  }

  std::string m_name;
  Value m_value;
};

// Leaves out properties without a name, and empty texts. If a name exists already, the first property stays, and an
// error is logged.
class EventPropertyCollection {
 public:
  using Groups = rt::OrderedMap<std::string, std::shared_ptr<const EventPropertyCollection>>;

  void AddProperty(std::string_view propertyName, EventProperty::Value value);
  void AddSubproperties(std::string_view name, EventPropertyCollection sub);

  const rt::OrderedMap<std::string, EventProperty>& properties() const { return m_properties; }
  const Groups& subproperties() const { return m_subproperties; }

 private:
  bool CheckName(std::string_view name) const;

  rt::OrderedMap<std::string, EventProperty> m_properties;
  Groups m_subproperties;
};

// A back end. The game has none, so nothing leaves the machine.
class IStatisticsSystem {
 public:
  virtual ~IStatisticsSystem() = default;
  virtual void OnPause(bool pause) = 0;
  virtual void OnQuit() = 0;
  // `properties` may be null
  virtual void SendEvent(std::string_view eventName, const EventPropertyCollection* properties) = 0;
  virtual void FlushEvents() = 0;
};

// Hands every event to every back end. Before Init it does nothing at all.
class StatSystem {
 public:
  static void Init();
  static void AddSystem(std::shared_ptr<IStatisticsSystem> statSystem);
  static void SendEvent(std::string_view eventName, const EventPropertyCollection* collection);
  static void OnPause(bool pause);
  static void OnQuit();
};

}  // namespace vald::stat
