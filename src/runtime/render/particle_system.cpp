/*
 * Simulates and draws particles whose motion is a formula of their age, so a step only has to add
 * time, drop the dead and emit the new. Each late update hands the clock's delta to Step, unless
 * Advance has taken over. Step goes through EmitEvery to Emit, which fixes a particle's random
 * values for life; bounds and drawing then work out its place and size from its age.
 */
#include "runtime/render/particle_system.h"

#include "runtime/core/clock.h"
#include "runtime/render/camera.h"
#include "runtime/render/colors.h"
#include "runtime/render/hash_noise.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::ParticleSystem) {
  RT_EDITOR(_StartDelay, _Duration, _Loop, _PlayOnActivation, _Emitting, _Rate, _Burst);
  RT_EDITOR(_Area, _Direction, _Spread, _Follow);
  RT_EDITOR(_Lifetime, _Speed, _Size, _Variety, _Gravity, _Drag, _Spin, _StartColor, _Colors, _Sizes, _LengthScale,
            _Flat);
  RT_CALL(Play, Stop, Restart);
}

constexpr std::size_t kMaxParticles = 1000;  // limit for one system

std::vector<ParticleSystem*> ParticleSystem::SelfAndChildren() const {
  return object().GetAllInChildren<ParticleSystem>();
}

void ParticleSystem::Begin() {
  // A system that is already playing keeps its time. Otherwise time starts below zero, and the
  // delay is over when it reaches 0.
  if (!m_playing) m_time = -_StartDelay;
  m_playing = true;
  m_stopped = m_advancedManually = false;
}

void ParticleSystem::Play() {
  for (ParticleSystem* system : SelfAndChildren()) system->Begin();
}

void ParticleSystem::Stop() {
  for (ParticleSystem* system : SelfAndChildren()) {
    system->m_playing = false;
    system->m_stopped = true;
  }
}

void ParticleSystem::Restart() {
  // Clear also ends playing, which is what makes Begin rewind the time.
  for (ParticleSystem* system : SelfAndChildren()) system->Clear();
  Play();
}

void ParticleSystem::Advance(float seconds, bool withChildren) {
  if (withChildren) {
    for (ParticleSystem* system : SelfAndChildren()) system->Advance(seconds);
    return;
  }
  m_advancedManually = true;
  if (isRunning()) Step(seconds);
}

void ParticleSystem::OnEnable() {
  if (_PlayOnActivation && !m_stopped) Begin();
}

void ParticleSystem::OnLateUpdate() {
  // An effect that begins while the game is paused shows its first particles.
  constexpr float kFirstStep = 1e-6f;  // seconds
  // Step ignores 0 seconds, so at time 0 a tiny step replaces that of a paused clock. It is enough
  // to pass the first beat.
  if (!m_advancedManually) Step(std::max(Clock::current().delta(), m_time == 0 ? kFirstStep : 0));
}

void ParticleSystem::Clear() {
  m_playing = false;
  m_particles.clear();
}

void ParticleSystem::Step(float seconds) {
  if (seconds <= 0) return;
  // Ageing comes before emission, because new particles already get their exact age.
  for (Particle& particle : m_particles) particle.age += seconds;
  std::erase_if(m_particles, [](const Particle& particle) { return particle.age >= particle.lifetime; });
  if (!m_playing) return;

  double duration = std::max(_Duration, 0.001f);
  double from = std::exchange(m_time, m_time + seconds), to = _Loop ? m_time : std::min(m_time, duration);
  // The last step still emits: playing ends here, but the beats before the duration follow below.
  m_playing = _Loop || m_time < duration;
  if (!_Emitting) return;
  from = std::max({from, 0.0, m_time - _Lifetime});  // particles from earlier would have ended by now
  EmitEvery(duration, _Burst, from, to);
  if (_Rate > 0) EmitEvery(1.0 / _Rate, 1, from, to);
}

// Emits `count` particles at every multiple of `interval` between `from` and `to`. Each gets its exact age, so that the
// effect looks the same at every frame rate.
void ParticleSystem::EmitEvery(double interval, int count, double from, double to) {
  // A beat exactly at `from` counts, and one at `to` is left for the next step, so that it isn't
  // emitted twice. With interval 0.1, from 0.25 and to 0.45, beats 3 and 4 are emitted, aged 0.15
  // and 0.05.
  for (double beat = std::ceil(from / interval), end = std::ceil(to / interval); beat < end; ++beat)
    for (int i = 0; i < count; ++i) {
      if (m_particles.size() == kMaxParticles) return;
      Emit(float(m_time - beat * interval));
    }
}

