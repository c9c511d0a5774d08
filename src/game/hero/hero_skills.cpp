/*
 * Runs the hero's skills, from their data to learning and use. InitHero comes first: it ties the
 * saved skill records to their data, and GetSkillInt finds just the records that have data.
 * CanUpgradeSkill then decides by tree, hero level and backpack what can be learned, UpgradeSkill
 * raises the level, and UseSkill starts the skill's timers. UpdateNewSkills keeps the list of
 * possible upgrades in step with the main backpack.
 */
#include <set>

#include "foundation/collections.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "game/events/heroes.h"
#include "game/hero/hero.h"

RT_DESCRIBE_NESTED(rpg::gameitem::Hero, SkillsData) {
  type.stored("skills", &SkillsData::skills);
}

RT_DESCRIBE_AS(rpg::gameitem::Hero::SkillsData::Skill, "rpg.gameitem.Hero+SkillsData+Skill") {
  type.stored("skillType", &Skill::skillType).stored("levels", &Skill::levels);
}

RT_DESCRIBE_AS(rpg::gameitem::Hero::SkillsData::Skill::SkillLevelParams,
               "rpg.gameitem.Hero+SkillsData+Skill+SkillLevelParams") {
  type.stored("hero_level", &SkillLevelParams::hero_level)
      .stored("value", &SkillLevelParams::value)
      .stored("value2", &SkillLevelParams::value2)
      .stored("duration", &SkillLevelParams::duration)
      .stored("cooldown", &SkillLevelParams::cooldown)
      .stored("pushBack", &SkillLevelParams::pushBack)
      .stored("upgradeCost", &SkillLevelParams::upgradeCost);
}

RT_DESCRIBE_NESTED(rpg::gameitem::Hero, Skill) {
  type.stored("skillLevel", &Skill::m_skillLevel);
}

