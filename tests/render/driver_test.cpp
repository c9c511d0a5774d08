#include <dlfcn.h>
#include <epoxy/gl.h>
#include <pthread.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "render/studio.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/post_effects.h"

// Replaces two functions of the C library. The software renderer's thread reports a finished pass with the first one,
// which can delay it, and counts the passes meanwhile. The second one counts how often something is destroyed that the
// thread still uses.
static std::atomic<bool> isThreadLate = false;
static std::atomic<pthread_cond_t*> inUse = nullptr;
static std::atomic<int> passes = 0, destroyedInUse = 0;

extern "C" int pthread_cond_broadcast(pthread_cond_t* condition) {
  static const auto broadcast = reinterpret_cast<int (*)(pthread_cond_t*)>(dlsym(RTLD_NEXT, "pthread_cond_broadcast"));
  char thread[16] = "";
  if (isThreadLate) pthread_getname_np(pthread_self(), thread, sizeof thread);
  if (!std::string_view(thread).starts_with("llvmpipe")) return broadcast(condition);
  ++passes;
  inUse = condition;
  std::this_thread::sleep_for(std::chrono::microseconds(200));
  const int result = broadcast(condition);
  inUse = nullptr;
  return result;
}

extern "C" int pthread_cond_destroy(pthread_cond_t* condition) {
  static const auto destroy = reinterpret_cast<int (*)(pthread_cond_t*)>(dlsym(RTLD_NEXT, "pthread_cond_destroy"));
  if (condition == inUse) ++destroyedInUse;
  while (condition == inUse) std::this_thread::yield();
  return destroy(condition);
}

namespace studio {

class SoftwareRenderer : public HeadlessRendering {
 protected:
  void SetUp() override {
    setenv("LP_NUM_THREADS", "1", true);
    ASSERT_TRUE(Graphics::Open(kDisplay));
    unsetenv("LP_NUM_THREADS");
    if (!Graphics::isSoftwareRendered()) GTEST_SKIP() << "a graphics card draws";
    Square({}, kRed);
    Step();
  }
  void StepWithLateThread(int frames) {
    passes = destroyedInUse = 0;
    isThreadLate = true;
    Step(frames);
    isThreadLate = false;
  }
};

TEST_F(SoftwareRenderer, FreesNoFenceThatItsThreadStillUses) {
  camera.object().Add<PostEffects>()._Bloom = {.intensity = 3};  // it draws several small passes
  Step();
  StepWithLateThread(20);
  EXPECT_GT(passes, 20);
  EXPECT_EQ(destroyedInUse, 0);
}

TEST_F(SoftwareRenderer, DrawsPartsOfInterfaceInOnePass) {
  Graphics::SetOverlay([](Drawer& drawer) {
    for (int part = 0; part < 50; ++part) {
      drawer.BindScreen();
      glClear(GL_COLOR_BUFFER_BIT);
    }
    return 50;
  });
  StepWithLateThread(1);
  Graphics::SetOverlay(nullptr);
  EXPECT_GT(passes, 0);
  EXPECT_LT(passes, 10);
}

}  // namespace studio
