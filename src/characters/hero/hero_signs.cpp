#include "characters/hero/hero_signs.h"

#include "runtime/render/texture.h"
#include "runtime/ui/image.h"

RT_DESCRIBE(rpg::ui::HeroSocialSign) {
  RT_EDITOR(_Icon);
}

RT_DESCRIBE(rpg::gameobject::HeroBuffs) {
  RT_EDITOR(_Defence, _Attack, _Speed, _Healing);
}

void rpg::ui::HeroSocialSign::SetIcon(rt::Sprite* icon) {
  _Icon->_Sprite = icon;
}

void rpg::gameobject::HeroBuffs::OnCreate() {
  for (const auto& mark : {_Defence, _Attack, _Speed, _Healing}) mark->SetActive(false);
}
