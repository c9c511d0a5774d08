// Hits, healing and deaths. tq_event_table.h explains the columns.
// clang-format off
TQ_EVENT(1, A2A_Hit, OwnHeroFights, (Text attacker, HitParams p), attacker, p)
TQ_EVENT(4, A2A_Die, OwnHeroOrThing, (Text loid, DamageType deathCause), loid, deathCause)
TQ_EVENT(5, A2A_Freeze, OwnHeroFights, (Text attacker, FreezeParams p), attacker, p)
TQ_EVENT(6, A2A_Heal, OwnHeroOrMaster, (Text receiver, HealParam p), receiver, p)
TQ_EVENT(31, M2A_Exploded, MasterOnly, (Text loid), loid, nullptr)
TQ_EVENT(32, M2A_Resurrected, MasterOnly, (Text loid, float health), loid, health)
TQ_EVENT(61, M2A_EnemySetImmune, MasterOnly, (Text loid, bool immune), loid, immune)
TQ_EVENT(66, M2M_Explode, MasterOnly, (Text loid, Text dropperID), loid, dropperID)
TQ_EVENT(84, M2O_EnemyPlaySound, MasterOnly, (Text enemyID, SoundType soundType, bool looped), enemyID, soundType.Signed(looped))
TQ_EVENT(88, A2A_PowerUpArea, OwnHeroHelps, (Text receiver, PowerUpAreaParams p), receiver, p)
TQ_EVENT(90, S2S_Healed, ThisPeerOnly, (Text loid, HealParam p), loid, p)
TQ_EVENT(107, S2S_Dead, ThisPeerOnly, (Text loid, DamageType deathCause), loid, deathCause)
TQ_EVENT(108, S2S_DeathShown, ThisPeerOnly, (Text loid, DamageType deathCause), loid, deathCause)
TQ_EVENT(109, S2S_Damaged, ThisPeerOnly, (Text loid, DamageParams p), loid, p)
TQ_EVENT(110, S2S_SetTarget, ThisPeerOnly, (Text loid, Text target), loid, target)
TQ_EVENT(129, S2S_Frozen, ThisPeerOnly, (Text loid, float duration), loid, duration)
// clang-format on
