#pragma once

namespace rpg {

// Spreads expensive work over frames: each client runs in one of every `runEveryFrame` frames, chosen at random.
class LoadBalancing {
 public:
  static constexpr int ENEMY_SET_DESTINATION = 5;  // frames

  class Instance;
  class Balancer {
   public:
    explicit Balancer(int runEveryFrame) : runEveryFrame(runEveryFrame) {}
    int runEveryFrame;
    int currentValue = 0;  // the id whose turn it is

    void Update(int currentFrame) { currentValue = currentFrame % runEveryFrame; }
    bool NeedRunThisFrame(int id) const { return id == currentValue; }
    int GenerateID() const;
    Instance CreateInstance() const;
  };

  class Instance {
   public:
    explicit Instance(const Balancer& b) : balancer(&b), id(b.GenerateID()) {}
    const Balancer* balancer;
    int id;
    bool forceRun = false;

    bool needRunThisFrame();  // also true once after ForceRunThisFrame
    void ForceRunThisFrame() { forceRun = true; }
  };

  static void Init();
  static void Update();                    // at the beginning of every frame
  static Balancer& enemySetDestination();  // lives as long as the peer
};

}  // namespace rpg
