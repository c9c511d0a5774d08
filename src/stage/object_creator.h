#pragma once

#include "data/kinds.h"
#include "engine/effects/auto_effect.h"
#include "engine/resource_helper.h"

namespace rt {
class Texture;
}

// Creates copies of templates, and knows their paths. The type argument names the component of the copy's root that the
// caller wants; without it, the caller gets the scene object:  CreateHealthBar<ui::ProgressBar>(),  CreateHair(3).  If
// the template is missing or has no such component, the result is null, and an error is logged. A copy has no parent,
// even if it is created `at` a transform.
namespace rpg::ObjectCreator {

template <class T = rt::SceneObject>
T* Create(std::string_view path, const rt::Transform* at = nullptr, bool silent = false) {
  const T* original = vald::engine::ResourceHelper::Load<T>(path, silent);
  if (!original) return nullptr;
  rt::World& world = rt::World::current();
  return at ? world.Copy(*original, at->position(), at->rotation()) : world.Copy(*original);
}

// Defines a function: its name, its parameters, and the arguments that it passes to Create.
#define TEMPLATE(name, parameters, ...) \
  template <class T = rt::SceneObject>  \
  T* name parameters {                  \
    return Create<T>(__VA_ARGS__);      \
  }

// clang-format off
// Controllers
TEMPLATE(CreateGameplay,                     (), "Core/Game")
TEMPLATE(CreateHeroRender,                   (), "Core/HeroRender")
TEMPLATE(CreateHeroCustomisationRender,      (), "Core/HeroCustomisationRender")

// What a hero holds and wears. Numbers count from 0 here, and from 1 in the files' names.
TEMPLATE(CreateShovel,                       (), "Weapons/weapon_shovel")
TEMPLATE(CreateInHandItem,                   (std::string_view itemID), "InHandItems/inhand_" + std::string(itemID))
TEMPLATE(CreateBackpack,                     (int n), "Customise/Backpacks/backpack_" + std::to_string(n + 1LL))
TEMPLATE(CreateGlasses,                      (int n), "Customise/Glasses/glasses_" + std::to_string(n + 1LL))
TEMPLATE(CreateMask,                         (int n), "Customise/Face/face_" + std::to_string(n + 1LL))
TEMPLATE(CreateHair,                         (int n), "Customise/Hair/hair_" + std::to_string(n + 1LL))
TEMPLATE(CreateHeroCoopIndicator,            (int n), "Effects/HeroCoopIndicatorP" + std::to_string(n + 1LL))

// Effects
TEMPLATE(CreateLoosedItem,                   (), "Effects/loosed_item")
TEMPLATE(CreateEffect_HeroSaveResources,     (const rt::Transform& at), "Effects/HeroResSaveEffect", &at)
TEMPLATE(CreateEffect_HeroNewLevel,          (const rt::Transform& at), "Effects/HeroNewLevelEffect", &at)
TEMPLATE(CreateEffect_HeroResurrected,       (const rt::Transform& at), "Effects/HeroResurrectEffect", &at)
TEMPLATE(CreateEffect_Freeze,                (const rt::Transform& at), "Effects/FreezeEffect", &at)

// Signs in the world
TEMPLATE(CreateWorldCanvas,                  (), "UI/WorldCanvas")
TEMPLATE(CreateActionSign,                   (), "UI/Location/ActionSign")
TEMPLATE(CreateTalkSign,                     (), "UI/Location/TalkSign")
TEMPLATE(CreateHealSign,                     (), "UI/Location/HealSign")
TEMPLATE(CreateNewQuestSign,                 (), "UI/Location/NewQuestSign")
TEMPLATE(CreateHealthBar,                    (), "UI/Location/HealthBar")
TEMPLATE(CreateHeroSocialMenu,               (), "UI/Location/HeroSocialWindow")
TEMPLATE(CreateHeroSocialSign,               (), "UI/Location/HeroSocialSign")
TEMPLATE(CreateHeroBuffs,                    (), "UI/Location/BuffsSign")

// Screens
TEMPLATE(CreateMainMenu,                     (), "UI/MainMenu")
TEMPLATE(CreateHUD,                          (), "UI/HUD")
TEMPLATE(CreateMap,                          (), "UI/Map")
TEMPLATE(CreateLoading,                      (std::string_view kind), "UI/Loading" + std::string(kind))
TEMPLATE(CreateXboxChooseUserScreen,         (), "UI/XboxChooseUserScreen")
TEMPLATE(CreateXboxSignInScreen,             (), "UI/XboxSignInScreen")
TEMPLATE(CreateNoticeBoard,                  (), "UI/NoticeBoard")

// Windows
TEMPLATE(CreateOptions,                      (), "UI/Options")
TEMPLATE(CreateAchievements,                 (), "UI/Achievements")
TEMPLATE(CreateChangelog,                    (), "UI/Changelog")
TEMPLATE(CreateUserReportWindow,             (), "UI/ReportWindow")
TEMPLATE(CreateControllerDisconnectedWindow, (), "UI/GamepadLost")
TEMPLATE(CreateGamepadMap,                   (std::string_view name = "GamepadMap_XBox"), "UI/" + std::string(name))

// Parts of windows
TEMPLATE(CreateAchievementUnlocked,          (), "UI/AchievementUnlocked")
TEMPLATE(CreateControlInfoPanel,             (), "UI/ControlInfoPanel")
TEMPLATE(CreateGameTouchProvider,            (), "UI/GameTouchProvider")
TEMPLATE(CreateSlot,                         (), "UI/Slot")
TEMPLATE(CreateSlotItem,                     (), "UI/SlotItem")
TEMPLATE(CreateSkillSlot,                    (), "UI/SkillSlot")
TEMPLATE(CreateControlSlot,                  (), "UI/ControlSlot")
TEMPLATE(CreateShopSlot,                     (), "UI/ShopSlot")
TEMPLATE(CreateItemPrice,                    (), "UI/ItemPrice")
TEMPLATE(CreateHUDSpriteResource,            (), "UI/HUDSpriteResource")
TEMPLATE(CreateSaleBanner,                   (), "UI/SaleBanner")
TEMPLATE(CreateSecretIcon,                   (), "UI/Icons/secret")
TEMPLATE(CreateSecretFoundIcon,              (), "UI/Icons/secret_found")
TEMPLATE(CreateDebugTooltip,                 (), "UI/DebugTooltip")
// clang-format on
#undef TEMPLATE

rt::SceneObject* CreatePit(rt::Vec3 position);            // fits the current location's ground
void CoverWithInk(const rt::SceneObject& figure);         // a cloud of its size, to hide how it appears or disappears
rt::Texture* CreateLocationImage(std::string_view kind);  // the shared texture itself, not a copy

// The templates of these two may be missing: that isn't logged.
AutoEffect* CreateEffect(std::string_view name, const rt::Transform& at);
AutoEffect* CreateEffect_HeroSkillCast(gameitem::HeroKinds::SkillType skill, const rt::Transform& at);

// An effect that is created on every peer:  CreateEffect_HeroSkill<NetObject>(skill, transform())
std::string HeroSkillEffectPath(gameitem::HeroKinds::SkillType skill);
template <class Networked>
AutoEffect* CreateEffect_HeroSkill(gameitem::HeroKinds::SkillType skill, const rt::Transform& at) {
  return Networked::template Create<AutoEffect>(HeroSkillEffectPath(skill), at.position(), at.rotation());
}

}  // namespace rpg::ObjectCreator
