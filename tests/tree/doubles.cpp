#include "doubles.h"

namespace test {

using namespace rt::tree;

static void Note(const std::string& text) {
  *diary += (diary->empty() ? "" : " ") + text;
}

// "Do a rrs": its ticks say running, running, success, and then the same again. Also f: failure, t: throws, d: destroys
// its object.
class Do : public Action {
  RT_CLASS(Do, Action)
 public:
  SharedText _Name, _Script = std::string("r");

  void OnStart() override { Note("+" + *_Name); }
  void OnEnd() override { Note("-" + *_Name); }
  Status OnUpdate() override {
    Note(*_Name);
    char step = (*_Script)[m_ticks++ % _Script->size()];
    if (step == 't') throw std::runtime_error("stumbled");
    if (step == 'd') rt::World::current().DestroyImmediate(&object());
    return step == 'r' ? Status::Running : SuccessIf(step != 'f');
  }

 private:
  std::size_t m_ticks = 0;
};
RT_DESCRIBE(test::Do) {
  RT_EDITOR(_Name, _Script);
}

// The same as a question.
class Ask : public Do {
  RT_CLASS(Ask, Action)
 public:
  bool interrupts() const override { return false; }
  void OnStart() override {}
  void OnEnd() override {}
};
RT_DESCRIBE(test::Ask) {
  RT_EDITOR(_Name, _Script);
}

// Notes its other hooks, and the event "poke".
class Watch : public Do {
  RT_CLASS(Watch, Action)
 public:
  void OnLoad() override {
    Note("load:" + *_Name);
    tree().Listen("poke", this, [this] { Note("poked:" + *_Name); });
  }
  void OnFirstStart() override { Note("first:" + *_Name); }
  void OnPause(bool paused) override { Note((paused ? "pause:" : "resume:") + *_Name); }
  void OnComplete() override { Note("complete:" + *_Name); }
};
RT_DESCRIBE(test::Watch) {
  RT_EDITOR(_Name, _Script);
}

enum class Gait { Walk, Trot };
RT_ENUM(Gait, Walk, Trot)
static const RegisteredKind<Shared<Gait>> s_gait("Gait");

// Notes what its members hold: "?" is unbound, "$" a variable.
class Show : public Action {
  RT_CLASS(Show, Action)
 public:
  SharedFloat _Speed;
  Shared<Gait> _Gait;
  SharedVector _Goal;
  std::vector<SharedInt> _Steps;

  Status OnUpdate() override {
    auto note = [](const Slot& slot, auto value) {
      Note(slot.isUnbound() ? "?" : fmt::format("{}{}", slot.isBound() ? "$" : "", value));
    };
    note(_Speed, *_Speed);
    note(_Gait, *_Gait);
    note(_Goal, _Goal->z);
    for (const SharedInt& step : _Steps) note(step, *step);
    return Status::Success;
  }
};
RT_DESCRIBE(test::Show) {
  RT_EDITOR(_Speed, _Gait, _Goal, _Steps);
}

// Two tasks of one short name.
class Twin : public Do {
  RT_CLASS(Twin, Do)
};
RT_DESCRIBE(test::Twin) {}

namespace other {
class Twin : public Do {
  RT_CLASS(Twin, Do)
};
RT_DESCRIBE(test::other::Twin) {}
}  // namespace other

}  // namespace test
