#include "runtime/core/log.h"

int main() {
  rt::LogInfo("Thornquill {}", GAME_VERSION);
  return 0;
}
