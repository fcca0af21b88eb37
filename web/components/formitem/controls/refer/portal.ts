import { asText } from '@common/heard'
import { say } from '@common/sentence'
import { settingGap } from '@/components/host'
import { isOn, methodOf, textOf } from '../../item/item'
import { withMembers } from '../../variant'
import { refer } from '.'
import { settingsOf, type ReferItem } from './reference'

/** On portal pages each reference field has a list of its own, and tells the page only of what the user types. */
export const portalRefer = withMembers(
  {
    ...refer,
    lacks({ name, title, options }) {
      const { keyfield, ...settings } = { ...options }
      // Without a check no column is needed for it.
      const gap = settingGap({ ...settings, keyfield: isOn(settings.autocheck) ? textOf(keyfield) : '-' })
      return gap && { text: asText(say`字段[${textOf(name || title)}]未设置${gap.name}`), tone: gap.tone }
    },
  },
  (given) => {
    const item = given as ReferItem
    const field = () => item.config.field ?? ''
    return {
      get addsFields() {
        return item.filtering
      },
      get referid() {
        return `form_${item.config.key ?? ''}`
      },
      async valueChanged(value: unknown) {
        if (await item.lookUp(value)) item.form.valueChanged(field(), value)
      },
      async afterRefer() {
        const script = methodOf(item, `refbtn_${item.config.key ?? ''}_afterref`)
        await script?.(settingsOf(item).refertype, field())
      },
    }
  },
)
