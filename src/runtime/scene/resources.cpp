#include "runtime/scene/resources.h"

#include <filesystem>
#include <map>
#include <unordered_map>

#include "runtime/core/files.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/core/text.h"
#include "runtime/scene/asset_references.h"
#include "runtime/scene/content_reader.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rt::Asset) {}
RT_DESCRIBE(rt::TextAsset) {}
RT_DESCRIBE(rt::ObjectAsset) {}
RT_DESCRIBE(rt::SceneAsset) {}

namespace rt {

namespace fs = std::filesystem;

std::string_view TextAsset::text() const {
  return WithoutByteOrderMark(bytes);
}

ObjectAsset::~ObjectAsset() {
  if (m_root) World::current().End(*m_root);
}

struct Resources::FileKind {
  std::string ending;
  const Type& (*type)();
  Loader load;  // null: JSON, read by the content reader
};

std::vector<Resources::FileKind>& Resources::fileKinds() {
  static std::vector<FileKind> kinds{{".object.json", &TypeOf<ObjectAsset>, nullptr},
                                     {".scene.json", &TypeOf<SceneAsset>, nullptr},
                                     {".asset.json", &TypeOf<Asset>, nullptr}};
  return kinds;
}

namespace {

std::unique_ptr<Asset> ReadText(std::string_view bytes) {
  auto text = std::make_unique<TextAsset>();
  text->bytes = bytes;
  return text;
}
const Resources::RegisteredLoader s_txt(".txt", &TypeOf<TextAsset>, &ReadText);
const Resources::RegisteredLoader s_json(".json", &TypeOf<TextAsset>, &ReadText);
const Resources::RegisteredLoader s_bytes(".bytes", &TypeOf<TextAsset>, &ReadText);

struct Loaded {
  std::unique_ptr<Asset> asset;
  int place;  // number of the last location in which it was requested during play
};

struct ResourceState {
  World& world = World::current();  // made first, so that it outlives the templates
  std::string root;
  std::map<std::string, std::string, std::less<>> files;      // in memory
  std::map<std::string, std::string, std::less<>> generated;  // by path
  std::unordered_set<std::string> generatedSources;
  std::unordered_map<std::string, Loaded> assets;  // by file
  std::vector<std::unique_ptr<Asset>> kept;
  int place = 0;
  bool loading = false;
};
PerPeer<ResourceState> s_state;

std::string DefaultRoot() {
  std::error_code none;
  fs::path program = fs::read_symlink("/proc/self/exe", none).parent_path();
  for (const fs::path& folder : {program / "content", program / "../../content"})
    if (fs::is_directory(folder, none)) return folder.lexically_normal().string();
  return "content";
}

bool ReadStored(std::string_view file, std::string& bytes) {
  if (auto known = s_state->files.find(file); known != s_state->files.end()) {
    bytes = known->second;
    return true;
  }
  std::string path = fs::path(Resources::root()) / file;
  return IsFile(path) && CatchAndLog("content", [&] { bytes = ReadFile(path); });
}

OrderedMap<std::string, Resources::Generator>& generators() {  // by the ending of their sources
  static OrderedMap<std::string, Resources::Generator> all;
  return all;
}

// Runs the generators of the sources that share their name with the file.
void RunGeneratorsFor(std::string_view file) {
  std::string path(file.substr(0, file.find('.', file.size() - BaseName(file).size())));
  for (auto& [ending, generator] : generators()) {
    std::string source = path + ending, bytes;
    if (s_state->generatedSources.contains(source) || !ReadStored(source, bytes)) continue;
    // Inserted before the generator runs: it may ask for files of the same name, which would run it again.
    s_state->generatedSources.insert(source);
    std::string place = fmt::format("{}/{}", Resources::root(), source);
    CatchAndLog(place, [&] {
      for (auto& [madeEnding, made] : generator({path, place, WithoutByteOrderMark(bytes)}))
        s_state->generated[path + madeEnding] = std::move(made);
    });
  }
}

}  // namespace

Resources::RegisteredLoader::RegisteredLoader(std::string_view ending, const Type& (*type)(), Loader loader) {
  fileKinds().push_back({std::string(ending), type, loader});
}

Resources::RegisteredGenerator::RegisteredGenerator(std::string_view sourceEnding, Generator generator) {
  generators()[std::string(sourceEnding)] = generator;
  RegisteredLoader(sourceEnding, &TypeOf<TextAsset>, &ReadText);
}

void Resources::SetRoot(std::string folder) {
  s_state->root = std::move(folder);
}

const std::string& Resources::root() {
  if (s_state->root.empty()) s_state->root = DefaultRoot();
  return s_state->root;
}

void Resources::AddFile(std::string file, std::string bytes) {
  s_state->files[std::move(file)] = std::move(bytes);
}

bool Resources::Read(std::string_view file, std::string& bytes) {
  if (!IsSafePath(file)) return false;
  if (ReadStored(file, bytes)) return true;
  RunGeneratorsFor(file);
  auto made = s_state->generated.find(file);
  if (made == s_state->generated.end()) return false;
  bytes = made->second;
  return true;
}

static Json ParseFile(std::string_view bytes) {
  Json json;
  std::string error;
  if (!Json::Parse(WithoutByteOrderMark(bytes), json, &error)) throw std::runtime_error(error);
  return json;
}

Json Resources::ReadJson(std::string_view file) {
  Json json;
  if (std::string bytes; Read(file, bytes))
    CatchAndLog(fmt::format("{}/{}", root(), file), [&] { json = ParseFile(bytes); });
  return json;
}

std::vector<std::string> Resources::ListFiles(std::string_view start) {
  std::vector<std::string> result;
  for (auto& [file, bytes] : s_state->files) result.push_back(file);
  std::error_code none;
  const fs::path folder = fs::path(root()) / start.substr(0, start.rfind('/') + 1);
  for (fs::recursive_directory_iterator it(folder, none), end; it != end; it.increment(none))
    if (it->is_regular_file(none)) result.push_back(it->path().lexically_relative(root()).generic_string());
  std::erase_if(result, [&](const std::string& file) { return !file.starts_with(start); });
  for (const std::string& file : result)
    if (std::ranges::any_of(generators(), [&](auto& generator) { return file.ends_with(generator.first); }))
      RunGeneratorsFor(file);
  for (auto& [file, bytes] : s_state->generated)
    if (file.starts_with(start)) result.push_back(file);
  std::sort(result.begin(), result.end());
  result.erase(std::unique(result.begin(), result.end()), result.end());
  return result;
}

void Resources::TakeOwnership(std::unique_ptr<Asset> asset) {
  s_state->kept.push_back(std::move(asset));
}

// The asset, or the object of a template, or that object's component of the wanted class.
static Object* As(Asset& asset, const Type& type) {
  if (&asset.type() != &ObjectAsset::StaticType() || type.Is(Asset::StaticType()))
    return asset.type().Is(type) ? &asset : nullptr;
  auto& object = static_cast<ObjectAsset&>(asset);
  return object.isBuilt() ? object.root().As(type) : nullptr;
}

static const Type& AssetClassOf(const Json& json) {
  const Json* tag = json.Get("class");
  const std::string* name = tag ? tag->GetIf<std::string>() : nullptr;
  const Type* type = name ? FindType(*name) : nullptr;
  if (!type || !type->create || !type->Is(Asset::StaticType()) || type->Is(ObjectAsset::StaticType()))
    throw std::runtime_error(name ? "there is no asset class " + *name : "an asset needs a \"class\"");
  return *type;
}

Asset* Resources::LoadFile(const std::string& file, const FileKind& kind) {
  auto& assets = s_state->assets;
  if (auto known = assets.find(file); known != assets.end()) {
    if (!s_state->loading) known->second.place = s_state->place;
    return known->second.asset.get();
  }
  std::string bytes;
  if (!Read(file, bytes)) return nullptr;
  try {
    Json json = kind.load ? Json() : ParseFile(bytes);
    const Type& type = kind.load || &kind.type() != &Asset::StaticType() ? kind.type() : AssetClassOf(json);
    std::unique_ptr<Asset> made =
        kind.load ? kind.load(bytes) : std::unique_ptr<Asset>(static_cast<Asset*>(type.create()));
    if (!made) throw std::runtime_error("can't be read");
    made->m_path = file.substr(0, file.size() - kind.ending.size());
    const int place = s_state->loading ? -1 : s_state->place;
    // Stores the asset before it is read, since files may refer to each other.
    Asset& asset = *(assets[file] = {std::move(made), place}).asset;
    if (!kind.load) ContentReader().Read(asset, json);
    return &asset;
  } catch (const std::exception& error) {
    LogError("{}/{}: {}", root(), file, error.what());
    assets.erase(file);
    return nullptr;
  }
}

Asset* Resources::LoadFile(std::string_view file) {
  auto kind = std::ranges::find_if(fileKinds(), [&](const FileKind& k) { return file.ends_with(k.ending); });
  return kind == fileKinds().end() ? nullptr : LoadFile(std::string(file), *kind);
}

Object* Resources::Load(std::string_view path, const Type& type) {
  if (path.empty()) return nullptr;
  if (!IsSafePath(path)) {
    LogError("{:?} is no path inside the content", path);
    return nullptr;
  }
  bool isObject = type.Is(Component::StaticType()) || type.Is(SceneObject::StaticType());
  std::string file;
  for (const FileKind& kind : fileKinds()) {
    const Type& made = kind.type();
    bool mayFit = isObject ? &made == &ObjectAsset::StaticType()
                           : made.Is(type) || (&made == &Asset::StaticType() && type.Is(made));
    Asset* asset = mayFit ? LoadFile(file.assign(path).append(kind.ending), kind) : nullptr;
    if (Object* found = asset ? As(*asset, type) : nullptr) return found;
  }
  return nullptr;
}

void Resources::Unload(Object* asset) {
  auto* component = dynamic_cast<Component*>(asset);
  const Object* root = component ? &component->object() : asset;
  auto holds = [&](const std::unique_ptr<Asset>& known) {
    auto* object = dynamic_cast<ObjectAsset*>(known.get());
    return known.get() == asset || (object && object->isBuilt() && &object->root() == root);
  };
  std::erase_if(s_state->assets, [&](auto& entry) { return holds(entry.second.asset); });
  std::erase_if(s_state->kept, holds);
}

void Resources::SetLoading(bool underway) {
  if (!std::exchange(s_state->loading, underway) || underway) return;
  s_state->generated.clear();
  s_state->generatedSources.clear();
  for (std::size_t gone = 1; gone;) {  // unloading an asset may drop the last reference to others
    gone = std::erase_if(s_state->assets, [](auto& entry) {
      return entry.second.place != s_state->place && !IsReferredTo(*entry.second.asset);
    });
    gone += std::erase_if(s_state->kept, [](auto& asset) { return !IsReferredTo(*asset); });
  }
  ++s_state->place;
}

std::vector<std::string> Resources::List(std::string_view folder, const Type& type) {
  std::vector<std::string> result;
  std::string start = std::string(folder) + "/";
  for (const std::string& file : ListFiles(start)) {
    if (file.find('/', start.size()) != file.npos) continue;
    if (Asset* asset = LoadFile(file); asset && As(*asset, type)) result.push_back(asset->path());
  }
  return result;
}

}  // namespace rt
