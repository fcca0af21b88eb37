import { withUnit } from '@/kit/design-values'
import type { ControlDefinition } from './control'
import { type FormItem } from './item/item'

/** A control whose items have some other members: those that it has itself, or any that all items have. */
export function withMembers(
  control: ControlDefinition,
  members: (item: FormItem, usual: object) => object,
): ControlDefinition {
  return {
    ...control,
    members(item) {
      const usual = control.members?.(item) ?? {}
      const others = Object.getOwnPropertyDescriptors(members(item, usual))
      return Object.defineProperties(usual, others) as object
    },
  }
}

/** A control that leaves the inner space of its design to its box. */
export const padded = (control: ControlDefinition): ControlDefinition => ({
  ...control,
  box: (config, isPhone) => ({
    ...control.box?.(config, isPhone),
    boxSizing: 'border-box',
    padding: withUnit(config.padding),
  }),
})
