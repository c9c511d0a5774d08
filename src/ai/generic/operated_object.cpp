#include "ai/generic/operated_object.h"

RT_DESCRIBE(vald::behaviortree::tasks::engine::Action_OperatedObject) {
  RT_EDITOR(_GameObject);
}
RT_DESCRIBE(vald::behaviortree::tasks::engine::Conditional_OperatedObject) {
  RT_EDITOR(_GameObject);
}
