#pragma once

#include "runtime/core/json.h"

namespace rt {

class SceneObject;
class TemplateNotes;

// Something loaded from content files: a text, a texture, a sound clip. Shared by all who load it, and loaded again
// after it was unloaded.
class Asset : public Object {
  RT_CLASS(Asset, Object)
 public:
  static constexpr bool kCreatedOnlyByContent = true;  // a save or a peer can't create one

  const std::string& path() const { return m_path; }  // without extension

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

// A template, from a *.object.json file: an object that never runs, but is copied.
class ObjectAsset : public Asset {
  RT_CLASS(ObjectAsset, Asset)
 public:
  ~ObjectAsset() override;
  SceneObject& root() const { return *m_root; }
  bool isBuilt() const { return m_root != nullptr; }  // false while its file is being read
  bool isComplete() const { return m_isComplete; }    // false until the templates that it refers to are loaded, too
  // The paths of objects named like "_Text" that fill no member: a mistake, unless the file is a template and files
  // that use it have the member.
  const std::vector<std::string>& unmatchedNames() const { return m_unmatchedNames; }

 private:
  friend class ContentReader;
  SceneObject* m_root = nullptr;
  bool m_isComplete = false;
  std::shared_ptr<const TemplateNotes> m_notes;
  std::vector<std::string> m_unmatchedNames;
};

// A *.scene.json file: its objects are the children of the root.
class SceneAsset : public ObjectAsset {
  RT_CLASS(SceneAsset, ObjectAsset)
};

// Loads content by path ("Items/item_torch": "/" between folders, no extension) and by type, from the folder `content/`
// and from files that tests add in memory. Nothing outside is ever read.
//
//   *.object.json   a template, loaded as SceneObject or as the class of a component on its root
//   *.scene.json    a scene, for World::LoadScene
//   *.asset.json    an asset with described members: {"class": "rt.Material", ...}
//   others          by the loaders that register for them; .txt, .json and .bytes also as TextAsset
//
// An object. All keys are optional; an unknown key or member is an error.
//   {"name": "Door", "layer": "Wall", "active": true, "position": [0, 1, 0], "rotation": [0, 90, 0], "scale": 2,
//    "rpg.location.Door": {"_Angle": 90, "_Hinge": "./Frame/Hinge", "_Sound": "Sounds/creak"},       a component
//    "BoxCollider": [{"_Size": 2}, {"_Size": [1, 3, 1]}],                    two of a class; "rt." is left out
//    "children": [...]}
//
// Values. A vector is a list, or one number for all axes; a colour is a list or "#ffcc00"; a rotation is a list of
// three angles; flags are "A|B". "$gold" stands for that entry of the theme (theme.h), except in a member that is a
// text.
//
// References. "./A/B" is the object A/B below the root of this file, "." is the root, and "*/B" is the only object
// named B anywhere below it; objects inside templates are considered only if the file itself has none of that name. The
// member gets the object, or its component of the type that the member needs; "*/B:Light" chooses the component's
// class. Other texts are paths of content.
//
// Filling members by name. An object named "_Hinge" fills the member _Hinge of the root's components, unless the file
// sets that member; several objects fill a list. If the member is a record, the objects below "_Hinge" fill the
// record's members in the same way. The file may also name the object for a record: "_Player": "*/Left". In a scene,
// each of its "objects" is a root for this, and for calls. An object that has to keep its name, as the parts of a
// template do, names the member apart: {"name": "*/Label", "fills": "_Health"}. In this way the object of a record can
// fill one of the record's members itself.
//
// Calls (actions.h) without a target go to the root, and may be just a name: "_OnClick": ["UI_Yes", "CloseWindow"].
//
// Templates. With "template": "UI/Kit/button" an object starts as a copy of that file, and its other keys change the
// copy:
//   - a component's class changes the template's component of that class. A derived class replaces it, and takes over
//     its members and the references to it. A list replaces the template's list; a map adds to the template's map;
//   - a child named like one of the template's ("Label", "Frame/Label", "*/Label") changes that one; any other is new.
// The root of a template may offer two things to the files that use it, directly or through another template:
//   "parameters": {"text": "./Label:Text._Text"}     they write "text": "yes" to set that member. A parameter may
//                                                    also set a key of an inner object ("*/Icon:active",
//                                                    "*/Ok:text"), or several members or keys, given as a list
//   "inside": "./Panel/Content"                      their new children go there, and "./Child" still finds them
class Resources {
 public:
  // Returns null, without a line in the log, when there is nothing of this type at the path. Broken content, and a path
  // that leaves the root, return null and log an error with the file, object and member.
  static Object* Load(std::string_view path, const Type& type);
  template <class T>
  static T* Load(std::string_view path) {
    return static_cast<T*>(Load(path, TypeOf<T>()));
  }
  static void TakeOwnership(std::unique_ptr<Asset> asset);  // takes ownership of an asset that has no path
  static void Unload(Object* asset);                        // references to it become null
  // Call it when a loading screen comes and when it goes. When it goes, unloads all assets that nothing refers to: most
  // are templates that have only been copied. Assets that were loaded or requested during play in the last location are
  // kept, since loading them again there would delay a frame.
  static void SetLoading(bool underway);
  // Paths of all assets of a type in a folder, sorted.
  static std::vector<std::string> List(std::string_view folder, const Type& type);

  // Registers a loader for files with this extension (".png"): it makes an asset of `type` from their bytes. To be
  // constructed at program start.
  using Loader = std::unique_ptr<Asset> (*)(std::string_view bytes);
  struct RegisteredLoader {
    RegisteredLoader(std::string_view ending, const Type& (*type)(), Loader loader);
  };

  // Generates content files from a source that is easier to write: from "Locations/camp.script" the files
  // "Locations/camp.quest.json" and "Locations/camp.info.json". When a file is missing, runs the generators for all
  // sources that share its name up to the first ".". The results are kept until the next loading screen goes. If a file
  // of the same name exists, it is used instead of the generated one. A generator logs the mistakes in its source, or
  // throws.
  struct Source {
    std::string path;   // without extension
    std::string place;  // the source's file name, for messages
    std::string_view text;
  };
  using GeneratedFiles = OrderedMap<std::string, std::string>;  // extension -> bytes
  using Generator = GeneratedFiles (*)(const Source& source);
  struct RegisteredGenerator {
    RegisteredGenerator(std::string_view sourceEnding, Generator generator);
  };

  static void SetRoot(std::string folder);
  static const std::string& root();
  // With extension; hides a file of the same name in the folder.
  static void AddFile(std::string file, std::string bytes);
  // The bytes of a file below the root, by path with extension.
  static bool Read(std::string_view file, std::string& bytes);
  static Json ReadJson(std::string_view file);  // null when the file is missing or broken; a broken one is logged
  // All files whose path begins with `start`, sorted, including those that can be generated.
  static std::vector<std::string> ListFiles(std::string_view start = {});
  // Loads a file by its extension, to check all of content. Null when no loader is registered for it.
  static Asset* LoadFile(std::string_view file);

 private:
  struct FileKind;
  static std::vector<FileKind>& fileKinds();
  static Asset* LoadFile(const std::string& file, const FileKind& kind);
};

}  // namespace rt
