import { isLockedField } from '../../item/model'
import { withMembers } from '../../variant'
import { missingRows } from '../row-source'
import { step } from '.'

/** On portal pages a field holds the number of the last step that is done; without a field the design does. */
export const portalStep = withMembers(
  { ...step, framed: 'group', events: [], lacks: missingRows },
  (item) => ({
    get stepValue() {
      const { field, stepValue, options } = item.config
      return Number(field ? item.target[field] : (stepValue ?? options?.defaultValue)) || 0
    },
    async stepNodeClick(position: number) {
      const { config, target } = item
      if (!config.field) config.stepValue = position
      else if (!isLockedField(item)) target[config.field] = position
    },
  }),
)
