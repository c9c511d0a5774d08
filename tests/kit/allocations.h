#pragma once

#ifdef __SANITIZE_ADDRESS__
#include <cstddef>

extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, std::size_t),
                                                         void (*)(const volatile void*));

namespace kit {

// How often this thread has asked for memory since the first call; a test may set it back. The sanitizer counts.
inline int& allocations() {
  static thread_local int count = 0;
  [[maybe_unused]] static const int installed = __sanitizer_install_malloc_and_free_hooks(
      [](const volatile void*, std::size_t) { ++count; }, [](const volatile void*) {});
  return count;
}

}  // namespace kit
#endif
