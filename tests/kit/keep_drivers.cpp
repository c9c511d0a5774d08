// Drivers stay loaded until the tests end: what an unloaded one kept for good would count as a leak of ours.
extern "C" int dlclose(void*) {
  return 0;
}

// fontconfig links its patterns by offsets, which the leak check can't follow.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so";
}

// The check also looks into the thread storage of libraries that were loaded late, whose beginning it guesses. Now and
// then it guesses wrong, and dies of it after the last test has passed.
extern "C" const char* __asan_default_options() {
  return "intercept_tls_get_addr=0";
}
