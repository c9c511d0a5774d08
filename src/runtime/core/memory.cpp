/*
 * Raises glibc's malloc thresholds to hold freed memory, and trims the heap on demand.
 */
#include "runtime/core/memory.h"

#ifdef __GLIBC__
#include <malloc.h>
#endif

namespace rt {

void KeepFreedMemory() {
#ifdef __GLIBC__
  mallopt(M_TRIM_THRESHOLD, 64 << 20);
  mallopt(M_MMAP_THRESHOLD, 4 << 20);
#endif
}

void ReturnFreedMemory() {
#ifdef __GLIBC__
  malloc_trim(0);
#endif
}

}  // namespace rt
