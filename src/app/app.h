#pragma once

#include "shell/app.h"

namespace App {

void Init();  // once; a second call does nothing
void SetLanguage(std::string_view language);
void OnBeginFrame();
void OnApplicationQuit();

}  // namespace App
