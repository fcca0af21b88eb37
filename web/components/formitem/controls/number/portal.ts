import { withMembers } from '../../variant'
import { numberMembers } from './members'
import { number } from '.'

const bound = (setting: unknown) => (Number(setting) === 0 ? undefined : setting)

/** On portal pages 0 is no bound. */
export const portalNumber = withMembers(number, (item) => {
  const usual = numberMembers(item)
  return {
    get rule() {
      const { min, max, ...rule } = usual.rule
      return { ...rule, min: bound(min), max: bound(max) }
    },
  }
})
