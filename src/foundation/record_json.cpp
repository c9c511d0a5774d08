/*
 * Wraps the runtime's record writer and reader so that anything they throw ends as a logged error.
 */
#include "foundation/record_json.h"

#include "foundation/log.h"

namespace vald {

std::string ToJSON(RecordView record, rt::TypeTags tags) {
  try {
    std::string json = rt::WriteRecord(*record.type, record.value, tags);
    // A null is dropped here, so FromJSON later refuses the text without logging.
    if (json == "null") json.clear();
    return json;
  } catch (...) {
    LOG::Exception("ToJSON:");
    return {};
  }
}

bool FromJSON(const rt::Type& type, void* value, std::string_view json) {
  if (json.empty()) return false;
  try {
    rt::ReadRecord(type, value, json);
    return true;
  } catch (...) {
    LOG::Exception("FromJSON:");
    return false;
  }
}

}  // namespace vald
