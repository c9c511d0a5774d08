/*
 * Shows an icon and, for more than one item, an amount, and fades both with one alpha. SetItem
 * fills them in and hands the text over to the world canvas; OnUpdate then fades both and keeps
 * the text in place, and OnDestroy removes the text.
 */
#include "world/effects/loosed_item.h"

#include "data/game_item.h"
#include "engine/object_helper.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "stage/gameplay_base.h"

RT_DESCRIBE(rpg::gameobject::LoosedItem) {
  RT_EDITOR(_IconRenderer, _AmountText, _UIPoint);
}

namespace rpg::gameobject {

void LoosedItem::SetItem(const gameitem::GameItem* gi, int amount, float fadeOutDuration) {
  m_fadeOutDuration = fadeOutDuration;
  if (fadeOutDuration <= 0) vald::LOG::Error("LoosedItem: the fade must take longer than 0 seconds");
  if (!gi) return;
  if (_IconRenderer) _IconRenderer->material()->SetMainTexture(gi->LoadIconTexture());
  if (!_AmountText || !_UIPoint) return;

  _AmountText->object().SetActive(amount > 1);
  _AmountText->SetText(std::to_string(amount));
  // m_ui stays empty for a single item, so OnUpdate fades only the icon.
  if (amount < 2) return;
  m_ui = &_AmountText->transform();
  m_ui->SetPlace(_UIPoint->position(), {});
  m_ui->SetLocalScale(rt::kOne);
  GameplayBase::PerformGameAction(this, [this](GameplayBase& gameplay) {
    if (m_ui) gameplay.InitWorldUI(m_ui->Get<rt::Rect>());
  });
}

void LoosedItem::OnUpdate() {
  m_time += vald::GameTime::gameDeltaTime();
  // A quarter of a cosine: alpha is 1 at the start, about 0.71 at half the duration and 0 from its
  // end on. A duration of 0 takes the second branch, so nothing is divided by it.
  float alpha = m_time < m_fadeOutDuration ? std::cos(m_time / m_fadeOutDuration * rt::kPi / 2) : 0;
  if (_IconRenderer) _IconRenderer->material()->Set("_HeroTransparentAlpha", alpha);
  if (!m_ui) return;

  // On the world canvas the text no longer follows this object by itself.
  m_ui->SetPosition(_UIPoint->position());
  m_ui->SetLocalScale(rt::kOne);
  rt::Color color = _AmountText->color();
  color.a = alpha;
  _AmountText->SetColor(color);
}

void LoosedItem::OnDestroy() {
  vald::engine::ObjectHelper::Destroy(m_ui);
}

}  // namespace rpg::gameobject
