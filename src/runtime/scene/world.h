#pragma once

#include <span>

#include "runtime/scene/scene_object.h"

namespace rt {

class ComponentList;

class Scene {
 public:
  const std::string& name() const { return m_name; }  // the last part of the scene's path
  const std::string& path() const { return m_path; }
  const std::vector<SceneObject*>& roots() const { return m_roots; }

 private:
  friend class World;
  friend class Transform;
  std::string m_name, m_path;
  std::vector<SceneObject*> m_roots;
};

// The scenes and objects of a peer, and its frame loop.
class World {
 public:
  static World& current();
  World();
  ~World();

  // --- objects
  SceneObject& Create(std::string name, Transform* parent = nullptr);
  // Copies a template or a live object with all below it: only members that content may set are copied, and references
  // within the original are redirected to the copy. If the copy is active, its creation callbacks run inside the call,
  // after its place is set. Returns null when the original was destroyed before, or the copy destroys itself at once.
  SceneObject* Copy(const SceneObject& original, Transform* parent = nullptr, bool keepWorldTransform = false);
  SceneObject* Copy(const SceneObject& original, Vec3 position, Quat rotation, Transform* parent = nullptr);
  template <std::derived_from<Component> T, class... Place>
  T* Copy(const T& original, Place... place) {  // copies the component's object, and returns the copy's component
    SceneObject* copy = Copy(original.object(), place...);
    return copy ? copy->Get<T>() : nullptr;
  }

  // Destroys an object at the end of the frame, or after so many scaled seconds; until then it can still be found.
  // Ignores null and destroyed objects. When a component is destroyed, its object remains.
  void Destroy(Object* object, float delay = 0);
  void DestroyImmediate(Object* object);
  void KeepAlive(SceneObject& root);  // survives scene changes

  // --- scenes
  // Replaces all loaded scenes by one of content, at the start of a later frame: the last request wins. An unknown name
  // is logged and changes nothing.
  void LoadScene(std::string_view name);
  bool loading() const;
  Scene& activeScene();
  const std::vector<std::unique_ptr<Scene>>& scenes() const;  // the last one holds the persistent objects
  static std::vector<std::string> sceneList();                // paths, in the order of "scenes.json"

  SceneObject* Find(std::string_view name) const;  // active objects only
  static int LayerNumber(std::string_view name);   // of the list "layers" in "layers.json"; -1 when unknown
  // Every live component of a class in all scenes, in the order of creation. Cheap: it reads a list that is kept up to
  // date.
  template <class T>
  std::vector<T*> All(bool includeInactive = false) const {
    std::vector<T*> result;
    for (Component* component : AllOf(T::StaticType(), includeInactive)) result.push_back(static_cast<T*>(component));
    return result;
  }
  std::vector<Component*> AllOf(const Type& type, bool includeInactive) const;

  // --- the frame
  // Advances the clock by so many seconds and runs one frame: devices; fixed steps; updates, in the order of creation;
  // behaviour trees, agents and animators; late updates; ends of frame; destruction; drawing.
  void Frame(float seconds);
  // Modules of the runtime register a step that runs at this stage of every frame. Steps of the same stage run in the
  // order in which they joined.
  enum class Stage { Devices, Simulate, Contacts, AfterSteps, Trees, Agents, Animate, EndOfFrame, Draw };
  void RegisterStep(Stage stage, std::function<void()> step);
  float interpolationFactor()
      const;  // for interpolation: how far the frame is between the last fixed step and the next, 0 to 1
  // Runs this component's updates before those of all others: for the application's frame object.
  void UpdateFirst(Component& component);
  void Pause(bool paused);  // calls OnApplicationPause of every component
  bool paused() const;      // the window is minimised, or another one has the keyboard
  void Quit();              // notifies every component; the program ends after this frame
  bool isQuitting() const;

 private:
  friend class Component;
  friend class SceneObject;
  friend class Transform;
  friend class ContentReader;
  friend class Copier;
  friend class ObjectAsset;
  struct Data;

  SceneObject& Make(Scene* scene);                     // not yet linked
  void Link(Transform& transform, Transform* parent);  // as the last child, or the last root of its scene
  void Unlink(Transform& transform);
  void Attach(SceneObject& object, std::unique_ptr<Component> component);
  void Register(Component& component, bool known);   // adds the component to the lists that All reads, or removes it
  void SetScene(SceneObject& object, Scene* scene);  // also moves all objects below it
  Scene* SceneForChild(Transform*& parent);  // the scene for a new child of `parent`; sets a destroyed parent to null
  SceneObject* ActivateCopy(SceneObject& copy);

  // Runs the callbacks that are due after the active flags of objects, or of any below them, have changed.
  void Refresh(std::span<SceneObject* const> roots);
  void Refresh(SceneObject& root) { Refresh(std::array{&root}); }
  void Enable(Component& component);
  void Disable(Component& component);
  void End(SceneObject& object);
  void End(Component& component);
  void QueueFree(SceneObject& object);

  void ChangeScene();
  void RunStage(Stage stage);
  void RunStart(Component& component);
  void RunStarts();
  void RunUpdates(ComponentList& list, void (Component::*operation)());
  void TrackRoutines(Component& component);
  void RunRoutines(Wait::Moment moment);
  void DestroyQueued();

  std::unique_ptr<Data> m_data;
};

inline void Destroy(Object* object, float delay = 0) {
  World::current().Destroy(object, delay);
}

}  // namespace rt
