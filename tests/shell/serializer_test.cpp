/*
 * Checks how records become JSON text and back, using three small classes described to the
 * runtime. Writing leaves out empty values and adds type names where the reader could not know the
 * class; reading uses those names to make the right one. Failures give an empty result and one
 * logged error.
 */
#include "shell/services/serializer.h"

#include "kit/kit.h"
#include "runtime/scene/scene_object.h"

namespace saved {

// Its defaults are neither zero nor empty, so a field that reading resets can be told from one
// that was never touched.
struct Pet : rt::Record {
  RT_CLASS(Pet, rt::Record)
 public:
  int age = 7;
  std::string name = "from the constructor";
};
struct Dog : Pet {
  RT_CLASS(Dog, Pet)
 public:
  std::shared_ptr<Pet> playmate;
};
struct Leash : rt::Record {
  RT_CLASS(Leash, rt::Record)
 public:
  // Points to a scene object, which cannot be written as text.
  rt::Ref<rt::Object> holder;
};

}  // namespace saved

RT_DESCRIBE(saved::Pet) {
  type.stored("age", &Pet::age).stored("name", &Pet::name);
}
RT_DESCRIBE(saved::Dog) {
  // The key in the text is "p", not the member's name.
  type.stored("p", &Dog::playmate);
}
RT_DESCRIBE(saved::Leash) {
  type.stored("holder", &Leash::holder);
}

namespace {

using rpg::Serializer;
using saved::Dog, saved::Pet;
using SerializerTest = kit::PeerTest;

TEST_F(SerializerTest, TypeNamesAreWrittenForUntypedValues) {
  auto dog = std::make_shared<Dog>();
  dog->name = "";
  dog->playmate = std::make_shared<Pet>();
  dog->playmate->age = 0;
  dog->playmate->name = "Tom";
  // Dog's empty name and the playmate's age of 0 are left out.
  const std::string plain = R"({"age":7,"p":{"name":"Tom"}})";
  const std::string tagged =
      R"({"$type":"saved.Dog, thornquill","age":7,"p":{"$type":"saved.Pet, thornquill","name":"Tom"}})";
  EXPECT_EQ(Serializer::Serialize(dog), plain);
  // The object's real class decides what is written, so a Dog passed as a Pet still writes its
  // playmate.
  EXPECT_EQ(Serializer::Serialize<Pet>(*dog), plain);
  EXPECT_EQ(Serializer::Serialize(rt::Value(dog)), tagged);
  EXPECT_EQ(Serializer::Serialize_WithTypeName(dog), tagged);
  EXPECT_EQ(Serializer::Serialize(std::shared_ptr<Pet>()), "");
  // Inside a list an empty string can't be left out without moving the others, so it becomes null.
  EXPECT_EQ(Serializer::Serialize(std::vector<std::string>{"a", ""}), R"(["a",null])");

  auto read = Serializer::Deserialize(tagged).Shared<Dog>();
  ASSERT_TRUE(read);
  // A missing field reads as empty or zero, not as the constructor's value. Otherwise the values
  // left out in writing would come back changed.
  EXPECT_EQ(read->name, "");
  EXPECT_EQ(read->playmate->age, 0);
  // The type name wins over the requested Pet: a Dog is made, and its playmate survives.
  EXPECT_EQ(Serializer::Serialize(Serializer::Deserialize<Pet>(tagged)), plain);
  EXPECT_EQ(Serializer::Deserialize<std::vector<int>>("[1,2]"), (std::vector{1, 2}));
  EXPECT_TRUE(log.lines().empty());
}

TEST_F(SerializerTest, FailedConversionLogsOneError) {
  // Empty text counts as no value, not as an error.
  EXPECT_FALSE(Serializer::Deserialize<Pet>(""));
  EXPECT_TRUE(log.lines().empty());
  // Cut-off text, a value of the wrong type, a list instead of an object, an unknown class, and a
  // known class that is no Pet.
  for (const char* text : {R"({"age":)", R"({"age":"old"})", "[]", R"({"$type":"saved.Cat, thornquill"})",
                           R"({"$type":"saved.Leash, thornquill"})"}) {
    log.Clear();
    EXPECT_FALSE(Serializer::Deserialize<Pet>(text)) << text;
    ASSERT_EQ(log.errors().size(), 1u) << text;
    EXPECT_TRUE(log.Has("FromJSON:\nEXCEPTION: "));
  }
  EXPECT_FALSE(Serializer::Deserialize(R"({"$type":"rt.Transform, thornquill"})")) << "no text makes a component";

  saved::Leash leash;
  rt::Object holder;
  leash.holder = &holder;
  EXPECT_EQ(Serializer::Serialize(leash), "");
  EXPECT_TRUE(log.Has("ToJSON:\nEXCEPTION: holder: "));
}

TEST_F(SerializerTest, IntegersAndFloatsAreNotConvertedOnReading) {
  int integer = -1;
  float real = -1;
  EXPECT_TRUE(Serializer::GetSerializedParam(Serializer::Deserialize("4294967297"), integer));
  // 4294967297 is 2^32 + 1, and its low 32 bits are 1.
  EXPECT_EQ(integer, 1);
  EXPECT_FALSE(Serializer::GetSerializedParam(Serializer::Deserialize("3.0"), integer));
  // A failed read sets the variable to zero instead of keeping the 1.
  EXPECT_EQ(integer, 0);
  EXPECT_TRUE(Serializer::GetSerializedParam(Serializer::Deserialize("0.1"), real));
  EXPECT_EQ(real, 0.1f);
  EXPECT_FALSE(Serializer::GetSerializedParam(Serializer::Deserialize("3"), real));
  EXPECT_FALSE(Serializer::GetSerializedParam({}, real));
}

}  // namespace
