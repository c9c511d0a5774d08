#pragma once

#include "runtime/render/renderer.h"

namespace rt {

// Emits particles: small pictures that move, change and end. It runs on the scaled clock, whether it is drawn or not.
// An effect is over after start delay + duration + lifetime.
class ParticleSystem : public Renderer {
  RT_CLASS(ParticleSystem, Renderer)
 public:
  // When, in seconds
  float _StartDelay = 0, _Duration = 1;
  bool _Loop = false;
  bool _PlayOnActivation = true;  // unless it has been stopped
  bool _Emitting = true;          // off: its time runs on, but no new particles appear
  float _Rate = 10;               // particles a second
  int _Burst = 0;                 // particles at the start of each round

  // Where, in the object's space
  Vec3 _Area;  // they start inside a ball of these three radii
  Vec3 _Direction = kUp;
  float _Spread = 0;     // degrees around the direction; 180: everywhere
  bool _Follow = false;  // they move with the object, instead of staying behind

  // Each of them
  float _Lifetime = 1, _Speed = 1, _Size = 0.2f;
  float _Variety = 0;             // by what share these three may be smaller, at random, 0 to 1
  float _Gravity = 0;             // units a second², downwards
  float _Drag = 0;                // after 1 / drag seconds it has come half as far as it ever will
  float _Spin = 0;                // most degrees a second; unless it is 0, particles start at a random angle
  Color _StartColor{1, 1, 1, 1};  // a particle keeps the one that it started with, even if this changes
  std::vector<Color> _Colors;     // over its life, in even steps: they tint the start colour
  std::vector<float> _Sizes;      // over its life, in even steps: factors of the size
  float _LengthScale = 0;         // above 0 it is a streak that reaches so many units ahead: sparks, beams
  bool _Flat = false;             // it lies on the ground, instead of facing the camera

  // These three also apply to the systems on all objects below.
  void Play();     // from the start, unless it is playing
  void Stop();     // living particles live on
  void Restart();  // removes living particles first
  // Simulates so many seconds now. From then on the clock no longer advances it, until Play or Restart.
  void Advance(float seconds, bool withChildren = false);

  bool isPlaying() const { return m_playing; }  // started, and neither stopped nor at the end of its duration
  std::size_t particleCount() const { return m_particles.size(); }

  Bounds bounds() const override;
  void Draw(DrawList& list) const override;

  void OnEnable() override;
  void OnLateUpdate() override;
  void OnDisable() override { Clear(); }

 private:
  struct Particle {
    Vec3 start, direction;  // in the world; in the object's space when they follow
    float speed, size, lifetime, age;
    float turn, spin;
    Color color;
  };
  std::vector<ParticleSystem*> SelfAndChildren() const;
  void Begin();
  void Clear();
  void Step(float seconds);
  void EmitEvery(double interval, int count, double from, double to);
  void Emit(float age);
  Vec3 PositionOf(const Particle& particle) const;
  float SizeOf(const Particle& particle) const;

  std::vector<Particle> m_particles;  // oldest first
  double m_time = 0;                  // since the start delay ended
  std::uint32_t m_randomDraws = 0;    // how many random numbers were drawn: the seed of the next one
  bool m_playing = false, m_stopped = false, m_advancedManually = false;
  mutable std::vector<DrawList::Copy> m_drawn;
};

}  // namespace rt
