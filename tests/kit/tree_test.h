#pragma once

#include "foundation/game_time.h"
#include "kit/kit.h"
#include "runtime/scene/world.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/tree_asset.h"

namespace kit {

// Tasks are tried as the game gets them: from the text of a tree.
class TreeTest : public PeerTest {
 protected:
  using Lines = std::vector<std::string>;

  // The margin is where the text's first line begins, so that it can be indented with the test.
  static void AddTree(const std::string& path, std::string text) {
    if (text.starts_with('\n')) {
      const std::string margin = text.substr(0, text.find_first_not_of(" \n"));
      for (std::size_t at = 0; (at = text.find(margin, at)) != text.npos; ++at) text.replace(at, margin.size(), "\n");
      text.erase(0, 1);
    }
    AddFile(path + ".tree", std::move(text));
  }
  rt::TreeAsset* Load(std::string text) {
    std::string path = fmt::format("tree{}", ++m_count);
    AddTree(path, std::move(text));
    return rt::Resources::Load<rt::TreeAsset>(path);
  }
  rt::SceneObject& Make(std::string json) {
    std::string path = fmt::format("thing{}", ++m_count);
    AddFile(path + ".object.json", std::move(json));
    return *world.Copy(Loaded(rt::Resources::Load<rt::SceneObject>(path)));
  }

  // Starts a tree on `body`, with these values for its variables. It has not been ticked yet.
  void Run(std::string text, rt::OrderedMap<std::string, rt::Value> values = {}) {
    tree = &body->Add<rt::BehaviorTree>();
    tree->onStart.Add(tree.get(), [this, values] {
      for (auto& [name, value] : values) tree->SetVariable(name, value);
    });
    tree->Run(&Loaded(Load(std::move(text))));
  }
  // Whether a line succeeds at its first tick.
  bool Succeeds(const std::string& line, const std::string& variables = "",
                rt::OrderedMap<std::string, rt::Value> values = {}) {
    Run("var succeeded bool\n" + variables + "\nIf\n  " + line + "\n  Set $succeeded true", std::move(values));
    tree->Tick();
    return Get<bool>("succeeded");
  }
  template <class T>
  T Get(std::string_view variable) const {
    auto slot = tree->Find<rt::tree::Shared<T>>(variable);
    EXPECT_TRUE(slot.isBound()) << variable;
    return *slot;
  }

  static void Frames(int count = 1, float seconds = 0.25f) {
    for (int i = 0; i < count; ++i) Step(1, seconds);
  }

  // Moves the game clock before the trees tick, as the application does.
  TreeTest() {
    world.RegisterStep(rt::World::Stage::Devices, [] { vald::GameTime::Update(false); });
  }

  rt::World& world = rt::World::current();
  rt::Ref<rt::SceneObject> body = &world.Create("body");
  rt::Ref<rt::BehaviorTree> tree;

 private:
  template <class T>
  T& Loaded(T* loaded) const {
    if (!loaded) throw std::runtime_error(log.errors().at(0));
    return *loaded;
  }

  int m_count = 0;
};

}  // namespace kit
