#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vald {

// Builds a JSON text by hand. Nothing in the game calls this: new code uses rt::Json, or vald::JSON for records. Pairs
// go into objects and elements into arrays; anywhere else a call does nothing.
class JsonWriter {
 public:
  void BeginObject();
  void BeginArray();
  void EndObject() { End(StateType::Object, '}'); }
  void EndArray() { End(StateType::Array, ']'); }

  void WritePair_String(std::string_view name, std::string_view value);
  void WritePair_Bool(std::string_view name, bool value) { WritePair_Object(name, value ? "true" : "false"); }
  void WritePair_Int(std::string_view name, std::int32_t value) { WritePair_Long(name, value); }
  void WritePair_Long(std::string_view name, std::int64_t value) { WritePair_Object(name, std::to_string(value)); }
  void WritePair_Object(std::string_view name, std::string_view json);  // adds a value that is JSON already
  void WritePair_Object(std::string_view name);                         // opens one
  void WritePair_Array(std::string_view name);

  void WriteElement_Object();  // opens one
  void WriteElement_Int(std::int32_t value);
  void WriteElement_String(std::string_view value);

  std::string GetJSON() const { return m_stateStack.empty() ? m_json : std::string(); }  // empty while anything is open

 private:
  enum class StateType { Object, Array };
  struct State {
    StateType type;
    int count = 0;
  };

  bool IsIn(StateType type) const { return !m_stateStack.empty() && m_stateStack.back().type == type; }
  bool BeginEntry(StateType type);
  bool BeginPair(std::string_view name);
  void End(StateType type, char bracket);

  std::string m_json;
  std::vector<State> m_stateStack;
};

}  // namespace vald
