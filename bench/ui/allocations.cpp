#include "../game/allocations.cpp"  // counts them here too
