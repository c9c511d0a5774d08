#include "characters/hero/hero_signs.h"

#include "runtime/render/texture.h"
#include "runtime/ui/image.h"

RT_DESCRIBE(rpg::ui::HeroSocialSign) {
  type.editor("_Icon", &HeroSocialSign::_Icon);
}

RT_DESCRIBE(rpg::gameobject::HeroBuffs) {
  type.editor("_Defence", &HeroBuffs::_Defence)
      .editor("_Attack", &HeroBuffs::_Attack)
      .editor("_Speed", &HeroBuffs::_Speed)
      .editor("_Healing", &HeroBuffs::_Healing);
}

void rpg::ui::HeroSocialSign::SetIcon(rt::Sprite* icon) {
  _Icon->_Sprite = icon;
}

void rpg::gameobject::HeroBuffs::OnCreate() {
  for (const auto& mark : {_Defence, _Attack, _Speed, _Healing}) mark->SetActive(false);
}
