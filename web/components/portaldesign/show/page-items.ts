import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { ItemMembers, ItemSteps } from '@/components/formitem/renderers'
import { isBlank, methodOf, optionsOf, textOf } from '@/components/formitem/item/item'
import { tellClickFault } from '@/components/formitem/item/scripts'
import { addOwnScripts, isUnbound } from '@/components/formitem/item/set-up'
import { followDisplay } from '@/components/host/in-sight'
import { pageDefault } from '@/components/host/portal/input-defaults'
import { hasDefault } from '@/components/host/record/defaults'
import { labelSize } from '@/components/host/label-look'
import { withUnit } from '@/kit/design-values'

/** Inside the frame, label and input keep standing side by side. */
const frameDisplay: Record<string, string> = { block: 'flex', 'inline-block': 'inline-flex' }

/** The items of a portal page check their settings, and leave the values to the page. */
export const pageItems: ItemSteps = {
  prepare: ({ config }) => followDisplay(config),
  setUp(item) {
    addOwnScripts(item)
    item.progressVisible = true
  },
  /** One that is closed shows its default. */
  isUnbound: (config, control) =>
    !isOn(config.isfilter) && fieldOf(config).isOpen && isUnbound(config, control),
}

/** What the items of a portal page have in place of a form's. */
export const pageItemMembers: ItemMembers = {
  visible_formula() {
    const { visible } = this.config
    return !this.mobilehidden && ![false, 0, '0', ''].some((off) => off === visible)
  },

  /** A page checks nothing, but the label says so. Forms check the inputs of their parts as their own. */
  get required() {
    return Boolean(optionsOf(this.config).required)
  },

  /** Its default, as on the canvas. */
  get unbound() {
    return hasDefault(this.config) ? pageDefault(this.part ?? this.form, this.config) : undefined
  },

  get userClass() {
    return textOf(this.config.usercssname)
  },
  get labelfontsize() {
    const { labelfontsize } = optionsOf(this.config)
    // Every new control has the text "14"; a size that was chosen is a number.
    if (!isBlank(labelfontsize) && labelfontsize !== '14') return withUnit(labelfontsize)
    return labelSize(this.form.controls.form, this.ismobile)
  },
  get spanStyle() {
    const { config, control, ismobile } = this
    const { display, valign, margin, position } = config
    const width = display === 'inline-block' ? 'auto' : '100%'
    return {
      display: textOf(display) || undefined,
      verticalAlign: textOf(valign) || undefined,
      margin: withUnit(margin) || undefined,
      height: position === 'absolute' ? '0px' : 'auto',
      width: textOf(margin) && width === '100%' ? 'var(--full-width)' : width,
      ...control.box?.(config, ismobile),
    }
  },
  get frameStyle() {
    const { display, margin, padding } = this.config
    return {
      display: frameDisplay[textOf(display)] ?? (textOf(display) || undefined),
      margin: withUnit(margin) || undefined,
      padding: withUnit(padding) || undefined,
    }
  },

  /** A button does what its script says, and nothing else. */
  async btnclick({ key = '' }: ControlDescriptor) {
    try {
      await methodOf(this, `btn_${key}_click`)?.()
    } catch (error) {
      tellClickFault(error)
    }
  },
}
