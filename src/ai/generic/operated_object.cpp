#include "ai/generic/operated_object.h"

RT_DESCRIBE(vald::behaviortree::tasks::engine::Action_OperatedObject) {
  type.editor("_GameObject", &RtSelf::_GameObject);
}
RT_DESCRIBE(vald::behaviortree::tasks::engine::Conditional_OperatedObject) {
  type.editor("_GameObject", &RtSelf::_GameObject);
}
