// The custom events, one in each row. Before you include this file, define TQ_CUSTOM: it says what becomes of a row.
//
//   TQ_CUSTOM(class in ev::, name, record, the only routes by which a peer may send it)
//
// An event with an unknown name, or with another record than its row says, is refused by both the sender and the
// receiver.

// clang-format off
TQ_CUSTOM(TrapOn, "trap_on", CustomEventParams, A2A, M2A, M2O)
TQ_CUSTOM(TrapOff, "trap_off", CustomEventParams, M2O)
TQ_CUSTOM(RangedOn, "rangedOn", CustomEventParams, M2A)
TQ_CUSTOM(RangedOff, "rangedOff", CustomEventParams, M2A)
TQ_CUSTOM(PlayParticles, "playParticles", ParticlesPlayParams, M2A)
TQ_CUSTOM(PetOwner, "owner", PetOwnerParams, M2A)
TQ_CUSTOM(PotionUsed, "potionUsed", CustomEventStringParams, A2A)
TQ_CUSTOM(NotSpawn, "notSpawn", CustomEventParams, A2A)
TQ_CUSTOM(SpawnerDropped, "dropped", ObjectSpawnerDropEvent, M2A)
TQ_CUSTOM(StoneSetOff, "stoneSetOff", CustomEventParams, A2A)
TQ_CUSTOM(DoorStandsOpen, "standsOpen", CustomEventParams, M2A)
TQ_CUSTOM(DoorShuts, "shuts", CustomEventParams, M2A)
TQ_CUSTOM(StoveAddFuel, "addFuel", CustomEventStringParams, A2A)
TQ_CUSTOM(StoveGetFuel, "getFuel", CustomEventParams, A2A)
TQ_CUSTOM(TrainGotFuel, "got_fuel", CustomEventParams, M2A)
TQ_CUSTOM(TrainState, "state", CustomEventIntParams, M2O)
TQ_CUSTOM(TowerTarget, "target", CustomEventStringParams, M2O)
TQ_CUSTOM(HeroAddedToLocation, "heroAddedToLocation", CustomEventParams)
// clang-format on

#undef TQ_CUSTOM
