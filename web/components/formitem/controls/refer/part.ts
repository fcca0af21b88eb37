import type { FormItem } from '../../item/item'
import { withMembers } from '../../variant'
import { portalRefer } from './portal'
import type { ReferItem, ReferMembers } from './reference'

/** In a part only its button opens the list: what is typed and not found stays, or empties the fields that depend on it. */
export const partRefer = withMembers(portalRefer, (item, usual) => {
  const { inputbtnClick } = usual as ReferMembers
  return {
    async inputbtnClick(config: FormItem['config'], typed?: string) {
      if (!typed) await inputbtnClick.call(item as ReferItem, config)
    },
  }
})
