// Custom events, which differ by a name: each name is a row of custom_event_table.h. tq_event_table.h explains the
// columns.
// clang-format off
TQ_EVENT(10, A2A_CustomEvent, OwnHeroOrThing, (Text receiver, AnyCustomEvent p), receiver, p)
TQ_EVENT(64, M2A_CustomEvent, MasterOnly, (Text receiver, AnyCustomEvent p), receiver, p)
TQ_EVENT(85, M2O_CustomEvent, MasterOnly, (Text receiver, AnyCustomEvent p), receiver, p)
TQ_EVENT(131, S2S_CustomEvent, ThisPeerOnly, (Text receiver, AnyCustomEvent p), receiver, p)
// clang-format on
