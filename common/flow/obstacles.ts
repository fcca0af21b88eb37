import { say, type Part, type Words } from '../sentence'

/** What a step of an approval says of a field. */
export interface StepRight {
  isEditable: boolean
  isHidden: boolean
}

/** What keeps an approver from filling a field that their step requires: the step itself, or the form. */
export type Obstacle = 'closed' | 'hidden' | 'absent' | 'locked'

/**
 * For whoever asks about a required field: publishing a flow, saving a form, and deciding on a record. `inputs` are those
 * that the form has for the field, shown or not, and whether an approver may write there. What nobody writes may follow
 * from fields that the step opens.
 */
export function obstacleTo(
  { isEditable, isHidden }: StepRight,
  inputs: readonly { isOpenToApprovers: boolean }[],
  isFilled: () => boolean,
): Obstacle | undefined {
  if (!isEditable) return 'closed'
  if (isHidden) return 'hidden'
  if (!inputs.length) return 'absent'
  return inputs.some(({ isOpenToApprovers }) => isOpenToApprovers) || isFilled() ? undefined : 'locked'
}

/** What the designer of the flow or of the form reads. */
export const obstacleFault = (field: Part, obstacle: Obstacle): Words =>
  ({
    closed: say`${field}是必填项，审批人却不能修改`,
    hidden: say`${field}是必填项，审批人却看不到`,
    absent: say`${field}是必填项，窗体上却没有该字段`,
    locked: say`${field}是必填项，窗体上却不能填写`,
  })[obstacle]

/** What the approver reads, who finds the field empty. */
export const obstacleAdvice = (field: Part, obstacle: Obstacle): Words =>
  ({
    closed: say`${field}不能为空，但这一步不能填写，请退回给提交人`,
    hidden: say`${field}不能为空，但这一步不能填写，请退回给提交人`,
    absent: say`${field}不能为空，但窗体上没有该字段，请联系设计人员`,
    locked: say`${field}不能为空，但窗体上不能填写，请联系设计人员`,
  })[obstacle]