namespace rpg::gameitem {

namespace {

namespace TQEvents = game::TQEvents;
using vald::GameTime;
using vald::LOG;
using enum Hero::SkillType;

struct SkillPrerequisite {
  Hero::SkillType skill, prerequisite;
};
// Each skill is listed once with the one that must be learned before it; None marks the start of a
// branch. A skill that isn't here can't pass IsSkillAvailable.
constexpr SkillPrerequisite kSkillTree[] = {
    {RoundAttack, None},
    {Aura, RoundAttack},
    {PowerAttack, Aura},
    {Freeze, Aura},
    {FireAttack, PowerAttack},
    {LightingAttack, Freeze},
    {TornadoAttack, LightingAttack},
    {Speed, LightingAttack},
    {PoisonAttack, Speed},
    {Invisible, PoisonAttack},
    {UnleashHounds, PoisonAttack},
    {Ghosts, PoisonAttack},
    {Duplicate, PoisonAttack},
    {PowerUpArmor, None},
    {PowerUpDamage, PowerUpArmor},
    {PowerUpHeal, PowerUpDamage},
};

}  // namespace

// One skill

void Hero::Skill::Init(SkillType type, std::shared_ptr<const SkillsData::Skill> data) {
  m_skillType = type;
  m_skillData = std::move(data);
  // The saved level may not fit the data: with 5 levels, 7 becomes 5 and -1 becomes 0, which means
  // not learned.
  int nearest = std::clamp(m_skillLevel, 0, levelCount());
  if (nearest != m_skillLevel) LOG::ErrorF("Hero: the skill {0} has no level {1}", type, m_skillLevel);
  m_skillLevel = nearest;
}

bool Hero::Skill::SetSkillLevel(int newLevel) {
  if (newLevel < 1 || newLevel > levelCount()) return false;
  m_skillLevel = newLevel;
  return true;
}

const Hero::Skill::LevelParams* Hero::Skill::GetNextLevelParams() const {
  // Levels count from 1 and the array from 0, so levels[m_skillLevel] is the next level: at level
  // 2 it is the third entry. At the top level there is none.
  return m_skillLevel < levelCount() ? &m_skillData->levels[m_skillLevel] : nullptr;
}

bool Hero::Skill::onSkill() const {
  return m_skillEndTime > GameTime::gameTime();
}

bool Hero::Skill::onCooldown() const {
  return m_cooldownEndTime > GameTime::gameTime();
}

// Falls from 1 to 0 as time passes: 3 seconds left of 12 give 0.25. A duration of 0 is caught
// before the division.
float Hero::Skill::cooldownNormalized() const {
  if (!onCooldown() || cooldownDuration() <= 0) return 0;
  return float((m_cooldownEndTime - GameTime::gameTime()) / cooldownDuration());
}

void Hero::Skill::Start() {
  // The cooldown runs from the start of the skill, not from its end: with a duration of 4 and a
  // cooldown of 10, 6 seconds remain when the skill ends.
  ResetCooldown();
  m_skillEndTime = GameTime::gameTime() + duration();
}

void Hero::Skill::ResetCooldown() {
  m_cooldownEndTime = GameTime::gameTime() + cooldownDuration();
}

void Hero::Skill::ClearCooldown() {
  m_cooldownEndTime = GameTime::gameTime();
}

// The hero's skill records. Loaded ones can't be used before InitHero: until then they are only kept for the next save.

void Hero::InitHero(std::shared_ptr<const SkillsData> skillsData) {
  if (!skillsData) return LOG::Error("Hero.InitHero: there are no skills data");
  m_skillsData = std::move(skillsData);

  for (auto& [name, number] : rt::TypeOf<SkillType>().enumerators) {
    const SkillsData::Skill* data = m_skillsData->skills.Get(SkillType(number));
    if (!data || data->levels.empty()) continue;
    std::shared_ptr<Skill>& skill = m_skills[name];
    if (!skill) skill = std::make_shared<Skill>();
    // The pointer made here points to one skill but shares ownership of the whole SkillsData,
    // which therefore lives as long as a skill uses it.
    skill->Init(SkillType(number), {m_skillsData, data});
  }
  DropUnknownSkills();
}

// Removes skills that the data lack, wherever the hero has them, with one error line for each. What he has learned
// stays saved: the data may only have a mistake.
void Hero::DropUnknownSkills() {
  std::set<std::string> unknown;
  for (auto& [name, skill] : m_skills)
    if (!skill->ready()) unknown.insert(name);
  // A record without data stays if the skill was learned and its name is still in the enum;
  // GetSkillInt doesn't find it meanwhile.
  m_skills.EraseIf([](const auto& entry) {
    const auto& [name, skill] = entry;
    return !skill->ready() && !(skill->hasSkill() && rt::TypeOf<SkillType>().EnumeratorNumber(name));
  });

  auto isUnknown = [&](SkillType type) {
    if (type == None || GetSkill(type)) return false;
    unknown.insert(rt::EnumName(type));
    return true;
  };
  // Quick slots are emptied rather than erased, since a skill's position is its slot number.
  std::ranges::replace_if(m_quickSkills, isUnknown, None);
  std::erase_if(m_newSkillUpgrades, [&](SkillType type) { return isUnknown(type) || type == None; });
  for (const std::string& name : unknown) LOG::ErrorF("Hero: there is no skill {0}", name);
}

std::shared_ptr<Hero::Skill> Hero::GetSkillInt(SkillType type) const {
  for (auto& [name, skill] : m_skills)
    if (skill->ready() && skill->skillType() == type) return skill;
  return nullptr;
}

// Learning

Hero::SkillType Hero::PrerequisiteOf(SkillType type) {
  const SkillPrerequisite* branch = std::ranges::find(kSkillTree, type, &SkillPrerequisite::skill);
  return branch == std::end(kSkillTree) ? None : branch->prerequisite;
}

bool Hero::IsSkillAvailable(SkillType type) const {
  // PrerequisiteOf gives None for a skill at the start of a branch and also for one outside the
  // tree, so the tree is searched first.
  if (std::ranges::count(kSkillTree, type, &SkillPrerequisite::skill) == 0) return false;
  std::shared_ptr<ISkill> skill = GetSkill(type), before = GetSkill(PrerequisiteOf(type));
  if (PrerequisiteOf(type) != None && !(before && before->hasSkill())) return false;
  return skill && level() >= skill->heroLevel();
}

bool Hero::CanUpgradeSkill(SkillType type) const {
  const Skill::LevelParams* next = IsSkillAvailable(type) ? GetSkill(type)->GetNextLevelParams() : nullptr;
  if (!next || level() < next->hero_level) return false;
  // Counts the main backpack alone; a level without a cost passes.
  return std::ranges::all_of(next->upgradeCost,
                             [this](const auto& cost) { return m_backpack.GetAmount(cost.first) >= cost.second; });
}

// Raises the level and takes no items; the prerequisite and the cost are looked at by
// CanUpgradeSkill, not here.
bool Hero::UpgradeSkill(SkillType type) {
  std::shared_ptr<Skill> skill = GetSkillInt(type);
  const Skill::LevelParams* next = skill ? skill->GetNextLevelParams() : nullptr;
  if (!next || level() < next->hero_level) return false;
  skill->SetSkillLevel(skill->skillLevel() + 1);
  // With no free slot the index is -1, which SetQuickSkill refuses.
  if (skill->skillLevel() == 1) SetQuickSkill(type, GetQuickSkillIndex(None));  // if a slot is free
  return true;
}

void Hero::UpdateNewSkills() {
  if (!m_skillsData) return;
  for (auto& [name, skill] : m_skills) {
    SkillType type = skill->skillType();
    if (!CanUpgradeSkill(type)) {
      std::erase(m_newSkillUpgrades, type);
    } else if (std::ranges::count(m_newSkillUpgrades, type) == 0) {
      // Just a skill that is new on the list raises the flag; one that was there already doesn't
      // raise it again.
      m_newSkillUpgrades.push_back(type);
      newSkillUpgrade = true;
    }
  }
  if (m_newSkillUpgrades.empty()) newSkillUpgrade = false;
}

// Using

bool Hero::UseSkill(SkillType type) {
  std::shared_ptr<Skill> skill = GetSkillInt(type);
  if (!alive() || !skill || !skill->hasSkill() || skill->onCooldown()) return false;
  skill->Start();
  TQEvents::SendS2S_HeroSkillUsed(instanceID(), type);
  return true;
}

void Hero::ClearSkillCooldowns() {
  for (auto& [name, skill] : m_skills) skill->ClearCooldown();
}

bool Hero::SetQuickSkill(SkillType type, int index) {
  if (index < 0 || index >= QUICK_SKILL_SLOT_COUNT || (type != None && !GetSkill(type))) return false;
  // The skill leaves its old slot first, so it is in one slot at a time; None as type empties the
  // slot.
  std::ranges::replace(m_quickSkills, type, None);
  m_quickSkills[index] = type;
  TQEvents::SendS2S_QuickPanelSkillSet(instanceID(), {.slot = index, .skillType = type});
  return true;
}

Hero::SkillType Hero::GetQuickSkill(int index) const {
  return vald::utils::Array::GetElement(m_quickSkills, index);
}

int Hero::GetQuickSkillIndex(SkillType type) const {
  auto slot = std::ranges::find(m_quickSkills, type);
  return slot == m_quickSkills.end() ? -1 : int(slot - m_quickSkills.begin());
}

}  // namespace rpg::gameitem
