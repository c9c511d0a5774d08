/*
 * Checks the queue between senders of client events and named subscribers. Events wait until a
 * subscriber pops them by name, each subscriber gets them once, and handlers may throw or call
 * back into the queue.
 */
#include "shell/client_events.h"

#include "kit/kit.h"

namespace {

using rpg::ClientEvents;
using ClientEventsTest = kit::PeerTest;

// Joins the data of the events handed out, with "-" for an event without data, so "a-" means two
// events in sending order.
std::string Pop(std::string_view subscriber, std::string_view name) {
  std::string got;
  ClientEvents::PopEvents(subscriber, name, [&](const rt::Value& data) { got += data ? data.text() : "-"; });
  return got;
}

TEST_F(ClientEventsTest, EachSubscriberReceivesEventOnce) {
  ClientEvents::Subscribe("HUD", {"shop", "exit"});
  ClientEvents::SendEvent("shop", "a");
  ClientEvents::SendEvent("shop");
  ClientEvents::SendEvent("nobody's", "lost");
  EXPECT_EQ(Pop("HUD", ""), "");             // hands nothing out, so that
  ClientEvents::Subscribe("Map", {"shop"});  // this one is still in time
  EXPECT_EQ(Pop("HUD", "exit"), "");
  // Subscribing again neither repeats nor loses waiting events, but "nobody's" was sent before it
  // had a subscriber and stays lost.
  ClientEvents::Subscribe("HUD", {"shop", "nobody's"});
  EXPECT_EQ(Pop("HUD", "shop"), "a-");
  EXPECT_EQ(Pop("HUD", "shop") + Pop("HUD", "nobody's") + Pop("Map", "exit"), "");
  EXPECT_EQ(Pop("Map", "shop"), "a-");

  ClientEvents::ClearEvents();
  ClientEvents::SendEvent("shop", "b");
  // ClearEvents drops subscriptions too, so HUD misses "b".
  EXPECT_EQ(Pop("HUD", "shop"), "");
}

TEST_F(ClientEventsTest, ThrowingHandlerDoesNotStopLaterEvents) {
  ClientEvents::Subscribe("HUD", {"shop"});
  for (const char* data : {"a", "b"}) ClientEvents::SendEvent("shop", data);
  ClientEvents::PopEvents("HUD", "shop", [](const rt::Value& data) {
    // Changes the subscriptions while PopEvents is running. The events sent again wait for the
    // next pop, hence two errors, not an endless loop.
    for (int i = 0; i < 20; ++i) ClientEvents::Subscribe(std::to_string(i), {"shop", std::to_string(i)});
    ClientEvents::SendEvent("shop", data);
    throw std::runtime_error("mine");
  });
  EXPECT_EQ(log.errors().size(), 2u);
  EXPECT_TRUE(log.Has("ClientEvents.PopEvent: subscriber=HUD eventName=shop\nEXCEPTION: mine"));
  EXPECT_EQ(Pop("HUD", "shop"), "ab");
}

}  // namespace
