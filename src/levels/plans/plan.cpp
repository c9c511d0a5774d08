#include "levels/plans/plan.h"

#include "runtime/core/log.h"

namespace rpg::plans {

using rt::Json;

namespace {

constexpr std::string_view kPlanEnding = ".plan.json", kThemeEnding = ".json";
constexpr int kMaxAncestors = 8;
constexpr int kMaxCells = 256;  // the most cells along a side

template <class T>
bool Is(const Json& json) {
  return json.GetIf<T>() != nullptr;
}
template <class Element>
bool IsListOf(const Json& json) {
  return Is<Json::Array>(json) && std::ranges::all_of(*json.GetIf<Json::Array>(), Is<Element>);
}
bool IsObjectOfObjects(const Json& json) {
  return Is<Json::Object>(json) &&
         std::ranges::all_of(*json.GetIf<Json::Object>(), Is<Json::Object>, &Json::Member::value);
}

constexpr struct Key {
  std::string_view name, kind;
  bool (*hasRightType)(const Json&);
} kKeys[] = {
    {"about", "a text", Is<std::string>},
    {"theme", "a path", Is<std::string>},
    {"like", "a path", Is<std::string>},
    {"material", "a path", Is<std::string>},
    {"water", "a path", Is<std::string>},
    {"room", "the class of its slots", Is<std::string>},
    {"masonry", "an object", Is<Json::Object>},
    {"seed", "a whole number", Is<std::int64_t>},
    {"rows", "a list of texts", IsListOf<std::string>},
    {"objects", "a list of objects", IsListOf<Json::Object>},
    {"level", "an object", Is<Json::Object>},
    {"legend", "an object for each sign", IsObjectOfObjects},
    {"grounds", "an object for each name", IsObjectOfObjects},
};

// Sets a member. Objects are merged member by member, `levels` deep, and null removes the member.
void SetMember(Json& object, std::string_view name, const Json& value, int levels) {
  if (value.isNull()) return void(object.Remove(name));
  Json* known = object.Get(name);
  if (levels == 0 || !known || !Is<Json::Object>(*known) || !Is<Json::Object>(value)) return object.Set(name, value);
  for (auto& [inner, innerValue] : *value.GetIf<Json::Object>()) SetMember(*known, inner, innerValue, levels - 1);
}

}  // namespace

Plan::Plan(const rt::Resources::Source& source) : m_place(source.place), m_rowsPlace(source.place) {
  for (const char* key : {"level", "legend", "grounds"}) m_all.Set(key, Json::Object());
  for (const char* key : {"rows", "objects"}) m_all.Set(key, Json::Array());
  Merge(source.text, source.place, kPlanEnding, 0);
  if (m_isValid) ReadRows();
}

void Plan::Inherit(const std::string& path, std::string_view ending, const std::string& mentionedAt, int depth) {
  std::string file = path + std::string(ending);
  auto* text = rt::Resources::Load<rt::TextAsset>(file.substr(0, file.size() - kThemeEnding.size()));
  if (!text) return ReportMistake(mentionedAt, "there is no " + file);
  if (depth > kMaxAncestors) return ReportMistake(mentionedAt, file + " is like itself");
  Merge(text->text(), rt::Resources::root() + "/" + file, ending, depth);
}

void Plan::Merge(std::string_view text, const std::string& place, std::string_view ending, int depth) {
  Json json;
  if (std::string error; !Json::Parse(text, json, &error)) return ReportMistake(place, error);
  if (!Is<Json::Object>(json)) return ReportMistake(place, "expected an object");
  for (auto& [name, value] : *json.GetIf<Json::Object>()) {
    const Key* key = std::ranges::find(kKeys, name, &Key::name);
    if (key == std::end(kKeys)) ReportMistake(place, fmt::format("there is no key \"{}\"", name));
    else if (!key->hasRightType(value)) ReportMistake(place, fmt::format("\"{}\" must be {}", name, key->kind));
  }
  if (!m_isValid) return;

  if (const Json* like = json.Get("like")) Inherit(*like->GetIf<std::string>(), ending, place, depth + 1);
  if (const Json* theme = json.Get("theme")) Inherit(*theme->GetIf<std::string>(), kThemeEnding, place, depth + 1);
  if (json.Get("rows")) m_rowsPlace = place;
  for (auto& [name, value] : *json.GetIf<Json::Object>())
    if (name == "objects")
      std::ranges::copy(*value.GetIf<Json::Array>(), back_inserter(*m_all.Get(name)->GetIf<Json::Array>()));
    else SetMember(m_all, name, value, name == "legend" ? 1 : 2);
}

void Plan::ReadRows() {
  for (const Json& row : *(*this)["rows"].GetIf<Json::Array>())
    m_rows.insert(m_rows.begin(), *row.GetIf<std::string>());
  std::size_t wanted = m_rows.empty() ? 0 : m_rows.back().size();
  if (wanted == 0 || wanted > kMaxCells || depth() > kMaxCells)
    return ReportMistake(m_rowsPlace, fmt::format("a plan has 1 to {} rows and columns", kMaxCells));
  for (auto& [sign, entry] : *(*this)["legend"].GetIf<Json::Object>())
    if (sign.size() != 1) ReportMistake(m_place, fmt::format("legend: \"{}\" is not one plain sign", sign));

  for (int z = depth() - 1; z >= 0; --z) {
    const std::string& row = m_rows[z];
    if (row.size() != wanted)
      ReportMistake(PlaceOf({int(std::min(row.size(), wanted)), z}),
                    fmt::format("this row has {} signs, the first has {}", row.size(), wanted));
    for (int x = 0; x < std::ssize(row); ++x)
      if (!(*this)["legend"].Get({&row[x], 1}))
        ReportMistake(PlaceOf({x, z}), fmt::format("the legend has no {:?}", row[x]));
  }
}

const Json& Plan::operator[](std::string_view key) const {
  static const Json none;
  const Json* value = m_all.Get(key);
  return value ? *value : none;
}

const Json& Plan::EntryOf(Cell cell) const {
  static const Json outside = Json::Object();
  if (cell.x < 0 || cell.z < 0 || cell.x >= width() || cell.z >= depth()) return outside;
  return *(*this)["legend"].Get({&m_rows[cell.z][cell.x], 1});
}

std::string Plan::PlaceOf(Cell cell) const {
  return fmt::format("{}: row {}, column {}", m_rowsPlace, depth() - cell.z, cell.x + 1);
}

void Plan::ReportMistake(std::string_view place, std::string_view what) {
  rt::LogError("{}: {}", place, what);
  m_isValid = false;
}

}  // namespace rpg::plans
