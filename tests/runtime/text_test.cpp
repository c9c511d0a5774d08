/*
 * Checks text conversions against hand-written bytes and code units, then feeds in malformed
 * input: broken Unicode is repaired with U+FFFD, while broken Base64 is refused outright.
 */
#include "runtime/core/text.h"

#include <gtest/gtest.h>

TEST(Text, ConvertsUtf8AndUtf16) {
  std::string text = "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80";
  EXPECT_EQ(rt::ToUtf16(text), u"a\u00E9\u20AC\U0001F600");
  EXPECT_EQ(rt::ToUtf8(rt::ToUtf16(text)), text);
  EXPECT_EQ(rt::CountUtf16(text), 5u);
  // Cut, over-long and surrogate forms, one mark for each byte that starts nothing.
  EXPECT_EQ(rt::ToUtf16("x\xE2\x82"), u"x\uFFFD\uFFFD");
  EXPECT_EQ(rt::ToUtf16("\xC0\x80"), u"\uFFFD\uFFFD");
  EXPECT_EQ(rt::ToUtf16("\xED\xA0\x80"), u"\uFFFD\uFFFD\uFFFD");
  // A lone low surrogate in front and a lone high one at the end each become the three bytes of
  // U+FFFD. The literal is split because an "a" straight after \xBD would be read as part of the
  // escape.
  EXPECT_EQ(rt::ToUtf8(std::u16string{0xDE00, 'a', 0xD83D}),
            "\xEF\xBF\xBD"
            "a\xEF\xBF\xBD");
  EXPECT_EQ(rt::WithoutByteOrderMark("\xEF\xBB\xBFhi"), "hi");
}

TEST(Text, OnlyValidBase64IsDecoded) {
  std::vector<std::uint8_t> bytes;
  for (std::string plain : {"", "f", "fo", "foo", "foob"}) {
    std::string text = rt::ToBase64({reinterpret_cast<const std::uint8_t*>(plain.data()), plain.size()});
    ASSERT_TRUE(rt::FromBase64(text, bytes)) << text;
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), plain);
  }
  // These bits split into 62, 63 and 60, so both symbols of the alphabet, "+" and "/", are
  // reached.
  EXPECT_EQ(rt::ToBase64(std::vector<std::uint8_t>{0xFB, 0xFF}), "+/8=");
  for (const char* wrong : {"Zg=", "Zg", "Z===", "Zm=v", "Zm v", "Z\xC3\xA9==", "===="})
    EXPECT_FALSE(rt::FromBase64(wrong, bytes)) << wrong;
}
