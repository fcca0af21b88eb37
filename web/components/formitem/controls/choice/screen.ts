import { optionsOf, type Choice } from '../../item/item'
import { withMembers } from '../../variant'
import { missingRows } from '../row-source'
import { checkboxgroup } from '.'
import { portalRadios } from './portal'

/** On big screens joined buttons show what they stand for in two cases: fixed radios, and the rows of a filter's boxes. */
export const screenRadios = withMembers(portalRadios, (item) => ({
  captionOf({ value, label }: Choice) {
    const { asbutton, bremote } = optionsOf(item.config)
    return asbutton && !bremote ? value : label
  },
}))

export const screenChecks = withMembers({ ...checkboxgroup, lacks: missingRows }, (item) => ({
  captionOf({ value, label }: Choice) {
    const { asbutton, bremote } = optionsOf(item.config)
    return asbutton && bremote && item.filtering ? value : label
  },
}))
