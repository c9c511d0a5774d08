// Events about the skills, levels and actions of heroes. tq_event_table.h explains the columns.
// clang-format off
TQ_EVENT(2, A2A_Dig, OwnHeroOnly, (Text loid, Position position), loid, position)
TQ_EVENT(3, A2A_HeroSkillUsed, OwnHeroOnly, (Text heroID, SkillType skillType), heroID, skillType)
TQ_EVENT(7, A2A_Social, OwnHeroGestures, (Text receiver, SocialParam p), receiver, p)
TQ_EVENT(50, M2A_AddExperience, MasterOnly, (Text receiver, int experience), receiver, experience)
TQ_EVENT(87, M2A_UpdateHeroHead, MasterOnly, (int heroHeadIndex), "", heroHeadIndex)
TQ_EVENT(93, S2S_UseHeroPoint, ThisPeerOnly, (Text heroID, PointType pointType), heroID, pointType)
TQ_EVENT(102, S2S_UpgradeHeroSkill, ThisPeerOnly, (Text heroID, SkillType skillType), heroID, skillType)
TQ_EVENT(104, S2S_SetQuickPanelSkill, ThisPeerOnly, (Text heroID, SetQuickPanelSkillParams p), heroID, p)
TQ_EVENT(114, S2S_HeroSkillUsed, ThisPeerOnly, (Text heroID, SkillType skillType), heroID, skillType)
TQ_EVENT(125, S2S_QuickPanelSkillSet, ThisPeerOnly, (Text heroID, SetQuickPanelSkillParams p), heroID, p)
TQ_EVENT(126, S2S_HeroSkillUpgraded, ThisPeerOnly, (Text heroID, SkillType skillType), heroID, skillType)
TQ_EVENT(127, S2S_HeroPointUsed, ThisPeerOnly, (Text heroID, PointType pointType), heroID, pointType)
TQ_EVENT(128, S2S_ExperienceAdded, ThisPeerOnly, (Text receiver, int experience), receiver, experience)
TQ_EVENT(130, S2S_ExitLocation, ThisPeerOnly, (Text heroID, ExitLocationParam p), heroID, p)
// clang-format on
