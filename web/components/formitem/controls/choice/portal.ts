import { defineControl } from '../../control'
import { isBlank } from '../../item/item'
import { withMembers } from '../../variant'
import { missingRows } from '../row-source'
import { checkbox, checkboxgroup, radiogroup } from '.'

export const portalRadios = defineControl({ ...radiogroup, lacks: missingRows })

export const portalChecks = defineControl({
  ...checkboxgroup,
  lacks: missingRows,
  created({ form, target, filtering, config: { field, options } }) {
    // The page enters a default itself.
    if (!field || filtering || !isBlank(options?.defaultValue)) return
    // Scripts of portal pages expect a list. In a record that is saved it would replace the stored text.
    if (!form.saveVoucher && !Array.isArray(target[field])) target[field] = []
  },
})

export const portalCheck = withMembers(checkbox, () => ({ ends: { on: '1', off: '0' } }))
