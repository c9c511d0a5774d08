/*
 * Turns one uniform draw from 0 up to but not including 1 into whole numbers, floats, signs,
 * angles, strings and bytes. Draw picks where it comes from: the object's own generator, else the
 * peer's default source, else the runtime's engine. The results repeat only if the same calls are
 * made in the same order.
 */
#include "foundation/random.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <string_view>

#include "runtime/core/peer.h"

namespace vald::math {

static rt::PerPeer<std::function<double()>> s_defaultSource;

constinit Random Random::Default{nullptr};

// Uniform, with 53 random bits. The standard distribution would give other numbers in each library.
static double DrawFrom(rt::RandomEngine& engine) {
  // 27 high bits and 26 low ones make up the 53. Separate statements fix the order of the two
  // engine calls, which one expression would leave open.
  std::uint64_t high = engine() >> 5;
  std::uint64_t low = engine() >> 6;
  return double(high << 26 | low) * 0x1p-53;
}

// Rounds to single precision, but never up to 1.
static float RoundBelowOne(double value) {
  // The largest float below 1 is 1 - 2^-24; a double closer to 1 could round up to 1.
  return std::min(float(value), 1 - 0x1p-24f);
}

// Seeding takes a number from the runtime's engine, so creating a generator shifts what that
// engine gives next.
Random::Random() : m_generator(std::make_unique<rt::RandomEngine>(rt::randomEngine()())) {}

void Random::SetDefaultSource(std::function<double()> source) {
  *s_defaultSource = std::move(source);
}

double Random::Draw() {
  if (m_generator) return DrawFrom(*m_generator);
  if (auto& source = *s_defaultSource) return source();
  return DrawFrom(rt::randomEngine());
}

int Random::nextInt() {
  return Next(std::numeric_limits<int>::max());
}

float Random::nextFloat() {
  return RoundBelowOne(Draw());
}

float Random::nextFloatSym() {
  return RoundBelowOne((Draw() - 0.5) * 2);
}

bool Random::nextBool() {
  return Draw() < 0.5;
}

int Random::nextSign() {
  return nextBool() ? 1 : -1;
}

float Random::nextAngleDegree() {
  return float(Draw() * 360);
}

float Random::nextAngleRadians() {
  return float(Draw() * 2 * std::numbers::pi);
}

bool Random::NextProbability(float prob) {
  // Certain outcomes use no draw, so they don't advance the sequence.
  if (prob <= 0) return false;
  return prob >= 1 || nextFloat() < prob;
}

int Random::Next(int a, int b) {
  // The width is a double because b - a can overflow an int. Next(3, 7) with a draw of 0.6 gives 3
  // + 2 = 5; b itself is never returned. If b isn't above a, the result is a.
  double width = std::max(double(b) - a, 0.0);
  return int(a + std::int64_t(Draw() * width));
}

int Random::NextSym(int a) {
  // NextSym(4) gives -3 to 3; anything below 1 gives 0.
  a = std::max(a, 1);
  return Next(1 - a, a);
}

float Random::Next(float a) {
  return nextFloat() * a;
}

float Random::Next(float a, float b) {
  return float(a + Draw() * (b - a));
}

float Random::NextSym(float a) {
  return float((Draw() - 0.5) * 2 * a);
}

std::string Random::NextString(int length) {
  constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789<>";
  // A negative length would turn into a huge size, so it counts as 0.
  std::string text(std::max(length, 0), ' ');
  for (char& character : text) character = kAlphabet[Next(int(kAlphabet.size()))];
  return text;
}

std::vector<std::uint8_t> Random::NextBytes(int length) {
  std::vector<std::uint8_t> bytes(std::max(length, 0));
  for (std::uint8_t& byte : bytes) byte = std::uint8_t(Next(256));
  return bytes;
}

}  // namespace vald::math
