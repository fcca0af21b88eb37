import { onUpdated } from 'vue'
import type { ItemMembers, ItemSteps } from '@/components/formitem/renderers'
import { useContainer } from '@/components/formitem/controls/container-mark'
import { optionsOf, textOf, type FormItem } from '@/components/formitem/item/item'
import { addOwnScripts, addPlaceholder, checkBinding, isUnbound } from '@/components/formitem/item/set-up'
import { followDisplay } from '@/components/host/in-sight'
import { withUnit } from '@/kit/design-values'
import { uuid } from '@/lib/format/keys'

/** What big screens do with each of their items. The page enters the default values. */
export const screenItems: ItemSteps = {
  prepare(item) {
    followDisplay(item.config)
    addPlaceholder(item)
    const container = useContainer()
    if (container && !item.control.keepsSize) onUpdated(() => (container.flag = uuid()))
  },
  setUp(item) {
    if (!checkBinding(item)) return
    addOwnScripts(item)
    item.progressVisible = true
  },
  isUnbound,
}

function takesPlace({ config, control }: FormItem): boolean {
  const width = textOf(config.width) || textOf(optionsOf(config).width)
  return !control.framed && !control.fitsContent && ['', '100%'].includes(width)
}

/** What the items of big screens have in place of those of a portal page. */
export const screenItemMembers: ItemMembers = {
  isScreen: true,
  get userClass() {
    return [textOf(this.config.usercssname), takesPlace(this) && 'takes-place'].filter(Boolean).join(' ')
  },
  get spanStyle() {
    const { config, control, ismobile } = this
    return {
      // What stands anywhere in it counts from its corner, as on the canvas.
      position: 'relative' as const,
      display: textOf(config.display) || 'block',
      verticalAlign: textOf(config.valign) || undefined,
      margin: withUnit((ismobile && config.margin_mobile) || config.margin) || undefined,
      ...control.box?.(config, ismobile),
    }
  },
}
