// Drivers stay loaded until the tests end: what an unloaded one kept for good would count as a leak of ours.
extern "C" int dlclose(void*) {
  return 0;
}
