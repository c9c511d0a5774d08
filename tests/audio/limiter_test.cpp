#include "runtime/audio/limiter.h"

#include "kit/kit.h"

namespace {

TEST(LimiterTest, LimitsSuddenPeaksWithoutClipping) {
  constexpr std::size_t kSecond = 2 * 44100, kDelay = 2 * 128;
  std::vector<float> in(3 * kSecond);
  for (std::size_t i = 0; i < in.size(); ++i) {
    const bool loud = i >= kSecond && i < kSecond + kSecond / 10;
    in[i] = (loud ? 5 : 0.15f) * std::sin(float(i / 2) * 0.1f);
  }
  std::vector<float> out = in;
  rt::Limiter limiter;
  for (std::size_t at = 0, size = 2; at < out.size(); at += size) {  // pieces of any size
    size = std::min(size % 1000 + 14, out.size() - at);
    limiter.Apply(std::span(out).subspan(at, size));
  }

  float loudest = 0, sharpest = 0;
  for (std::size_t i = kDelay; i < out.size(); ++i) {
    loudest = std::max(loudest, std::abs(out[i]));
    if (i < kSecond || i > in.size() - kSecond / 2) {
      ASSERT_NEAR(out[i], in[i - kDelay], 1e-3f) << i;
    }
    if (i > kSecond + kDelay + 1000 && i < kSecond + kSecond / 10)  // a wave that was cut off has corners
      sharpest = std::max(sharpest, std::abs(out[i] - 2 * out[i - 2] + out[i - 4]));
  }
  EXPECT_LE(loudest, rt::Limiter::kCeiling + 1e-5f);
  EXPECT_GT(loudest, 0.7f);
  EXPECT_LT(sharpest, 0.015f);
}

TEST(LimiterTest, LowersSoundsThatStayTooLoud) {
  rt::Limiter limiter;
  auto power = [&](float volume) {  // like kMaxPower, of the second half of a second
    std::vector<float> samples(2 * 44100);
    for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = volume * std::sin(float(i / 2) * 0.03f);
    limiter.Apply(samples);
    float sum = 0;
    for (float sample : std::span(samples).last(44100)) sum += sample * sample / 22050;
    return sum;
  };
  EXPECT_NEAR(power(0.15f), 0.0225f, 0.001f);
  EXPECT_NEAR(power(0.7f), rt::Limiter::kMaxPower, 0.004f);
  EXPECT_NEAR(power(0.15f), 0.0225f, 0.001f);
}

}  // namespace
