import { optionsOf } from '../../item/item'
import { withMembers } from '../../variant'
import { number } from '.'

const bound = (setting: unknown) => (Number(setting) === 0 ? undefined : setting)

/** On portal pages 0 is no bound. */
export const portalNumber = withMembers(number, (item) => ({
  get bounds() {
    const { min, max } = optionsOf(item.config)
    return { min: bound(min), max: bound(max) }
  },
}))
