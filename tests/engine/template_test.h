#pragma once

#include "kit/kit.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace test {

// Writes down the calls of a template: {"method": "Note", "argument": "in"}
class Diary : public rt::Component {
  RT_CLASS(Diary, rt::Component)
 public:
  void Note(const std::string& text) { m_text += (m_text.empty() ? "" : " ") + text; }
  std::string Read() { return std::exchange(m_text, {}); }

 private:
  std::string m_text;
};

// Components are tried as the game gets them: from content.
class TemplateTest : public kit::PeerTest {
 protected:
  template <class T = rt::SceneObject>
  T& Load(std::string json) {
    std::string path = fmt::format("thing{}", ++m_count);
    AddFile(path + ".object.json", std::move(json));
    T* original = rt::Resources::Load<T>(path);
    if (!original) throw std::runtime_error(log.errors().at(0));
    return *original;
  }
  template <class T = rt::SceneObject>
  T& Make(std::string json) {
    return *world.Copy(Load<T>(std::move(json)));
  }

  rt::World& world = rt::World::current();

 private:
  int m_count = 0;
};

}  // namespace test
