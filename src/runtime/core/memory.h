#pragma once

// Control what happens to memory that the game has freed. These functions do nothing with other C libraries than glibc.
namespace rt {

void KeepFreedMemory();  // for code that allocates and frees megabytes in each frame: keeps freed memory in the process
void ReturnFreedMemory();  // returns all freed memory to the system, which takes some milliseconds

}  // namespace rt
