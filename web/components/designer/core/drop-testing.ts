import type { ControlDescriptor } from '@common/design'
import { receive, type DropOutcome, type DropRules } from './drop'

/** Drops a control into a list of the given receiver; "K1" and so on are new keys, 5 is the time. */
export const dropWith =
  (rules: DropRules) =>
  (into: string, control: ControlDescriptor): DropOutcome & { control: ControlDescriptor } => {
    let count = 0
    const rule = rules[into]
    if (!rule) throw new Error(`Nothing can be dropped into ${into}`)
    return { control, ...receive(control, rule, { newKey: () => `K${++count}`, now: () => 5 }) }
  }