void ParticleSystem::Emit(float age) {
  auto chance = [&] { return HashNoise(object().id(), m_randomDraws++); };
  auto around = [&](Vec3 direction, float degrees) {
    // Choosing z evenly between 1 and the cosine spreads the directions evenly over that cap of
    // the sphere; choosing the angle evenly would crowd them around the middle. At 90 degrees z
    // runs from 0 to 1: half a sphere.
    float z = Lerp(1, std::cos(degrees * kToRadians), chance()), angle = chance() * 2 * kPi;
    float radius = std::sqrt(std::max(0.0f, 1 - z * z));
    return Quat::RotationBetween(kForward, direction) * Vec3{radius * std::cos(angle), radius * std::sin(angle), z};
  };
  auto varied = [&](float value) { return value * (1 - _Variety * chance()); };
  Vec3 outwards = around(kUp, 180);
  // The cube root fills the ball evenly, as half of its volume lies beyond 0.79 of the radius.
  Particle particle{.start = Scale(outwards * std::cbrt(chance()), _Area),
                    .direction = around(_Direction, _Spread),
                    .speed = varied(_Speed),
                    .size = varied(_Size),
                    .lifetime = varied(_Lifetime),
                    .age = age,
                    .turn = _Spin == 0 ? 0 : chance() * 360,
                    .spin = (chance() * 2 - 1) * _Spin,
                    .color = _StartColor};
  if (!_Follow) {
    particle.start = transform().ToWorld(particle.start);
    particle.direction = transform().DirectionToWorld(particle.direction);
  }
  // With variety, the lifetime may turn out shorter than the age that the particle starts with.
  if (particle.age < particle.lifetime) m_particles.push_back(particle);
}

Vec3 ParticleSystem::PositionOf(const Particle& particle) const {
  float age = particle.age;
  // Drag limits the distance to speed / drag: with speed 4 and drag 2 that is 2, and after 0.5
  // seconds it has come 1.
  Vec3 position = particle.start + particle.direction * (particle.speed * age / (1 + _Drag * age));
  // Gravity is applied after the change to world space, so particles fall straight down even if
  // the object is turned.
  return (_Follow ? transform().ToWorld(position) : position) - kUp * (_Gravity * age * age / 2);
}

float ParticleSystem::SizeOf(const Particle& particle) const {
  return particle.size * InterpolateSteps(_Sizes, particle.age / particle.lifetime, 1.0f);
}

Bounds ParticleSystem::bounds() const {
  Bounds bounds{transform().position(), {}};
  float largest = 0;
  for (const Particle& particle : m_particles) {
    bounds.Add(PositionOf(particle));
    largest = std::max(largest, SizeOf(particle));
  }
  bounds.extents += kOne * (largest * std::abs(transform().scale().x) + _LengthScale);
  return bounds;
}

void ParticleSystem::Draw(DrawList& list) const {
  if (m_particles.empty()) return;
  const Camera& camera = list.camera();
  Quat facing = _Flat ? Quat::Euler(90, 0, 0) : camera.transform().rotation();
  float scale = std::abs(transform().scale().x);
  m_drawn.clear();
  for (const Particle& particle : m_particles) {
    Vec3 position = PositionOf(particle), size = kOne * (SizeOf(particle) * scale);
    Quat rotation = facing * Quat::AxisAngle(kForward, particle.turn + particle.spin * particle.age);
    if (_LengthScale > 0) {
      Vec3 ahead = (_Follow ? transform().DirectionToWorld(particle.direction) : particle.direction).Normalized();
      // The double cross product is the view direction without its part along `ahead`. The
      // streak's y axis thus keeps to its course, while its face turns to the camera as far as it
      // can.
      rotation = Quat::Look(Cross(Cross(ahead, camera.ViewDirectionAt(position)), ahead), ahead);
      position += ahead * (_LengthScale / 2);
      size.y = _LengthScale;
    } else if (!_Flat) {
      // Moved towards the camera by its radius: otherwise the floor would cut it.
      position -= camera.ViewDirectionAt(position) * (size.x / 2);
    }
    Color color = Tint(particle.color, InterpolateSteps(_Colors, particle.age / particle.lifetime, kWhite));
    m_drawn.push_back({Matrix4::Compose(position, rotation, size), color});
  }
  DrawItem item = Item(Mesh::Of(Part::Shape::Quad));
  item.shader = Shader::Find("Blended");
  list.Add(item, m_drawn);
}

}  // namespace rt
