#pragma once

#include "kit/kit.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/world.h"

namespace test {

using Lines = std::vector<std::string>;

// Writes down the calls that it gets.
class Receiver : public rt::Component {
  RT_CLASS(Receiver, rt::Component)
 public:
  Lines lines;
  std::function<void()> afterCall;

  void Say(std::string text) {
    lines.push_back(std::move(text));
    if (afterCall) afterCall();
  }
  void Hit() { Say("hit"); }
  void Lunge(float length) { Say(fmt::format("lunge {}", length)); }
  void Count(int number) { Say(fmt::format("count {}", number)); }
  void Sound(rt::Ref<rt::Object> asset) { Say("sound " + dynamic_cast<rt::Asset&>(*asset).path()); }
};

// A figure with one arm, and a receiver.
class FigureTest : public kit::PeerTest {
 protected:
  FigureTest() {
    arm.SetLocalPosition({0, 1, 0});
    rt::Clock::current().maxStep = INFINITY;  // whole clips in one frame
  }

  // An asset of a class from its members.
  template <class T>
  T* Make(const std::string& members) {
    std::string path = "asset" + std::to_string(++m_assets);
    AddFile(path + ".asset.json", R"({"class": ")" + T::StaticType().name + "\", " + members + "}");
    return rt::Resources::Load<T>(path);
  }
  Lines Read() { return std::exchange(receiver.lines, {}); }

  rt::World& world = rt::World::current();
  rt::SceneObject& figure = world.Create("figure");
  rt::Transform& arm = world.Create("Arm", &figure.transform()).transform();
  Receiver& receiver = figure.Add<Receiver>();

 private:
  int m_assets = 0;
};

}  // namespace test
