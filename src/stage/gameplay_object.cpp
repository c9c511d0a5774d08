#include "stage/gameplay_object.h"

#include "stage/game_item_object.h"
#include "stage/gameplay_base.h"

RT_DESCRIBE(rpg::GameplayObject) {}

namespace rpg {

void GameplayObject::OnCreate() {
  if (m_gameplay) return;
  GameplayBase::PerformGameAction(this, [this](GameplayBase& gameplay) {
    if (auto* gio = Get<gameobject::GameItemObject>()) m_gameItem = gio->gameItem();
    SetGameplay(gameplay);
  });
}

void GameplayObject::SetGameplay(GameplayBase& gameplay) {
  if (m_gameplay) return;
  m_gameplay = &gameplay;
  if (isRunning()) AddUpdatable();
  OnSetGameplay();
}

void GameplayObject::AddUpdatable() {
  if (m_gameplay) m_gameplay->AddUpdatable(dynamic_cast<IUpdatable*>(this));
}

void GameplayObject::RemoveUpdatable() {
  if (m_gameplay) m_gameplay->RemoveUpdatable(dynamic_cast<IUpdatable*>(this));
}

}  // namespace rpg
