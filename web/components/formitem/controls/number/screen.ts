import { optionsOf } from '../../item/item'
import { withMembers } from '../../variant'
import { number } from '.'

/** Big screens take any number as it is typed, and always have the buttons. */
export const screenNumber = withMembers(
  { ...number, value: { record: 'plain', filter: 'plain' } },
  ({ config }) => ({
    get rule() {
      return { precision: 'any', pattern: optionsOf(config).formatter }
    },
    hasButtons: true,
  }),
)
