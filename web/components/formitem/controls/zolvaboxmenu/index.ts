/*
 * Places the box menu widget and finds what a menu with a remote source still lacks, both for
 * `unset` and for the messages at its start.
 */
import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { alertBox } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { boxMenuEvents } from './events'

/**
 * Typed entries need no source, so the result is empty unless `bremote` is on. A missing label
 * field and a missing icon field give one message together.
 */
function lacksOf({ options }: ControlDescriptor): string[] {
  const { bremote, datasource, labelfield, iconfield } = options ?? {}
  if (!isOn(bremote)) return []
  return [
    ...(isBlank(datasource) ? ['宫格导航数据源未设置'] : []),
    ...(isBlank(labelfield) || isBlank(iconfield) ? ['宫格导航属性字段未设置'] : []),
  ]
}

export const zolvaboxmenu = widgetControl(
  {
    type: 'zolvaboxmenu',
    view: () => import('@/components/widgets/zolvaboxmenu/ZolvaBoxMenu.vue'),
    rows: { code: 'options.datasource' },
    events: boxMenuEvents,
    unset: (config) => lacksOf(config)[0],
    start({ config }, { compile }) {
      config.colors ??= []
      compile()
      for (const lack of lacksOf(config)) void alertBox(lack)
    },
  },
  {
    // widgetControl spreads this object last, so it replaces the `neededFields` made there.
    neededFields: ({ options }) => [options?.labelfield, options?.iconfield],
  },
)
