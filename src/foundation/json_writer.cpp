/*
 * Appends JSON text piece by piece, with a stack of the objects and arrays still open. Each write
 * first asks the innermost one whether the entry fits there and whether it needs a comma. Begin
 * and End calls must balance, as the text can be fetched only when the stack is empty.
 */
#include "foundation/json_writer.h"

#include "runtime/core/json.h"

namespace vald {

static std::string Quoted(std::string_view text) {
  // The JSON library adds the quotation marks and escapes the text.
  return rt::Json(std::string(text)).Write();
}

void JsonWriter::BeginObject() {
  m_stateStack.push_back({StateType::Object});
  m_json += '{';
}

void JsonWriter::BeginArray() {
  m_stateStack.push_back({StateType::Array});
  m_json += '[';
}

void JsonWriter::End(StateType type, char bracket) {
  // Only the innermost container can be closed, and only by its own kind of bracket.
  if (!IsIn(type)) return;
  m_stateStack.pop_back();
  m_json += bracket;
}

bool JsonWriter::BeginEntry(StateType type) {
  if (!IsIn(type)) return false;
  // Counts the entry and puts a comma before all but the first: 1 and then 2 in an array give
  // "[1,2".
  if (m_stateStack.back().count++ > 0) m_json += ',';
  return true;
}

bool JsonWriter::BeginPair(std::string_view name) {
  if (!BeginEntry(StateType::Object)) return false;
  m_json += Quoted(name) + ':';
  return true;
}

void JsonWriter::WritePair_String(std::string_view name, std::string_view value) {
  if (BeginPair(name)) m_json += Quoted(value);
}

void JsonWriter::WritePair_Object(std::string_view name, std::string_view json) {
  // The text goes in unchecked, so it must be one complete JSON value.
  if (BeginPair(name)) m_json += json;
}

void JsonWriter::WritePair_Object(std::string_view name) {
  // The pair is counted in the outer object before the new one goes on the stack.
  if (BeginPair(name)) BeginObject();
}

void JsonWriter::WritePair_Array(std::string_view name) {
  if (BeginPair(name)) BeginArray();
}

void JsonWriter::WriteElement_Object() {
  if (BeginEntry(StateType::Array)) BeginObject();
}

void JsonWriter::WriteElement_Int(std::int32_t value) {
  if (BeginEntry(StateType::Array)) m_json += std::to_string(value);
}

void JsonWriter::WriteElement_String(std::string_view value) {
  if (BeginEntry(StateType::Array)) m_json += Quoted(value);
}

}  // namespace vald
