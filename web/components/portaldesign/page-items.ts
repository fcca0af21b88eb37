import type { ControlDescriptor } from '@common/design'
import type { ItemMembers, ItemSteps } from '@/components/formitem/control-set'
import { methodOf, textOf } from '@/components/formitem/item/item'
import { tellClickFault } from '@/components/formitem/item/scripts'
import { addOwnScripts } from '@/components/formitem/item/set-up'

/** Inside the frame, label and input keep standing side by side. */
const frameDisplay: Record<string, string> = { block: 'flex', 'inline-block': 'inline-flex' }

/** The items of a portal page check their settings, and leave the values to the page. */
export const pageItems: ItemSteps = {
  setUp(item) {
    addOwnScripts(item)
    item.progressVisible = true
  },
}

/** What the items of a portal page have in place of a form's. */
export const pageItemMembers: ItemMembers = {
  mobilehidden: false,
  visible_formula() {
    const { visible } = this.config
    return ![false, 0, '0', ''].some((off) => off === visible)
  },

  get userClass() {
    return textOf(this.config.usercssname)
  },
  get spanStyle() {
    const { config, control, ismobile } = this
    const { display, valign, margin, position } = config
    const width = display === 'inline-block' ? 'auto' : '100%'
    return {
      display: textOf(display) || undefined,
      verticalAlign: textOf(valign) || undefined,
      margin: textOf(margin) || undefined,
      height: position === 'absolute' ? '0px' : 'auto',
      width: textOf(margin) && width === '100%' ? 'var(--full-width)' : width,
      ...control.box?.(config, ismobile),
    }
  },
  get frameStyle() {
    const { display, margin, padding } = this.config
    return {
      display: frameDisplay[textOf(display)] ?? (textOf(display) || undefined),
      margin: textOf(margin) || undefined,
      padding: textOf(padding) || undefined,
    }
  },

  /** The page enters the defaults of its filters itself. */
  enterFilters: () => undefined,

  /** A button does what its script says, and nothing else. */
  async btnclick({ key = '' }: ControlDescriptor) {
    try {
      await methodOf(this, `btn_${key}_click`)?.()
    } catch (error) {
      tellClickFault(error)
    }
  },
}
