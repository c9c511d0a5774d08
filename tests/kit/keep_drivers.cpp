// Drivers stay loaded until the tests end: what an unloaded one kept for good would count as a leak of ours.
extern "C" int dlclose(void*) {
  return 0;
}

// fontconfig links its patterns by offsets, which the leak check can't follow.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so";
}
