#pragma once

#include <malloc.h>

#include <cstddef>

// What the process has allocated, and not yet freed.
#ifdef __SANITIZE_ADDRESS__
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();
inline std::size_t BytesInUse() {
  return __sanitizer_get_current_allocated_bytes();
}
#else
inline std::size_t BytesInUse() {
  return mallinfo2().uordblks + mallinfo2().hblkhd;
}
#endif
