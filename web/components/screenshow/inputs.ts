/*
 * Supplies what big screens need to draw inputs: the renderers that differ from those of portal
 * pages, and the members that style the row around an input and its label. The members are getters
 * on the item they are mixed into, so they read the current design of the input and of its screen
 * whenever they are used.
 */
import './inputs.css'
import type { CSSProperties } from 'vue'
import { date, time } from '@/components/formitem/controls'
import { screenCaptions } from '@/components/formitem/controls/caption-only'
import { screenCascader } from '@/components/formitem/controls/cascader/screen'
import { screenChecks, screenRadios } from '@/components/formitem/controls/choice/screen'
import { screenDateTime } from '@/components/formitem/controls/date/screen'
import { screenNumber } from '@/components/formitem/controls/number/screen'
import { screenRate } from '@/components/formitem/controls/rate/screen'
import { screenRefer } from '@/components/formitem/controls/refer/screen'
import { screenSlider } from '@/components/formitem/controls/slider/screen'
import type { ItemMembers } from '@/components/formitem/renderers'
import { optionsOf, textOf } from '@/components/formitem/item/item'
import { withUnit } from '@/kit/design-values'

/** The inputs that big screens have in another way than portal pages. */
export const screenInputs = [
  ...screenCaptions,
  date,
  screenCascader,
  screenChecks,
  screenDateTime,
  screenNumber,
  screenRadios,
  screenRate,
  screenRefer,
  screenSlider,
  time,
]

/** The row of an input with its label. */
export const screenInputMembers: ItemMembers = {
  formitemclass: 'scformitem',
  // The input's own colour wins; an empty one counts as not set and falls back to that of the
  // screen.
  get labelcolor() {
    return textOf(optionsOf(this.config).labelcolor) || textOf(this.form.controls.form.labelcolor)
  },
  get labelfontsize() {
    return withUnit(optionsOf(this.config).labelfontsize)
  },
  // The weight stands in the design itself, while colour and size stand in its options.
  get labelfontweight() {
    return textOf(this.config.fontweight)
  },
  // Only inline-block is translated, to keep the row inline while its parts are laid out as a flex
  // box. Other values leave display unset, so the stylesheet decides.
  get frameStyle() {
    const { display, padding } = this.config
    return {
      display: display === 'inline-block' ? 'inline-flex' : undefined,
      padding: withUnit(padding) || undefined,
      '--txtcolor': textOf(this.form.controls.form.inputcolor) || undefined,
    } as CSSProperties
  },
}
