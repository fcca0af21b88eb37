import { methodOf } from '../../item/item'
import { withMembers } from '../../variant'
import { refer } from '.'
import { settingsOf, type ReferItem } from './reference'

/** Big screens hear of every value that was typed, and of a picked one when a script follows. */
export const screenRefer = withMembers(refer, (given) => {
  const item = given as ReferItem
  const field = () => item.config.field ?? ''
  return {
    isExact: true,
    opensDialogs: true,
    get emptiedToo() {
      return [item.form.data, item.form.filterdata]
    },
    async valueChanged(value: unknown) {
      if (await item.lookUp(value)) item.form.valueChanged(field(), value)
    },
    async afterRefer() {
      const script = methodOf(item, `refbtn_${item.config.key ?? ''}_afterref`)
      if (!script) return
      await script(settingsOf(item).refertype, field())
      await item.form.valueChanged(field(), item.target[field()])
    },
  }
})
