import { onUpdated } from 'vue'
import type { ItemMembers, ItemSteps } from '@/components/formitem/renderers'
import { useContainer } from '@/components/formitem/controls/container-mark'
import { optionsOf, textOf, type FormItem } from '@/components/formitem/item/item'
import { addOwnScripts, addPlaceholder, checkBinding, isUnbound } from '@/components/formitem/item/set-up'
import { followDisplay } from '@/components/host/in-sight'
import { withUnit } from '@/kit/design-values'
import { uuid } from '@/lib/format/keys'

/** These keep their size, whatever they show. */
const steady = ['cascader', 'select', 'text', 'refer', 'date', 'datetime', 'number']

/** What big screens do with each of their items. The page enters the default values. */
export const screenItems: ItemSteps = {
  prepare(item) {
    followDisplay(item.config)
    addPlaceholder(item)
    const container = useContainer()
    if (container && !steady.includes(item.control.type)) onUpdated(() => (container.flag = uuid()))
  },
  setUp(item) {
    if (!checkBinding(item)) return
    addOwnScripts(item)
    item.progressVisible = true
  },
  isUnbound,
}

/** As wide as what they hold. All else takes the width that there is, and has none of its own. */
const ownWidth = ['label', 'image', 'button', 'btngroup', 'circle', 'qrcode', 'usertmp', 'usercomp']

function takesPlace({ config, control }: FormItem): boolean {
  const width = textOf(config.width) || textOf(optionsOf(config).width)
  return !control.framed && !ownWidth.includes(control.type) && ['', '100%'].includes(width)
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
