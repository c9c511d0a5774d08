#include "foundation/zip.h"

#include "foundation/md5.h"
#include "kit/kit.h"

namespace {

using vald::Bytes;
using vald::Zip;
using vald::crypto::MD5;

struct ZipTest : kit::PeerTest {
  static Bytes Noise(int size, int kinds) {
    Bytes bytes(size);
    for (auto& byte : bytes) byte = rt::randomEngine()() % kinds;
    return bytes;
  }
  int size = -1;
};

TEST_F(ZipTest, ReadsGzipOfOtherPrograms) {
  Bytes packed = *vald::utils::String::HexStringToByteArray("1f8b0800000000000203cb48cdc9c957c800910040a62d010b000000");
  Bytes buffer(64);
  ASSERT_TRUE(Zip::DecompressInplace(packed, buffer, size));
  EXPECT_EQ(std::string(buffer.begin(), buffer.begin() + size), "hello hello");
}

TEST_F(ZipTest, RoundTripWorksWithExactBufferSize) {
  for (int length : {1000, 0x20000, 300'000}) {
    Bytes data = Noise(length, 4), packed, back(length);
    ASSERT_TRUE(Zip::Compress(data, packed));
    EXPECT_EQ(Zip::Decompress(packed), data);
    Bytes exact(packed.size());
    EXPECT_TRUE(Zip::CompressInplace(data, exact, size));
    EXPECT_TRUE(Zip::DecompressInplace(exact, back, size));
    EXPECT_EQ(size, length);
    EXPECT_EQ(back, data);
  }
  Bytes incompressible = Noise(100'000, 256), packed;
  ASSERT_TRUE(Zip::Compress(incompressible, packed));
  EXPECT_EQ(Zip::Decompress(packed), incompressible);
  EXPECT_TRUE(log.lines().empty());
}

TEST_F(ZipTest, TruncatedOrDamagedStreamFails) {
  Bytes packed, buffer(2000);
  Zip::Compress(Noise(1000, 4), packed);
  Bytes cut(packed.begin(), packed.end() - 1), wrongSum = packed;
  wrongSum[wrongSum.size() - 5] ^= 1;
  for (const Bytes& damaged : {cut, wrongSum, Bytes(30, 'x')}) {
    EXPECT_FALSE(Zip::DecompressInplace(damaged, buffer, size));
    EXPECT_EQ(size, 0);
    EXPECT_EQ(Zip::Decompress(damaged), std::nullopt);
  }
  EXPECT_EQ(log.errors().size(), 6u);
  EXPECT_EQ(log.errors().back(), "<0> Zip: incorrect header check");

  log.Clear();
  EXPECT_FALSE(Zip::DecompressInplace(packed, std::span(buffer).first(999), size));
  EXPECT_FALSE(Zip::CompressInplace(Bytes{1}, std::span(buffer).first(1), size));
  EXPECT_EQ(size, 0);
  EXPECT_EQ(log.errors(), std::vector<std::string>(2, "<0> Zip: the buffer is too small"));
  EXPECT_TRUE(Zip::DecompressInplace(packed, buffer, size)) << "a failure leaves nothing behind";

  log.Clear();
  EXPECT_FALSE(Zip::DecompressInplace(packed, std::span(buffer).first(packed.size() - 1), size));
  EXPECT_FALSE(Zip::DecompressInplace({}, buffer, size) || Zip::CompressInplace({}, buffer, size));
  EXPECT_FALSE(Zip::CompressInplace(packed, {}, size) || Zip::Decompress({}) || Zip::Compress({}, packed));
  EXPECT_TRUE(packed.empty() && log.lines().empty());
}

TEST(MD5Test, TextsAreHashedAsUtf16) {
  EXPECT_EQ(vald::utils::String::ByteArrayToHexString(MD5::Compute(Bytes{'a', 'b', 'c'})),
            "900150983CD24FB0D6963F7D28E17F72");
  EXPECT_EQ(MD5::Compute_Hex("abc"), "CE1473CF80C6B3FDA8E3DFC006ADC315");
  EXPECT_EQ(MD5::Compute_Base64("pä€"), "Go8kEX6nvNDy6cuUYx5Vjw==");
  EXPECT_TRUE(MD5::Compute({}).empty() && MD5::Compute_Hex("").empty() && MD5::Compute_Base64("").empty());
}

}  // namespace
