#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Rect;
class Slider;
}  // namespace rt

// Signs over the objects of a level. Their owners create them (ObjectCreator), and put them onto the world's canvas.
namespace rpg::ui {

// The prompt over what a hero could use, talk to or heal at.
class ActionSign : public rt::Component {
  RT_CLASS(ActionSign, rt::Component)
 public:
  // The part of an interaction object that its prompt shows. The object must be a GameItemObject, too.
  class IOwner {
   public:
    virtual bool onInteraction() const = 0;
    virtual float interactionProgress() const = 0;  // 0 to 1
    virtual rt::Vec3 promptPoint() const = 0;

   protected:
    virtual ~IOwner() = default;
  };

  // Each of these may be null.
  rt::Ref<rt::SceneObject> _OnActionObject;  // shown while a hero uses the object
  rt::Ref<rt::Image> _ActionTimer;
  rt::Ref<rt::SceneObject> _ItemObject;  // the frame around the item that is needed to use the object
  rt::Ref<rt::Image> _ItemIcon;

  void SetHIO(IOwner* hio) { m_hio = hio; }
  void OnFinishInteraction();
  void DoAction();  // called by its button: sends the client event "doAction" with an rt::Ref to the owner

  void OnEnable() override;
  void OnUpdate() override;

 private:
  rt::Ref<IOwner> m_hio;
};

// A health bar.
class ProgressBar : public rt::Component {
  RT_CLASS(ProgressBar, rt::Component)
 public:
  rt::Ref<rt::Slider> _Slider;  // each of these may be null
  rt::Ref<rt::Image> _Image;

  void SetProgress(float progress);  // clamped to 0 to 1
  rt::Rect* GetUI() const;
};

}  // namespace rpg::ui
