#pragma once

#include "runtime/core/type.h"

namespace rt {

class SceneObject;

// Something that content files hold: a text, a picture, a clip. Shared by all who load it, alive until it is unloaded.
class Asset : public Object {
  RT_CLASS(Asset, Object)
 public:
  const std::string& path() const { return m_path; }  // without ending

 private:
  friend class Resources;
  std::string m_path;
};

class TextAsset : public Asset {
  RT_CLASS(TextAsset, Asset)
 public:
  std::string bytes;
  std::string_view text() const;  // without a byte order mark
};

// Content by path ("Items/item_torch": "/" between folders, no ending) and by type. The folder `content/` and what
// tests add in memory; nothing outside is ever read.
//
//   *.object.json   a template: an object with its components and children. Loaded as SceneObject or as the class of
//                   a component on its root; never runs itself, and is copied by World::Copy
//   *.scene.json    a scene, for World::LoadScene
//   *.asset.json    an asset with described members: {"class": "rt.AudioClip", ...}
//   other endings   by the loaders that register for them; texts and bytes otherwise
class Resources {
 public:
  // None, without a line in the log, when there is nothing of this type at the path. Wrong content is logged with its
  // file, object and member, and gives none.
  static Object* Load(std::string_view path, const Type& type);
  template <class T>
  static T* Load(std::string_view path) {
    return static_cast<T*>(Load(path, TypeOf<T>()));
  }
  static void Unload(Object* asset);  // who still refers to it finds none
  // Paths of all assets of a type in a folder, sorted.
  static std::vector<std::string> List(std::string_view folder, const Type& type);

  // Makes an asset of `type` from the bytes of files that end like this (".png").
  using Loader = std::unique_ptr<Asset> (*)(std::string_view bytes);
  static void Register(std::string_view ending, const Type& type, Loader loader);

  static void SetRoot(std::string folder);
  static const std::string& root();
  static void AddFile(std::string path, std::string bytes);  // with ending; in front of the folder's files
  // The bytes of a file below the root, by path with ending.
  static bool Read(std::string_view file, std::string& bytes);
  // No "..", "\", drive, leading "/" or control character: stays below the root it is joined to.
  static bool IsSafePath(std::string_view path);
};

}  // namespace rt
