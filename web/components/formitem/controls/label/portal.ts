import { optionsOf, textOf } from '../../item/item'
import { withMembers } from '../../variant'
import { label } from '.'

/** On portal pages a default value is no text, and only a link's text has macros. */
export const portalLabel = withMembers(label, (item) => ({
  get ownText() {
    const { blink, displaytext } = optionsOf(item.config)
    return textOf(blink ? item.form.transLateValue(displaytext) : displaytext)
  },
}))
