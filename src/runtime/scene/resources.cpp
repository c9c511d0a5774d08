#include "runtime/scene/resources.h"

#include <filesystem>
#include <map>

#include "runtime/core/files.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/core/text.h"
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

namespace {

struct FileKind {
  std::string ending;
  const Type& (*type)();
  Resources::Loader load;  // null: JSON, read by the content reader
};

std::vector<FileKind>& fileKinds() {
  static std::vector<FileKind> kinds{{".object.json", &TypeOf<ObjectAsset>, nullptr},
                                     {".scene.json", &TypeOf<SceneAsset>, nullptr},
                                     {".asset.json", &TypeOf<Asset>, nullptr}};
  return kinds;
}

std::unique_ptr<Asset> ReadText(std::string_view bytes) {
  auto text = std::make_unique<TextAsset>();
  text->bytes = bytes;
  return text;
}
const Resources::Registered s_txt(".txt", &TypeOf<TextAsset>, &ReadText);
const Resources::Registered s_json(".json", &TypeOf<TextAsset>, &ReadText);
const Resources::Registered s_bytes(".bytes", &TypeOf<TextAsset>, &ReadText);

struct ResourceState {
  World& world = World::current();  // made first, so that it outlives the templates
  std::string root;
  std::map<std::string, std::string, std::less<>> files;  // in memory
  std::multimap<std::string, std::unique_ptr<Asset>, std::less<>> assets;
};
PerPeer<ResourceState> s_state;

std::string DefaultRoot() {
  std::error_code none;
  fs::path program = fs::read_symlink("/proc/self/exe", none).parent_path();
  for (const fs::path& folder : {fs::path("content"), program / "content", program / "../../content"})
    if (fs::is_directory(folder, none)) return folder.lexically_normal().string();
  return "content";
}

}  // namespace

Resources::Registered::Registered(std::string_view ending, const Type& (*type)(), Loader loader) {
  fileKinds().push_back({std::string(ending), type, loader});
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
  if (auto known = s_state->files.find(file); known != s_state->files.end()) {
    bytes = known->second;
    return true;
  }
  std::string path = fs::path(root()) / file;
  return IsFile(path) && Guarded("content", [&] { bytes = ReadFile(path); });
}

std::vector<std::string> Resources::Files() {
  std::vector<std::string> result;
  for (auto& [file, bytes] : s_state->files) result.push_back(file);
  std::error_code none;
  for (fs::recursive_directory_iterator it(root(), none), end; it != end; it.increment(none))
    if (it->is_regular_file(none)) result.push_back(it->path().lexically_relative(root()).generic_string());
  std::sort(result.begin(), result.end());
  result.erase(std::unique(result.begin(), result.end()), result.end());
  return result;
}

void Resources::Keep(std::unique_ptr<Asset> asset) {
  s_state->assets.emplace("", std::move(asset));
}

// The object's component of the wanted class, or itself, or the asset.
static Object* As(Asset& asset, const Type& type) {
  if (asset.type().Is(type)) return &asset;
  if (asset.type().Is(SceneAsset::StaticType()) || !asset.type().Is(ObjectAsset::StaticType())) return nullptr;
  SceneObject& root = static_cast<ObjectAsset&>(asset).root();
  if (type.Is(SceneObject::StaticType())) return &root;
  for (auto& component : root.components())
    if (component->type().Is(type)) return component.get();
  return type.Is(Transform::StaticType()) ? &root.transform() : nullptr;
}

Object* Resources::Load(std::string_view path, const Type& type) {
  if (!IsSafePath(path)) return nullptr;
  auto [from, to] = s_state->assets.equal_range(path);
  for (; from != to; ++from)
    if (Object* known = As(*from->second, type)) return known;

  bool isObject = type.Is(Component::StaticType()) || type.Is(SceneObject::StaticType());
  for (const FileKind& kind : fileKinds()) {
    const Type& made = kind.type();
    bool mayFit = isObject ? &made == &ObjectAsset::StaticType()
                           : made.Is(type) || (&made == &Asset::StaticType() && type.Is(made));
    std::string file = std::string(path) + kind.ending, bytes;
    if (!mayFit || !Read(file, bytes)) continue;
    try {
      std::unique_ptr<Asset> asset;
      if (kind.load) {
        asset = kind.load(bytes);
        if (!asset) throw std::runtime_error("can't be read");
        asset->m_path = path;
        return As(*s_state->assets.emplace(path, std::move(asset))->second, type);
      }
      Json json;
      std::string error;
      if (!Json::Parse(bytes, json, &error)) throw std::runtime_error(error);
      const Type* actual = &made;
      if (actual == &Asset::StaticType()) {
        const Json* tag = json.Get("class");
        const std::string* name = tag ? tag->If<std::string>() : nullptr;
        actual = name ? FindType(*name) : nullptr;
        if (!actual || !actual->create || !actual->Is(Asset::StaticType()))
          throw std::runtime_error("there is no class " + (name ? *name : "named"));
        if (!actual->Is(type)) continue;
      }
      asset.reset(static_cast<Asset*>(actual->create()));
      asset->m_path = path;
      auto entry =
          s_state->assets.emplace(path, std::move(asset));  // known before it is read: files may name each other
      try {
        ContentReader reader;
        if (actual->Is(ObjectAsset::StaticType())) reader.ReadObjects(static_cast<ObjectAsset&>(*entry->second), json);
        else reader.ReadAsset(*entry->second, json);
      } catch (...) {
        s_state->assets.erase(entry);
        throw;
      }
      return As(*entry->second, type);
    } catch (const std::exception& error) {
      LogError("{}/{}: {}", root(), file, error.what());
      return nullptr;
    }
  }
  return nullptr;
}

void Resources::Unload(Object* asset) {
  auto& assets = s_state->assets;
  auto* component = dynamic_cast<Component*>(asset);
  Object* root = component ? &component->object() : asset;
  for (auto entry = assets.begin(); entry != assets.end(); ++entry) {
    auto* object = dynamic_cast<ObjectAsset*>(entry->second.get());
    if (entry->second.get() != asset && !(object && &object->root() == root)) continue;
    assets.erase(entry);
    return;
  }
}

std::vector<std::string> Resources::List(std::string_view folder, const Type& type) {
  std::vector<std::string> result;
  std::string start = std::string(folder) + "/";
  for (const std::string& file : Files()) {
    if (!file.starts_with(start) || file.find('/', start.size()) != file.npos) continue;
    for (const FileKind& kind : fileKinds()) {
      if (!file.ends_with(kind.ending)) continue;
      std::string path = file.substr(0, file.size() - kind.ending.size());
      if (Load(path, type)) result.push_back(path);
      break;
    }
  }
  return result;
}

}  // namespace rt
