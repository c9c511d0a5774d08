#pragma once

// What the allocator does with memory that the game has freed. Other libraries than glibc decide for themselves.
namespace rt {

void KeepFreedMemory();    // for somebody who takes and frees megabytes in each frame
void ReturnFreedMemory();  // to the system, all that there is now: some milliseconds

}  // namespace rt
